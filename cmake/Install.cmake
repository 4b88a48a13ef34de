# cmake --install build/release: the player under a prefix, where it needs neither its source nor the build folder.

set(home lib/vantorel) # it looks for its data beside itself
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/link)
file(CREATE_LINK ../${home}/vantorel ${CMAKE_BINARY_DIR}/link/vantorel SYMBOLIC)
install(TARGETS vantorel DESTINATION ${home})
if(TARGET vantorel-media)
    install(TARGETS vantorel-media DESTINATION ${home})
endif()
install(DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/data DESTINATION ${home})
install(FILES ${CMAKE_BINARY_DIR}/link/vantorel DESTINATION bin)

install(FILES data/desktop/vantorel.desktop DESTINATION share/applications)
install(FILES data/desktop/vantorel.svg DESTINATION share/icons/hicolor/scalable/apps)
install(CODE [[
    # A menu starts it also where the prefix isn't in the PATH. Desktops don't undo quotes around a program's name.
    if(CMAKE_INSTALL_PREFIX MATCHES "^[A-Za-z0-9/._+-]+$")
        set(entry "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/applications/vantorel.desktop")
        file(READ "${entry}" text)
        string(REPLACE "Exec=vantorel" "Exec=${CMAKE_INSTALL_PREFIX}/bin/vantorel" text "${text}")
        file(WRITE "${entry}" "${text}")
    endif()
    if(NOT DEFINED ENV{DESTDIR}) # a package does this where it is unpacked
        execute_process(COMMAND update-desktop-database -q ${CMAKE_INSTALL_PREFIX}/share/applications)
    endif()
]])

# For people who write modules. Filters also see the player's own graph: -I PREFIX/include -I PREFIX/include/vantorel
install(DIRECTORY plugins/include/vantorel DESTINATION include)
install(DIRECTORY platform/graph DESTINATION include/vantorel/platform FILES_MATCHING PATTERN "*.h")
foreach(header widgets/PropertyPage.h audio/visual/WMPEffects.h filterbase/pictures/FastDIB.h)
    cmake_path(GET header PARENT_PATH room)
    install(FILES ${header} DESTINATION include/vantorel/${room})
endforeach()
