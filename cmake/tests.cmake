# CTest runs everything that can be tested without a person. ./check runs all of it, tools/quick only what needs no window.
enable_testing()

file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/*.cpp)
list(REMOVE_ITEM sources ${CMAKE_SOURCE_DIR}/tests/main.cpp)
add_library(test_sources OBJECT ${sources})
target_include_directories(test_sources PRIVATE ${CMAKE_SOURCE_DIR}/tests)
target_link_libraries(test_sources PUBLIC ${LAYERS} GTest::gmock GTest::gtest PRIVATE contract records)
target_compile_options(test_sources PRIVATE ${PLAIN})
precompile(test_sources <gtest/gtest.h>)
if(WARFLEET_SANITIZE)  # as in online.cmake
  set_property(SOURCE ${CMAKE_SOURCE_DIR}/tests/network/records_test.cpp PROPERTY COMPILE_OPTIONS -fno-sanitize=vptr)
endif()

# Tests are linked last, so that the linker keeps the optimised copies of inline functions from the battle's code.
program(warfleet_tests tests/main.cpp)
target_include_directories(warfleet_tests PRIVATE ${CMAKE_SOURCE_DIR}/tests)
target_link_libraries(warfleet_tests PRIVATE test_sources)
add_dependencies(warfleet_tests warfleet warfleet-online warfleet-server)  # some tests start these programs

# Each suite is a test of its own. One process per test would take nearly twice as long, because each has to load the templates. CTest
# lists the suites when it starts.
file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/suites.cmake CONTENT [[
execute_process(COMMAND "$<TARGET_FILE:warfleet_tests>" --gtest_list_tests OUTPUT_VARIABLE list COMMAND_ERROR_IS_FATAL ANY)
string(REGEX MATCHALL "\n[^ \n]+\\." suites "\n${list}")
foreach(suite IN LISTS suites)
  string(REGEX REPLACE "\n|\\.$" "" suite "${suite}")
  add_test("${suite}" "$<TARGET_FILE:warfleet_tests>" "--gtest_filter=${suite}.*" --gtest_brief=1)
  set_tests_properties("${suite}" PROPERTIES WORKING_DIRECTORY "$<TARGET_PROPERTY:warfleet_tests,SOURCE_DIR>")
endforeach()
set_tests_properties(PrefabCacheTest PROPERTIES RUN_SERIAL ON)  # measures CPU time, which other tests would lengthen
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
