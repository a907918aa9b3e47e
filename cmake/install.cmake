# `cmake --install` installs the game, the online service and the match server. Installed programs find their files in
# share/warfleet beside their own folder, whatever the prefix.
if(CMAKE_BUILD_TYPE STREQUAL "Release")
  install(CODE "set(CMAKE_INSTALL_DO_STRIP ON)" ALL_COMPONENTS)  # the build keeps the line numbers
endif()
install(TARGETS warfleet COMPONENT game)
install(DIRECTORY DESTINATION share/warfleet COMPONENT game)  # named by itself, so that everybody may read it, whatever the umask
install(DIRECTORY assets build/content DESTINATION share/warfleet COMPONENT game
        PATTERN built.json EXCLUDE PATTERN delivered.txt EXCLUDE)
install(FILES cmake/warfleet.desktop DESTINATION share/applications COMPONENT game)
install(FILES ${content}/pictures/ui-AppIcon@0.png DESTINATION share/icons/hicolor/256x256/apps RENAME warfleet.png COMPONENT game)
install(FILES ${content}/pictures/ui-AppIcon@1.png DESTINATION share/icons/hicolor/512x512/apps RENAME warfleet.png COMPONENT game)

install(TARGETS warfleet-online warfleet-server COMPONENT service)
install(PROGRAMS serve tools/certificate DESTINATION share/warfleet/online COMPONENT service)
install(FILES src/online/values.json src/online/door.conf src/online/matches.conf DESTINATION share/warfleet/online COMPONENT service)

# `cpack` makes a Debian package of the game.
set(CPACK_GENERATOR DEB)
set(CPACK_INSTALL_CMAKE_PROJECTS "${CMAKE_BINARY_DIR};warfleet;game;/")
set(CPACK_STRIP_FILES ON)
set(CPACK_PACKAGE_CONTACT "The Warfleet project")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Real-time naval strategy game")
set(CPACK_PACKAGE_DESCRIPTION "Two cruisers face each other across the sea, and the fleets that they build fight until one of them sinks.")
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION games)
# What the game opens only while it runs: the graphics driver, fonts, and in a few editions libcurl.
set(CPACK_DEBIAN_PACKAGE_DEPENDS "libgl1, libegl1, fonts-open-sans, fonts-roboto-unhinted, fonts-noto-core")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "fonts-noto-cjk, libcurl4")
set(CPACK_GAME ${CMAKE_BINARY_DIR}/warfleet)
set(CPACK_PROJECT_CONFIG_FILE ${CMAKE_SOURCE_DIR}/cmake/package.cmake)  # adds libraries
include(CPack)
