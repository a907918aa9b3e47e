# CPack reads this file first. It lists the libraries that the game is linked with. CPack could do that by itself, but it would search
# all pictures and sounds for more programs, which takes a minute.
file(WRITE "${CPACK_GAME}-package/debian/control" "")
execute_process(COMMAND dpkg-shlibdeps -O "${CPACK_GAME}" WORKING_DIRECTORY "${CPACK_GAME}-package"
                OUTPUT_VARIABLE libraries ERROR_QUIET RESULT_VARIABLE result OUTPUT_STRIP_TRAILING_WHITESPACE)
if(NOT libraries MATCHES "^shlibs:Depends=(.+)")
  message(FATAL_ERROR "dpkg-shlibdeps can't find the libraries of the game (${result}). Run tools/setup --all first.")
endif()
string(APPEND CPACK_DEBIAN_PACKAGE_DEPENDS ", ${CMAKE_MATCH_1}")

# Saves the line numbers of the release beside the package, so that developers can read the crashes in players' logs.
execute_process(COMMAND objcopy --only-keep-debug "${CPACK_GAME}" "${CPACK_PACKAGE_DIRECTORY}/warfleet_${CPACK_PACKAGE_VERSION}.debug"
                COMMAND_ERROR_IS_FATAL ANY)
