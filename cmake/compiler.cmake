# Compiler, linker and the flags that every target shares.
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 14)
  message(FATAL_ERROR "Use clang, or GCC 14 or later: GCC 12 destroys some values in coroutines twice, which crashes the game.")
endif()

set(WARFLEET_SANITIZE "" CACHE STRING "Sanitizers to build with, for example address,undefined")

if(CMAKE_CXX_COMPILER_ID MATCHES Clang)
  set(checks -Wconditional-uninitialized -Wfloat-conversion -Wimplicit-fallthrough -Wnon-virtual-dtor -Woverloaded-virtual -Wshadow
             -Wshorten-64-to-32 -Wsuggest-override -Wunreachable-code -Werror=thread-safety)
  set(precompiling "SHELL:-Xclang -fno-pch-timestamp")
  set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)
else()  # GCC's false alarms: about clang's pragmas, std::string, std::optional, references to templates and GoogleTest's macros
  set(checks -Wno-unknown-pragmas -Wno-array-bounds -Wno-restrict -Wno-stringop-overflow -Wno-stringop-overread -Wno-maybe-uninitialized
             -Wno-dangling-reference -Wno-dangling-else)
endif()
# Callbacks name the parameters that they don't use, initialisers leave fields at their defaults, and the standard library of GCC 12 itself
# calls a deprecated function to sort.
add_compile_options(-Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers -Wno-deprecated-declarations
                    ${checks} -fno-math-errno -pthread ${precompiling})
add_compile_options(-ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)

include(CheckLinkerFlag)
check_linker_flag(CXX -fuse-ld=lld HAS_LLD)
if(HAS_LLD)
  add_link_options(-fuse-ld=lld)
endif()

if(WARFLEET_SANITIZE)
  add_compile_options(-fsanitize=${WARFLEET_SANITIZE} -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${WARFLEET_SANITIZE})
endif()

# Caches compiled files with ccache. Relative paths let all checkouts share the cache.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env
      CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1 CCACHE_MAXSIZE=12G
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()

# Headers from system packages keep their old dates after an upgrade, so that Ninja can't see that they have changed. This file lists the
# versions of all packages with headers. CMake rewrites it only if one of them has changed, which triggers recompilation.
file(GLOB installed /var/lib/dpkg/status)
execute_process(COMMAND dpkg-query --show *-dev OUTPUT_VARIABLE versions ERROR_QUIET)
string(REGEX MATCHALL "[^\n]+\t[0-9][^\n]*" versions "${versions}")  # the others aren't installed
set(packages ${CMAKE_BINARY_DIR}/packages.txt)
file(CONFIGURE OUTPUT ${packages} CONTENT "${versions}" @ONLY)

# Precompiles headers for a target, after the standard ones that nearly every source needs. Two checkouts create different
# precompiled files from the same headers. So that they can share the cache anyway, ccache compares a checksum of the
# headers' contents, and the commands contain no absolute paths.
function(precompile target)
  target_precompile_headers(${target} PRIVATE ${CMAKE_SOURCE_DIR}/src/engine/base/standard.h ${ARGN})
  list(TRANSFORM ARGN REPLACE "<(.*)>" "-include;\\1" OUTPUT_VARIABLE others)
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} -std=c++20 -w -E -dD -P ${others} -xc++ ${CMAKE_SOURCE_DIR}/src/engine/base/standard.h
                  OUTPUT_VARIABLE headers)
  string(SHA256 sum "${headers} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_CXX_FLAGS} ${CMAKE_BUILD_TYPE} ${WARFLEET_SANITIZE}")
  file(WRITE ${CMAKE_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.pch.sum ${sum})
  set_property(SOURCE ${CMAKE_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.cxx PROPERTY OBJECT_DEPENDS "${packages}")
endfunction()
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/engine/base/standard.h ${installed})

add_library(standard_headers OBJECT ${CMAKE_SOURCE_DIR}/src/engine/base/standard.cpp)
precompile(standard_headers)

# Development builds optimise only the code in which battles spend their time; the rest compiles in half the time.
if(NOT CMAKE_BUILD_TYPE STREQUAL "Release")
  set(PLAIN -O0)
endif()
add_library(plain_headers OBJECT ${CMAKE_SOURCE_DIR}/src/engine/base/standard.cpp)
target_compile_options(plain_headers PRIVATE ${PLAIN})
precompile(plain_headers)
