# lazy_libraries(PROGRAM): libraries that an idle window has no use for are loaded when one of their functions is called.
#
# They bring more than a hundred others along. Loading them takes longer than all the rest of the start, also of a second
# start that only hands its files over. The linker and the loader here have no means of their own to put that off, so each
# function gets a stand-in with its name, and the program is linked without the libraries. Nothing else changes: code
# calls the functions as always, and a debugger stops in them.
#
# Limits: functions only, and x86-64 only; elsewhere the libraries are linked as usual.

function(lazy_libraries program)
    if(NOT CMAKE_SYSTEM_PROCESSOR STREQUAL "x86_64")
        return()
    endif()
    set(here ${CMAKE_CURRENT_FUNCTION_LIST_DIR})
    set(files)
    foreach(name avformat avcodec avutil swscale swresample curl gnutls archive pulse asound spirv-cross-c-shared Xrandr
        Xtst dvdnav dvdread)
        find_library(LAZY_${name} ${name} REQUIRED)
        list(APPEND files ${LAZY_${name}})
    endforeach()
    set(functions ${CMAKE_BINARY_DIR}/lazy-functions.inc)
    add_custom_command(OUTPUT ${functions} COMMAND sh ${here}/list-functions.sh ${files} > ${functions}
        DEPENDS ${here}/list-functions.sh ${files} VERBATIM)
    set_source_files_properties(${here}/StandIns.S PROPERTIES OBJECT_DEPENDS ${functions})

    add_library(lazy OBJECT ${here}/LazyLibraries.cpp ${here}/StandIns.S ${functions})
    target_compile_definitions(lazy PRIVATE LAZY_FUNCTIONS="${functions}")
    target_link_libraries(${program} PRIVATE lazy ${CMAKE_DL_LIBS})
    target_link_options(${program} PRIVATE -Wl,--as-needed -Wl,-z,pack-relative-relocs)
endfunction()
