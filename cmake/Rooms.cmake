# How a room of the house is built: its sources, its tests, its texts and its measurements.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release)
endif()
if(CMAKE_CXX_FLAGS_RELEASE STREQUAL "-O3 -DNDEBUG") # nobody chose it: rooms that work on pixels and samples ask for it
    set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG")
endif()

# Not for people who build the player, nor with compilers that are later than those of CI: each finds something new.
option(STRICT "Warnings are errors, as for everybody who works on the player" ${PRECOMPILE})
set(first_later_GNU 15)
set(first_later_Clang 20)
add_compile_options(-Wall -Wextra $<$<COMPILE_LANGUAGE:CXX>:-Wnon-virtual-dtor> $<$<COMPILE_LANGUAGE:CXX>:-Woverloaded-virtual>)
if(STRICT AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS "${first_later_${CMAKE_CXX_COMPILER_ID}}")
    add_compile_options(-Werror)
endif()
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    # GCC 12 warns of things inside the standard library.
    add_compile_options(-fpch-preprocess -Wno-array-bounds -Wno-restrict -Wno-stringop-overflow -Wno-stringop-overread)
else()
    # "GCC ivdep", without which a loop is only slower, and large vectors as arguments, which no other library gets.
    add_compile_options(-Wno-unknown-pragmas -Wno-psabi)
endif()

# For a first build: most of a file's time goes into the headers that all files read. So they are precompiled, and
# neighbours are compiled together. Who keeps several build folders is better off without: ccache can't share a file
# between folders that have precompiled headers of their own.
option(PRECOMPILE "Precompile the headers that every file reads, and compile neighbouring files together" OFF)
if(PRECOMPILE)
    add_compile_definitions(_REENTRANT) # some libraries ask for it, and a shared header wants it everywhere or nowhere
    # It takes sources that are compiled together for headers.
    add_compile_options($<$<COMPILE_LANG_AND_ID:CXX,GNU>:-Wno-subobject-linkage>)
endif()

if(NOT DEFINED CCACHE) # of a later one, all would be compiled again
    find_program(CCACHE ccache)
endif()
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime CCACHE_NOHASHDIR=1
        CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} ${CCACHE})
endif()

# The first room that reads a header precompiles it, and all others share that. Tests can't: each knows its own folder by
# a definition, and those must be the same.
function(read_first target header)
    get_property(first GLOBAL PROPERTY first_${header})
    if(NOT PRECOMPILE)
        target_compile_options(${target} PRIVATE -include ${CMAKE_SOURCE_DIR}/cmake/${header})
    elseif(first AND NOT header STREQUAL CommonTests.h)
        target_precompile_headers(${target} REUSE_FROM ${first})
    else()
        target_precompile_headers(${target} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/${header})
        set_property(GLOBAL PROPERTY first_${header} ${target})
    endif()
endfunction()

# room(NAME [WITHOUT sub-folder...] [APART file...] [USES library...] [OPTIMIZED] [WINDOWS])
# A static library of all sources in this folder and below it. Tests stand in tests/NAME/.
# APART: never compiled together with others. They share the name of something local with a neighbour ("redefinition
# of"), or read the headers of X11 and OpenGL, whose macros change what comes after them.
function(room name)
    cmake_parse_arguments(ROOM "OPTIMIZED;WINDOWS" "" "WITHOUT;APART;USES" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp *.h)
    foreach(folder ${ROOM_WITHOUT})
        list(FILTER sources EXCLUDE REGEX "^${folder}/")
    endforeach()
    list(FILTER sources EXCLUDE REGEX "^main\\.cpp$")
    set(code ${sources})
    list(FILTER code INCLUDE REGEX "\\.cpp$")

    if(code)
        set(kind PUBLIC)
        add_library(${name} STATIC ${sources})
        set_target_properties(${name} PROPERTIES UNITY_BUILD ${PRECOMPILE})
        set_source_files_properties(${ROOM_APART} PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
        if(ROOM_WINDOWS)
            read_first(${name} CommonWindows.h)
        else()
            read_first(${name} Common.h)
        endif()
        if(ROOM_OPTIMIZED AND NOT CMAKE_BUILD_TYPE STREQUAL Debug AND NOT CMAKE_CXX_FLAGS MATCHES sanitize)
            target_compile_options(${name} PRIVATE -O3) # loops over pixels and samples
        endif()
    else()
        set(kind INTERFACE)
        add_library(${name} INTERFACE)
    endif()
    target_include_directories(${name} ${kind} ${CMAKE_SOURCE_DIR})
    target_link_libraries(${name} ${kind} ${ROOM_USES} Qt6::Core Qt6::Gui Threads::Threads)

    file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${name}/*.cpp)
    if(tests AND GTest_FOUND)
        add_executable(test_${name} ${tests} ${CMAKE_SOURCE_DIR}/tests/main.cpp)
        target_link_libraries(test_${name} PRIVATE ${name} threads GTest::gtest Qt6::Widgets)
        target_compile_definitions(test_${name} PRIVATE TEST_FILES="${CMAKE_SOURCE_DIR}/tests/${name}")
        target_compile_options(test_${name} PRIVATE -O0) # optimising the tests takes longer than running them
        read_first(test_${name} CommonTests.h)
        gtest_discover_tests(test_${name} TEST_PREFIX "${name}." DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
            PROPERTIES TIMEOUT 900) # only for those that hang, however busy the machine is
    endif()
endfunction()

# measurement(NAME USES library...): what ./bench NAME runs, from measure/NAME.cpp.
function(measurement name)
    cmake_parse_arguments(MEASURE "" "" "USES" ${ARGN})
    add_executable(measure_${name} EXCLUDE_FROM_ALL ${CMAKE_SOURCE_DIR}/measure/${name}.cpp)
    target_link_libraries(measure_${name} PRIVATE ${MEASURE_USES})
endfunction()

include(GoogleTest)
