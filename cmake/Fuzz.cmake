# The preset "fuzz" builds one program and nothing else: the parsers, the sniffer and the few files that they stand on.
# What those files need beyond that is never called, and the linker drops it.

file(GLOB_RECURSE parsers CONFIGURE_DEPENDS demux/*.cpp sources/*Sniffer.cpp)
list(FILTER parsers EXCLUDE REGEX "/demux/(splitter/|TrackTypes)")
file(GLOB formats CONFIGURE_DEPENDS filterbase/formats/*.cpp)

set(sanitizers -fsanitize=fuzzer,address,undefined -fno-sanitize=vptr,function -fno-sanitize-recover=all)
add_compile_options(-gline-tables-only -ffunction-sections -fdata-sections -fvisibility=hidden -w)
include_directories(${CMAKE_SOURCE_DIR})
link_libraries(Qt6::Core Qt6::Gui PkgConfig::FFMPEG PkgConfig::ZLIB)

# The fuzzer's counters would keep every function of these.
add_library(ground STATIC
    filterbase/CodecModule.cpp
    platform/filters/SubtitlePackets.cpp
    platform/graph/Formats.cpp
    platform/text/CodePage.cpp
    platform/text/FileName.cpp
    platform/text/Files.cpp
    platform/text/Folders.cpp)
target_compile_options(ground PRIVATE -fsanitize=address -include ${CMAKE_SOURCE_DIR}/cmake/Common.h)

add_executable(fuzz_parsers tools/FuzzParsers.cpp tests/demux/Exercise.cpp ${parsers} ${formats}
    platform/filters/TimeLine.cpp tags/Asf.cpp tags/Bytes.cpp)
target_precompile_headers(fuzz_parsers PRIVATE cmake/Common.h)
target_compile_definitions(fuzz_parsers PRIVATE _GLIBCXX_ASSERTIONS)
target_compile_options(fuzz_parsers PRIVATE -O1 ${sanitizers})
target_link_options(fuzz_parsers PRIVATE ${sanitizers} -Wl,--gc-sections)
target_link_libraries(fuzz_parsers PRIVATE ground)
