# cmake --install build/release: the player under a prefix, where it needs neither its source nor the build folder.

set(home ${CMAKE_INSTALL_LIBDIR}/vantorel) # from there it finds its data, two or three folders up

# Whatever the umask of the one who installs is, everybody may play: new folders are made here, before CMake would.
set(folders ${CMAKE_INSTALL_BINDIR} ${home} ${CMAKE_INSTALL_MANDIR}/man1 share/applications share/doc/vantorel
    share/icons/hicolor/scalable/apps share/metainfo share/mime/packages include/vantorel/platform
    include/vantorel/widgets include/vantorel/audio/visual include/vantorel/filterbase/pictures)
install(CODE "
    foreach(folder ${folders})
        cmake_path(ABSOLUTE_PATH folder BASE_DIRECTORY \"\${CMAKE_INSTALL_PREFIX}\")
        execute_process(COMMAND sh -c \"umask 022; mkdir -p \\\"$0\\\"\" \"\$ENV{DESTDIR}\${folder}\")
    endforeach()")

file(RELATIVE_PATH program /${CMAKE_INSTALL_BINDIR} /${home}/vantorel)
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/link)
file(CREATE_LINK ${program} ${CMAKE_BINARY_DIR}/link/vantorel SYMBOLIC)
install(TARGETS vantorel DESTINATION ${home})
if(TARGET vantorel-media)
    install(TARGETS vantorel-media DESTINATION ${home})
endif()
install(FILES ${CMAKE_BINARY_DIR}/link/vantorel DESTINATION ${CMAKE_INSTALL_BINDIR})
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/data/ DESTINATION share/vantorel)

add_custom_command(OUTPUT ${CMAKE_BINARY_DIR}/vantorel.1
    COMMAND awk -f ${CMAKE_SOURCE_DIR}/data/man.awk ${CMAKE_SOURCE_DIR}/docs/using.md > ${CMAKE_BINARY_DIR}/vantorel.1
    DEPENDS docs/using.md data/man.awk VERBATIM)
add_custom_target(manual DEPENDS ${CMAKE_BINARY_DIR}/vantorel.1)
add_dependencies(vantorel manual)
install(FILES ${CMAKE_BINARY_DIR}/vantorel.1 DESTINATION ${CMAKE_INSTALL_MANDIR}/man1)
install(FILES LICENSE CHANGELOG.md docs/plug-ins.md core/CommandNames.inc commands/QueryCodes.h
    DESTINATION share/doc/vantorel)
install(DIRECTORY examples DESTINATION share/doc/vantorel PATTERN CMakeLists.txt EXCLUDE)

install(FILES data/desktop/example.vantorel.vantorel.metainfo.xml DESTINATION share/metainfo)
install(FILES data/shipped/Desktop/vantorel.xml DESTINATION share/mime/packages)
install(FILES data/desktop/vantorel.desktop data/desktop/vantorel-add.desktop DESTINATION share/applications)
install(FILES data/desktop/vantorel.svg DESTINATION share/icons/hicolor/scalable/apps)
install(CODE [[
    # A menu starts it also where the prefix isn't in the PATH. Desktops don't undo quotes around a program's name.
    if(CMAKE_INSTALL_PREFIX MATCHES "^[A-Za-z0-9/._+-]+$")
        foreach(name vantorel vantorel-add)
            set(entry "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/applications/${name}.desktop")
            file(READ "${entry}" text)
            string(REPLACE "Exec=vantorel" "Exec=${CMAKE_INSTALL_PREFIX}/bin/vantorel" text "${text}")
            file(WRITE "${entry}" "${text}")
        endforeach()
    endif()
    if(NOT DEFINED ENV{DESTDIR}) # a package does this where it is unpacked
        execute_process(COMMAND sh -c
            "umask 022; update-desktop-database -q \"$0/applications\"; update-mime-database \"$0/mime\""
            ${CMAKE_INSTALL_PREFIX}/share)
    endif()
]])

# For people who write modules. Filters also see the player's own graph: -I PREFIX/include -I PREFIX/include/vantorel
install(DIRECTORY plugins/include/vantorel DESTINATION include)
install(DIRECTORY platform/graph DESTINATION include/vantorel/platform FILES_MATCHING PATTERN "*.h")
foreach(header widgets/PropertyPage.h audio/visual/WMPEffects.h filterbase/pictures/Pixels.h
        filterbase/pictures/ClearedMemory.h)
    cmake_path(GET header PARENT_PATH room)
    install(FILES ${header} DESTINATION include/vantorel/${room})
endforeach()

add_custom_target(uninstall COMMAND ${CMAKE_COMMAND} -DMANIFEST=${CMAKE_BINARY_DIR}/install_manifest.txt
    -P ${CMAKE_SOURCE_DIR}/cmake/Uninstall.cmake VERBATIM)
