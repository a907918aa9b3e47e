# CPack reads this file first. It lists the libraries that the game is linked with. CPack could do that by itself, but it would search
# all pictures and sounds for more programs, which takes a minute.
file(WRITE "${CPACK_GAME}-package/debian/control" "")
execute_process(COMMAND dpkg-shlibdeps -O "${CPACK_GAME}" WORKING_DIRECTORY "${CPACK_GAME}-package"
                OUTPUT_VARIABLE libraries ERROR_QUIET RESULT_VARIABLE result OUTPUT_STRIP_TRAILING_WHITESPACE)
if(NOT libraries MATCHES "^shlibs:Depends=(.+)")
  message(FATAL_ERROR "dpkg-shlibdeps can't find the libraries of the game (${result}). Run tools/setup --all first.")
endif()
string(APPEND CPACK_DEBIAN_PACKAGE_DEPENDS ", ${CMAKE_MATCH_1}")

# Saves a program's line numbers beside the packages, so that developers can read the crashes in its logs. The file is named after the
# build ID, because several packages may have the same version.
function(save_symbols program)
  execute_process(COMMAND readelf --notes "${program}" OUTPUT_VARIABLE notes COMMAND_ERROR_IS_FATAL ANY)
  if(NOT notes MATCHES "Build ID: ([0-9a-f]+)")
    message(FATAL_ERROR "${program} has no build ID, so nobody could read its crashes.")
  endif()
  file(MAKE_DIRECTORY "${CPACK_PACKAGE_DIRECTORY}/symbols")
  execute_process(COMMAND objcopy --only-keep-debug "${program}" "${CPACK_PACKAGE_DIRECTORY}/symbols/${CMAKE_MATCH_1}.debug"
                  COMMAND_ERROR_IS_FATAL ANY)
endfunction()
save_symbols("${CPACK_GAME}")
