# lazy_libraries(PROGRAM): libraries that an idle window has no use for are loaded when one of their functions is called.
#
# They bring more than a hundred others along, and loading them takes 100 ms: more than all the rest of the start, also of
# a second start that only hands its files over. The linker and the loader here have no means of their own to put that
# off, so each function gets a stand-in with its name, and the program is linked without the libraries. Nothing else
# changes: code calls the functions as always, and a debugger stops in them.
#
# libvantorel-media.so, beside the program, holds nothing but the libraries' names. So the loader finds them all in one
# step, and packaging tools see what the program needs.
#
# Limits: functions only, and x86-64 only; elsewhere the libraries are linked as usual. So they are for a sanitizer, which
# loads libraries in the program's place and looks for them beside itself.

option(LAZY_LIBRARIES "Load the media libraries when they are first needed: the player starts 100 ms sooner" ON)

function(lazy_libraries program)
    if(NOT LAZY_LIBRARIES OR NOT CMAKE_SYSTEM_PROCESSOR STREQUAL "x86_64" OR CMAKE_CXX_FLAGS MATCHES sanitize)
        return()
    endif()
    set(here ${CMAKE_CURRENT_FUNCTION_LIST_DIR})
    set(files)
    foreach(name avformat avcodec avutil swscale swresample curl gnutls archive pulse asound spirv-cross-c-shared Xrandr
        Xtst dvdnav dvdread)
        find_library(LAZY_${name} ${name})
        if(LAZY_${name})
            list(APPEND files ${LAZY_${name}})
        endif()
    endforeach()
    set(functions ${CMAKE_BINARY_DIR}/lazy-functions.inc)
    add_custom_command(OUTPUT ${functions} COMMAND sh ${here}/list-functions.sh ${files} > ${functions}
        DEPENDS ${here}/list-functions.sh ${files} VERBATIM)
    set_source_files_properties(${here}/StandIns.S PROPERTIES OBJECT_DEPENDS ${functions})

    file(WRITE ${CMAKE_BINARY_DIR}/no-code.c "")
    add_library(vantorel-media SHARED ${CMAKE_BINARY_DIR}/no-code.c)
    set_target_properties(vantorel-media PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
    target_link_options(vantorel-media PRIVATE -Wl,--no-as-needed)
    target_link_libraries(vantorel-media PRIVATE ${files})

    add_library(lazy OBJECT ${here}/LazyLibraries.cpp ${here}/StandIns.S ${functions})
    target_compile_definitions(lazy PRIVATE LAZY_FUNCTIONS="${functions}")
    target_link_libraries(${program} PRIVATE lazy ${CMAKE_DL_LIBS})
    target_link_options(${program} PRIVATE -Wl,--as-needed -Wl,-z,pack-relative-relocs)
    add_dependencies(${program} vantorel-media)
endfunction()
