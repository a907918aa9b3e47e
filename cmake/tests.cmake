# CTest runs everything that can be tested without a person. ./check runs all of it, tools/quick only what needs no window.
enable_testing()

add_library(test_headers OBJECT ${CMAKE_SOURCE_DIR}/src/engine/base/standard.cpp)
target_link_libraries(test_headers PRIVATE GTest::gmock)
target_compile_options(test_headers PRIVATE ${PLAIN})
precompile(test_headers <gmock/gmock.h>)

# Each folder of tests/ is a program, which can be built and run without the others. The engine's tests contain only the engine, because it
# knows nothing about the game.
file(GLOB folders CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/tests ${CMAKE_SOURCE_DIR}/tests/*)
list(FILTER folders EXCLUDE REGEX "\\.")  # files
foreach(folder IN LISTS folders)
  set(layers ${LAYERS})
  set(main tests/main.cpp tests/links.cpp)
  if(folder STREQUAL "engine")
    list(FILTER layers INCLUDE REGEX "^engine")
    set(main tests/main.cpp)
  endif()
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
  add_library(${folder}_test_sources OBJECT ${sources})
  target_include_directories(${folder}_test_sources PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  target_link_libraries(${folder}_test_sources PUBLIC ${layers} GTest::gmock)
  target_compile_options(${folder}_test_sources PRIVATE ${PLAIN})
  target_precompile_headers(${folder}_test_sources REUSE_FROM test_headers)
  # Tests are linked last, so that the linker keeps the optimised copies of inline functions from the battle's code.
  add_executable(${folder}_tests ${main})
  target_link_libraries(${folder}_tests PRIVATE ${layers} ${folder}_test_sources)
  target_precompile_headers(${folder}_tests REUSE_FROM standard_headers)
  add_dependencies(${folder}_tests content)
endforeach()
target_link_libraries(network_test_sources PRIVATE contract records)
add_dependencies(network_tests warfleet-online warfleet-server)  # some tests start these programs
if(WARFLEET_SANITIZE)  # as in online.cmake
  set_property(SOURCE ${CMAKE_SOURCE_DIR}/tests/network/records_test.cpp PROPERTY COMPILE_OPTIONS -fno-sanitize=vptr)
endif()

# Each suite is a test of its own. One process per test would take nearly twice as long, because each has to load the templates. CTest
# lists the suites when it starts.
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/suites.cmake @ONLY CONTENT [[
foreach(folder @folders@)
  set(program "@CMAKE_BINARY_DIR@/${folder}_tests")
  if(NOT EXISTS ${program})  # not built: CTest says so, and runs the others
    add_test(${folder} ${program})
    continue()
  endif()
  execute_process(COMMAND ${program} --gtest_list_tests OUTPUT_VARIABLE list COMMAND_ERROR_IS_FATAL ANY)
  string(REGEX MATCHALL "\n[^ \n]+\\." suites "\n${list}")
  foreach(suite IN LISTS suites)
    string(REGEX REPLACE "\n|\\.$" "" suite "${suite}")
    add_test("${folder}/${suite}" "${program}" "--gtest_filter=${suite}.*" --gtest_brief=1)
    set_tests_properties("${folder}/${suite}" PROPERTIES WORKING_DIRECTORY "@CMAKE_SOURCE_DIR@")
  endforeach()
endforeach()
set_tests_properties(core/PrefabCacheTest PROPERTIES RUN_SERIAL ON)  # measures CPU time, which other tests would lengthen
]])
set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_BINARY_DIR}/suites.cmake)

# Adds a test that runs in the project's folder, as the tools expect. WARFLEET_PRESET tells them which build to try.
file(RELATIVE_PATH preset ${CMAKE_SOURCE_DIR}/build ${CMAKE_BINARY_DIR})
function(test name)
  add_test(NAME ${name} COMMAND ${ARGN} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
  set_property(TEST ${name} PROPERTY ENVIRONMENT WARFLEET_PRESET=${preset})
endfunction()
test(content check-content)
test(texts tools/missing-texts)
test(sounds tools/build-sounds --check)
test(installed tools/try-installed)
test(window tools/try-window)
test(match tools/try-match)
set_tests_properties(window match PROPERTIES LABELS window TIMEOUT 3600)
set_tests_properties(match sounds PROPERTIES COST 1000)  # these take longest, so CTest starts them first
