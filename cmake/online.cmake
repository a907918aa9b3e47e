# The protocol between game and online service, compiled once. Its headers are heavy, so only the sources that use it include
# them.
find_package(Protobuf REQUIRED)
find_program(GRPC_PLUGIN grpc_cpp_plugin REQUIRED)
find_package(Threads REQUIRED)

set(contract ${CMAKE_SOURCE_DIR}/src/online/online.proto)
set(generated ${CMAKE_BINARY_DIR}/generated/online)
add_custom_command(
  OUTPUT ${generated}/online.pb.cc ${generated}/online.pb.h ${generated}/online.grpc.pb.cc ${generated}/online.grpc.pb.h
  COMMAND ${CMAKE_COMMAND} -E make_directory ${generated}
  COMMAND protobuf::protoc -I ${CMAKE_SOURCE_DIR}/src/online --cpp_out ${generated} --grpc_out ${generated}
          --plugin=protoc-gen-grpc=${GRPC_PLUGIN} ${contract}
  DEPENDS ${contract} ${packages} VERBATIM)
add_library(contract STATIC ${generated}/online.pb.cc ${generated}/online.grpc.pb.cc ${generated}/online.pb.h ${generated}/online.grpc.pb.h)
target_include_directories(contract SYSTEM PUBLIC ${CMAKE_BINARY_DIR}/generated)
target_link_libraries(contract PUBLIC grpc++ grpc gpr absl_synchronization absl_base protobuf::libprotobuf Threads::Threads)

# The relay is a library of its own, because the game of a host can run it, too.
set(shared ${CMAKE_SOURCE_DIR}/src/online/relay.cpp ${CMAKE_SOURCE_DIR}/src/online/hash.cpp
           ${CMAKE_SOURCE_DIR}/src/online/address.cpp)
add_library(relay STATIC ${shared})
target_include_directories(relay PUBLIC ${CMAKE_SOURCE_DIR}/src)
target_link_libraries(relay PUBLIC contract PRIVATE crypto fmt::fmt)

# The database is a library of its own, because tests upgrade databases without a service.
set(database ${CMAKE_SOURCE_DIR}/src/online/records.cpp)
add_library(records STATIC ${database})
target_link_libraries(records PUBLIC relay soci_core PRIVATE fmt::fmt)

file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/online/*.cpp)
list(REMOVE_ITEM sources ${shared} ${database})
add_executable(warfleet-online ${sources} src/engine/base/crash.cpp src/engine/base/log.cpp)
target_link_libraries(warfleet-online PRIVATE records crypto fmt::fmt nlohmann_json::nlohmann_json)
target_precompile_headers(warfleet-online PRIVATE ${CMAKE_SOURCE_DIR}/src/engine/base/standard.h <soci/soci.h> <online/online.grpc.pb.h>)
if(WARFLEET_SANITIZE)  # the database library is built without RTTI
  target_compile_options(records PRIVATE -fno-sanitize=vptr)
  target_compile_options(warfleet-online PRIVATE -fno-sanitize=vptr)
endif()
