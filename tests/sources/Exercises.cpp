/*
 * Feeds arbitrary bytes to the code that reads containers, indexes, animations, sound, archives
 * and disc sheets. A function wraps the bytes in what its reader takes, a memory source, a buffer
 * or a file, and then makes the calls that walk through the content. Nothing is asserted and
 * results are dropped, so what counts is that the calls come back. The table at the end pairs
 * functions with names; its later entries pass their own name on to ExerciseAnswer.
 */
#include "core/archives/RARReader.h"
#include "core/streams/ZipArchive.h"
#include "filterbase/formats/ContainerFormat.h"
#include "platform/disc/SheetImage.h"
#include "sources/avi/AviUtilities.h"
#include "sources/flic/FlicFile.h"
#include "sources/frames/SoundFrames.h"
#include "sources/readers/FormatSniffer.h"
#include "tests/Exercise.h"
#include "tests/sources/network/ExerciseAnswers.h"

#include <QBuffer>
#include <QTemporaryDir>

namespace {

void Sniff(const QByteArray& bytes)
{
    TMemorySource source(bytes);
    SniffFormat(source);
    DetectContainerFormat(bytes);
}

void LookForIndex(const QByteArray& bytes)
{
    TMemorySource source(bytes);
    CheckAVIIndex(source);
}

// A seek backwards, and then as many pictures as a person would wait for.
void Animate(const QByteArray& bytes)
{
    // Counted in pixels: a frame of 320x200 takes 64000 of them, so the last one asked for has a
    // number of at most 2097.
    constexpr int64_t mostWork = 1 << 27;
    TMemorySource source(bytes);
    TFlicFile file(source);
    if (!file.Open())
        return;
    // One side is widened first, so that the product is made in 64 bits.
    const int64_t size = int64_t(file.Width()) * file.Height();
    const int last = int(std::min<int64_t>(file.FrameCount() - 1, mostWork / size));
    for (const int frame : { last, last / 2, last })
        file.Decode(frame, [] { return false; });
}

void ListFrames(const QByteArray& bytes)
{
    TMemorySource source(bytes);
    // The same bytes are tried both ways, with a new file object for each, so that a failed
    // opening leaves nothing behind for the next.
    for (const bool isWave : { false, true }) {
        TSoundFrameFile file(source);
        if (!(isWave ? file.OpenWave() : file.OpenRaw()))
            continue;
        for (const int64_t from : { int64_t(0), file.FrameAt(file.Duration() / 2) }) {
            // An empty frame is the end. A reader that never gave one would keep this loop going.
            for (int64_t number = from; !file.ReadFrame(number).isEmpty(); number++) { }
        }
    }
}

void ListArchive(const QByteArray& bytes)
{
    constexpr int entries = 3, atMost = 1 << 20;
    // The try is inside the loop, so a damaged first entry doesn't keep the second and third from
    // being unpacked.
    const auto unpack = [](const auto& extract) {
        for (int i = 0; i < entries; i++) {
            try {
                extract(i);
            } catch (const std::exception&) { // there is no such entry, or it is damaged
            }
        }
    };
    QBuffer buffer;
    buffer.setData(bytes);
    buffer.open(QIODevice::ReadOnly);
    TZipArchive zip;
    if (zip.OpenStream(buffer))
        unpack([&](int index) { zip.Extract(index, atMost); });
    TRARReader rar;
    if (rar.OpenBytes(bytes))
        unpack([&](int index) { rar.ExtractFileByIndex(index, atMost); });
}

void OpenSheet(const QByteArray& bytes)
{
    static const QTemporaryDir folder;
    const QString sheet = folder.filePath("disc.cue");
    // The image is written once per process and its success remembered, while the sheet beside it
    // is replaced on each call. A sheet can thus name a disc.bin that exists.
    static const bool hasImage = WriteQuickly(folder.filePath("disc.bin"), QByteArray(100 * RawDisc::SectorSize, 1));
    const auto image = hasImage && WriteQuickly(sheet, bytes) ? SheetImage::Open(sheet) : nullptr;
    if (!image)
        return;
    std::vector<std::byte> sector(RawDisc::SectorSize);
    for (const CDTrack& track : image->Tracks()) {
        image->Text(track.Number);
        image->Read(track.Start, sector);
        image->Read(track.End - 1, sector);
    }
}

// clang-format off
const TExercise exercises[] = {
    { "sniffer", Sniff },
    { "aviindex", LookForIndex },
    { "flic", Animate },
    { "soundframes", ListFrames },
    { "archives", ListArchive },
    { "discsheet", OpenSheet },

    { "http", [](const QByteArray& bytes) { ExerciseAnswer("http", bytes); } },
    { "icy", [](const QByteArray& bytes) { ExerciseAnswer("icy", bytes); } },
    { "mms", [](const QByteArray& bytes) { ExerciseAnswer("mms", bytes); } },
    { "asfchunks", [](const QByteArray& bytes) { ExerciseAnswer("asfchunks", bytes); } },
    { "vtl2", [](const QByteArray& bytes) { ExerciseAnswer("vtl2", bytes); } },
    { "mp3frames", [](const QByteArray& bytes) { ExerciseAnswer("mp3frames", bytes); } },
    { "address", [](const QByteArray& bytes) { ExerciseAnswer("address", bytes); } },
};
// clang-format on

} // namespace

std::span<const TExercise> SourceExercises() { return exercises; }
