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
install(DIRECTORY DESTINATION share/warfleet COMPONENT service)
install(DIRECTORY DESTINATION share/warfleet/online COMPONENT service)
install(PROGRAMS serve tools/new-service tools/certificate tools/door DESTINATION share/warfleet/online COMPONENT service)
install(FILES src/online/values.json src/online/door.conf DESTINATION share/warfleet/online COMPONENT service)

# Only the package of the service has these: units for systemd, and what match servers need of the game, which operators don't install.
set(packaged COMPONENT service EXCLUDE_FROM_ALL)
install(DIRECTORY cmake/service/units/ DESTINATION lib/systemd/system ${packaged})
install(FILES src/online/door.conf DESTINATION /etc/warfleet RENAME online.conf ${packaged})
install(FILES src/online/matches.conf DESTINATION /etc/warfleet RENAME servers.conf ${packaged})
install(DIRECTORY assets DESTINATION share/warfleet/online ${packaged})
install(FILES ${content}/pictures.txt ${content}/addresses.txt DESTINATION share/warfleet/online ${packaged})
install(FILES docs/operating.md DESTINATION share/doc/warfleet-service ${packaged})

# `cpack` makes two Debian packages: the game, and the online service with the match server.
set(CPACK_GENERATOR DEB)
set(CPACK_DEB_COMPONENT_INSTALL ON)
set(CPACK_COMPONENTS_ALL game service)
set(CPACK_STRIP_FILES ON)
set(CPACK_PACKAGE_CONTACT "The Warfleet project")
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION games)
set(CPACK_PROJECT_CONFIG_FILE ${CMAKE_SOURCE_DIR}/cmake/package.cmake)  # adds libraries
set(CPACK_PROGRAMS ${CMAKE_BINARY_DIR})

set(CPACK_DEBIAN_GAME_PACKAGE_NAME warfleet)
set(CPACK_DEBIAN_GAME_DESCRIPTION "Real-time naval strategy game
Two cruisers face each other across the sea, and the fleets that they build fight until one of them sinks.")
# What the game opens only while it runs: the graphics driver, fonts, and in a few editions libcurl.
set(CPACK_DEBIAN_GAME_PACKAGE_DEPENDS "libgl1, libegl1, fonts-open-sans, fonts-roboto-unhinted, fonts-noto-core")
set(CPACK_DEBIAN_GAME_PACKAGE_RECOMMENDS "fonts-noto-cjk, libcurl4")

set(CPACK_DEBIAN_SERVICE_PACKAGE_NAME warfleet-service)
set(CPACK_DEBIAN_SERVICE_DESCRIPTION "Online service and match server for Warfleet
Lets players find each other, keeps the leaderboard and sets prices.")
# What the service opens only while it runs: one of the databases.
set(CPACK_DEBIAN_SERVICE_PACKAGE_DEPENDS "libsoci-sqlite3-4.0, libsoci-postgresql4.0, adduser, openssl")
set(CPACK_DEBIAN_SERVICE_PACKAGE_SUGGESTS "sqlite3, libnginx-mod-stream")
set(service ${CMAKE_SOURCE_DIR}/cmake/service)
set(CPACK_DEBIAN_SERVICE_PACKAGE_CONTROL_EXTRA ${service}/postinst ${service}/prerm ${service}/postrm ${service}/conffiles)
include(CPack)
