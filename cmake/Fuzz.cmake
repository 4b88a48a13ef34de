# The preset "fuzz" builds one program and nothing else: the parsers, the other readers of strange bytes, and the few
# files that they stand on.
# What those files need beyond that is never called, and the linker drops it.

set(answers ASFHTTPStream.cpp BlockDownload.cpp HTTPClient.cpp HTTPDownload.cpp HTTPMessage.cpp Incoming.cpp
    MMSStream.cpp MP3Frames.cpp TcpConnection.cpp NetworkSource.cpp StationTitles.cpp UrlParts.cpp)
file(GLOB_RECURSE parsers CONFIGURE_DEPENDS demux/*.cpp sources/*Sniffer.cpp)
list(FILTER parsers EXCLUDE REGEX "/demux/(foreign/|splitter/|TrackTypes)")
list(APPEND parsers sources/avi/AviUtilities.cpp sources/flic/FlicFile.cpp sources/frames/SoundFrames.cpp)
list(APPEND parsers core/archives/RARReader.cpp core/streams/GrowingFileStream.cpp core/streams/ZipArchive.cpp
    core/streams/ZipDirectory.cpp)
list(TRANSFORM answers PREPEND sources/network/)
set(others filterbase/pictures/BmpFile.cpp filterbase/pictures/FastPNG.cpp platform/disc/SheetImage.cpp
    skin/package/SkinPackage.cpp subtitles/CaptionWords.cpp subtitles/HTMLParser.cpp subtitles/LineConverters.cpp
    subtitles/LineEditing.cpp subtitles/LineHistory.cpp subtitles/ReadingBack.cpp subtitles/SamiReading.cpp
    subtitles/SubtitlePatching.cpp subtitles/SubtitlePlaces.cpp subtitles/VobSubImage.cpp subtitles/VobSubLoading.cpp
    subtitles/VobSubTrack.cpp)
file(GLOB subtitles CONFIGURE_DEPENDS subtitles/*.cpp)
file(GLOB formats CONFIGURE_DEPENDS filterbase/formats/*.cpp)

set(sanitizers -fsanitize=fuzzer,address,undefined -fno-sanitize=vptr,function -fno-sanitize-recover=all)
add_compile_options(-gline-tables-only -ffunction-sections -fdata-sections -fvisibility=hidden -w)
include_directories(${CMAKE_SOURCE_DIR})
find_package(LibArchive REQUIRED)
link_libraries(Qt6::Core Qt6::Gui PkgConfig::FFMPEG PkgConfig::ZLIB LibArchive::LibArchive)

find_package(Qt6 REQUIRED COMPONENTS CoreTools)
qt6_add_resources(resources skin/skin.qrc)

# The fuzzer's counters would keep every function of these.
add_library(ground STATIC
    core/Extensions.cpp
    core/settings/IniFile.cpp
    core/texts/CharacterSets.cpp
    core/texts/MessageTable.cpp
    core/texts/Placeholders.cpp
    core/texts/TextRoutines.cpp
    core/texts/TimeTexts.cpp
    filterbase/CodecModule.cpp
    filterbase/frames/ColorRows.cpp
    filterbase/pictures/ClearedMemory.cpp
    filterbase/pictures/Pixels.cpp
    filterbase/streams/ASyncReaderStream.cpp
    filterbase/streams/FileSource.cpp
    platform/filters/Container.cpp
    platform/filters/DistantSound.cpp
    platform/filters/FilmServers.cpp
    platform/filters/OpenedFilm.cpp
    platform/filters/Packets.cpp
    platform/filters/PatientFile.cpp
    platform/filters/SplitterBase.cpp
    platform/filters/StreamTitle.cpp
    platform/filters/SubtitlePackets.cpp
    platform/filters/TimeCheck.cpp
    platform/graph/Filter.cpp
    platform/graph/FilterGraph.cpp
    platform/graph/FilterGraphWiring.cpp
    platform/graph/FilterTable.cpp
    platform/graph/Formats.cpp
    platform/graph/Guid.cpp
    platform/graph/Sample.cpp
    platform/graph/Time.cpp
    platform/graph/TrackChoice.cpp
    platform/text/CodePage.cpp
    platform/text/Compare.cpp
    platform/text/FileName.cpp
    platform/text/Files.cpp
    platform/text/Folders.cpp
    platform/text/LanguageName.cpp
    platform/text/Log.cpp
    platform/threads/Background.cpp
    platform/threads/Post.cpp
    skin/package/ColorTheme.cpp
    ${subtitles}
    video/filters/RgbColors.cpp)
target_compile_options(ground PRIVATE -fsanitize=address -include ${CMAKE_SOURCE_DIR}/cmake/CommonFuzz.h)

add_executable(fuzz_parsers tools/FuzzParsers.cpp tests/demux/Exercise.cpp tests/sources/Exercises.cpp
    tests/sources/network/ExerciseAnswers.cpp tests/subtitles/Edits.cpp tests/subtitles/Exercises.cpp
    tests/subtitles/MadeSubtitles.cpp tests/skin/Exercises.cpp
    ${parsers} ${answers} ${formats} ${others} ${resources}
    platform/filters/TimeLine.cpp tags/Asf.cpp tags/TagText.cpp core/streams/BitStream.cpp core/streams/ByteReader.cpp)
target_precompile_headers(fuzz_parsers PRIVATE cmake/Common.h)
target_compile_definitions(fuzz_parsers PRIVATE _GLIBCXX_ASSERTIONS)
target_compile_options(fuzz_parsers PRIVATE -O1 ${sanitizers})
target_link_options(fuzz_parsers PRIVATE ${sanitizers} -Wl,--gc-sections)
target_link_libraries(fuzz_parsers PRIVATE ground atomic)
