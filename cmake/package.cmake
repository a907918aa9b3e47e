# CPack reads this file first. It lists the libraries that the programs of each package are linked with. CPack could do that by itself,
# but it would search all pictures and sounds for more programs, which takes a minute.
function(add_libraries package)
  list(TRANSFORM ARGN PREPEND ${CPACK_PROGRAMS}/)
  set(folder ${CPACK_PROGRAMS}/${package}-package)
  file(WRITE ${folder}/debian/control "")
  execute_process(COMMAND dpkg-shlibdeps -O ${ARGN} WORKING_DIRECTORY ${folder}
                  OUTPUT_VARIABLE libraries ERROR_QUIET RESULT_VARIABLE result OUTPUT_STRIP_TRAILING_WHITESPACE)
  if(NOT libraries MATCHES "^shlibs:Depends=(.+)")
    message(FATAL_ERROR "dpkg-shlibdeps can't find the libraries of ${ARGN} (${result}). Run tools/setup --all first.")
  endif()
  set(CPACK_DEBIAN_${package}_PACKAGE_DEPENDS "${CPACK_DEBIAN_${package}_PACKAGE_DEPENDS}, ${CMAKE_MATCH_1}" PARENT_SCOPE)
endfunction()
add_libraries(GAME warfleet)
add_libraries(SERVICE warfleet-online warfleet-server)

# Saves a program's line numbers beside the packages, so that developers can read the crashes in its logs. The file is named after the
# build ID, because several packages may have the same version.
function(save_symbols program)
  execute_process(COMMAND ${CMAKE_COMMAND} -E env LC_ALL=C readelf --notes "${program}"  # otherwise, it translates "Build ID"
                  OUTPUT_VARIABLE notes COMMAND_ERROR_IS_FATAL ANY)
  if(NOT notes MATCHES "Build ID: ([0-9a-f]+)")
    message(FATAL_ERROR "${program} has no build ID, so nobody could read its crashes.")
  endif()
  file(MAKE_DIRECTORY "${CPACK_PACKAGE_DIRECTORY}/symbols")
  execute_process(COMMAND objcopy --only-keep-debug "${program}" "${CPACK_PACKAGE_DIRECTORY}/symbols/${CMAKE_MATCH_1}.debug"
                  COMMAND_ERROR_IS_FATAL ANY)
endfunction()
foreach(program warfleet warfleet-online warfleet-server)
  save_symbols(${CPACK_PROGRAMS}/${program})
endforeach()
