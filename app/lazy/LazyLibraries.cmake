# lazy_libraries(PROGRAM): the codec, network and sound libraries are loaded when one of their functions is first called.
# They bring more than a hundred others along, and a window that plays nothing yet needs none of them: loading them all
# took most of the start.
#
# Each function gets a small stand-in with its name, so the linker no longer needs the library. On other processors the
# libraries are linked as usual.

function(lazy_libraries program)
    if(NOT CMAKE_SYSTEM_PROCESSOR STREQUAL "x86_64")
        return()
    endif()
    if(NOT TARGET lazy)
        set(files)
        foreach(name avformat avcodec avutil swscale swresample curl archive pulse asound spirv-cross-c-shared)
            find_library(LAZY_${name} ${name} REQUIRED)
            list(APPEND files ${LAZY_${name}})
        endforeach()
        set(stubs ${CMAKE_BINARY_DIR}/lazy-stubs.inc)
        add_custom_command(OUTPUT ${stubs} COMMAND sh ${CMAKE_CURRENT_FUNCTION_LIST_DIR}/make-stubs.sh ${files} > ${stubs}
            DEPENDS ${CMAKE_CURRENT_FUNCTION_LIST_DIR}/make-stubs.sh ${files} VERBATIM)
        add_library(lazy OBJECT ${CMAKE_CURRENT_FUNCTION_LIST_DIR}/LazyLibraries.cpp ${stubs})
        set_source_files_properties(${CMAKE_CURRENT_FUNCTION_LIST_DIR}/LazyLibraries.cpp PROPERTIES OBJECT_DEPENDS ${stubs})
        target_compile_definitions(lazy PRIVATE LAZY_STUBS="${stubs}")
    endif()
    target_link_libraries(${program} PRIVATE lazy ${CMAKE_DL_LIBS})
    target_link_options(${program} PRIVATE -Wl,--as-needed)
endfunction()
