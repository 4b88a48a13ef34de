/*
 * Tests the readers that present disc tracks as plain files: audio tracks as waves, Video CD films
 * as MPEG streams and the VOB files of a DVD title as one. Payload loads a name into a reader and
 * collects its whole output, which is then compared with the songs, packets or files that the disc
 * was made from. Other tests cover sheets with several images, track names that go to text and
 * back, and images with random damage.
 */
#include "platform/disc/DiscTrack.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "sources/discs/CDDAReader.h"
#include "sources/discs/CDXAReader.h"
#include "sources/discs/VTSReader.h"
#include "tags/MediaTags.h"
#include "tests/disc/Cds.h"
#include "tests/disc/Discs.h"

#include <random>

namespace {

QByteArray Read(const QString& name)
{
    QFile file(name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// All of it, in pieces that begin and end anywhere.
template <class Reader> QByteArray Payload(const QString& name)
{
    const auto reader = std::make_shared<Reader>();
    if (reader->Load(name) != S_OK)
        return {};
    // An odd size that is no multiple of 2352 or 2048, so that pieces start and stop in the middle
    // of sectors.
    QByteArray bytes, piece(100'003, '\0');
    // The count starts at 1 just to enter the loop. What has been collected is also the next
    // position, and a read of nothing is the end. A failure halfway gives an empty result, so that
    // a part is not taken for the whole.
    for (size_t count = 1; count > 0; bytes += piece.first(qsizetype(count))) {
        if (Failed(reader->Output().SyncRead(
                bytes.size(), std::as_writable_bytes(std::span(piece.data(), size_t(piece.size()))), count)))
            return {};
    }
    return bytes;
}

// One line for each packet with its stream, time, size and hash. Two files can be compared by what
// they carry, even if they are packed differently.
QByteArray Packets(const QString& film)
{
    return Shell(
        "ffprobe -v error -f mpeg -show_entries packet=stream_index,pts,size,data_hash -show_data_hash md5 -of csv '"
        + film + "'");
}

} // namespace

TEST(DiscReaders, ATrackWithSoundIsAWaveFile)
{
    const QString disc = SmallCd();
    const QStringList names = ListCDAudioTracks(disc);
    ASSERT_EQ(names, QStringList({ disc + "/Track01.cda", disc + "/Track02.cda", disc + "/Track03.cda" }));
    for (int song = 0; song < 3; song++) {
        const QByteArray track = Payload<TCDDAReader>(names[song]);
        // The first 44 bytes are the wave header, and the samples follow it.
        EXPECT_TRUE(track.mid(44) == SectorsOfSong(song)) << song;
        QFile file(Folder() + "/track.wav");
        // Flushed because another process is about to read the file while it is still open here.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(track) == track.size() && file.flush());
        EXPECT_EQ(Shell("ffprobe -v error -show_entries stream=codec_name,sample_rate,channels,duration -of csv=p=0 '"
                      + file.fileName() + "'"),
            QByteArray("pcm_s16le,44100,2,") + QByteArray::number(SmallCdSeconds[song]) + ".000000\n");
        const auto tags = ReadMediaTags(names[song]);
        ASSERT_TRUE(tags);
        EXPECT_EQ(tags->Title, "Song " + QString::number(song + 1));
        EXPECT_EQ(tags->Artist, "Singer");
    }
    EXPECT_TRUE(Payload<TCDDAReader>(disc + "/Track04.cda").isEmpty());
}

TEST(DiscReaders, ASheetMayNameSeveralImages)
{
    const QString folder = FolderOfFile(SmallCd()), sheet = folder + "parts.cue";
    const auto write = [&](const QString& name, const QByteArray& bytes) {
        QFile file(folder + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    };
    write("first.bin", SectorsOfSong(0) + SectorsOfSong(1));
    write("second.bin", SectorsOfSong(2));
    // The second track starts at three seconds, which is sector 225 at 75 per second, so the first
    // song has to be just as long. The times of the third count from the start of its own image.
    write("parts.cue",
        "FILE \"first.bin\" BINARY\nTRACK 01 AUDIO\nINDEX 01 00:00:00\nTRACK 02 AUDIO\nINDEX 01 00:03:00\n"
        "FILE \"second.bin\" BINARY\nTRACK 03 AUDIO\nTITLE \"Last\"\nINDEX 01 00:00:00\n");
    for (int song = 0; song < 3; song++)
        EXPECT_TRUE(Payload<TCDDAReader>(DiscTrack { sheet, song + 1, {} }.Name()).mid(44) == SectorsOfSong(song));
    EXPECT_EQ(RawDisc::Open(sheet)->Text(3).Title, "Last");
}

TEST(DiscReaders, TracksHaveNamesInFoldersThatAreNotUtf8)
{
    // A lone surrogate has no valid form in UTF-8. It has to survive the way into a track name and
    // back.
    const QString disc = "/caf" + QString(QChar(0xDCE9)) + "/cd.cue";
    // An audio track has a number and no film; a film has its path and the number 0.
    for (const DiscTrack& track : { DiscTrack { disc, 12, {} }, { disc, 0, "/MPEGAV/AVSEQ01.DAT" } }) {
        const auto found = FindDiscTrack(track.Name());
        ASSERT_TRUE(found);
        EXPECT_EQ(found->Drive, disc);
        EXPECT_EQ(found->Number, track.Number);
        EXPECT_EQ(found->Film, track.Film);
    }
}

// Libraries for discs trust them.
TEST(DiscReaders, ADamagedVideoCDHasFewerFilms)
{
    // The first 16 sectors stay whole, and the faults fall into the 150 after them.
    constexpr qint64 firstFolder = 16 * 2352, damaged = 150 * 2352;
    const QString whole = VideoCd("vcd"), folder = Folder() + "/damaged/";
    Shell("mkdir -p '" + folder + "' && cp '" + whole + "' '" + FolderOfFile(whole) + "disc.bin' '" + folder + "'");
    QFile image(folder + "disc.bin");
    // Unbuffered, so that the damage is in the file before the readers open it by themselves.
    ASSERT_TRUE(image.open(QIODevice::ReadWrite | QIODevice::Unbuffered));
    const QByteArray sectors = image.read(firstFolder + damaged);
    std::mt19937 chance(1);
    for (int i = 0; i < 100; i++) {
        // Each round starts from the whole sectors again, so faults don't pile up: at most 2000 of
        // 352,800 bytes differ.
        QByteArray bytes = sectors;
        for (int fault = 0; fault < 2000; fault++)
            bytes[firstFolder + qint64(chance() % damaged)] = char(chance());
        ASSERT_TRUE(image.seek(0) && image.write(bytes) == bytes.size());
        const auto disc = RawDisc::Open(folder + "disc.cue");
        // Damage may hide films but must not invent them; the disc has two. The payload below is
        // read just to see that it ends.
        EXPECT_LE(disc ? disc->Films().size() : 0, 2u);
        (void)Payload<TISOCDXAReader>(image.fileName());
    }
}

TEST(DiscReaders, FilmsOfVideoCDsHaveThePacketsOfTheirFiles)
{
    for (const char* kind : { "vcd", "svcd" }) {
        const QString disc = VideoCd(kind), folder = FolderOfFile(disc);
        const auto films = RawDisc::Open(disc)->Films();
        ASSERT_EQ(films.size(), 2u) << kind;
        for (size_t i = 0; i < films.size(); i++) {
            const QString name = DiscTrack { disc, 0, films[i].Place }.Name();
            ASSERT_TRUE(IsDiscTrack(name)) << name.toStdString();
            QFile file(folder + "film.mpg");
            ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(Payload<TCDXAReader>(name)) > 0 && file.flush());
            const QByteArray expected = Packets(folder + "avseq0" + QString::number(i + 1) + ".mpg");
            // Without this, two failed runs of ffprobe would be equal and pass.
            EXPECT_GT(expected.count('\n'), 100);
            EXPECT_TRUE(Packets(file.fileName()) == expected) << name.toStdString();
        }
        const QByteArray first = Payload<TCDXAReader>(disc + films.front().Place);
        // Given the bare image instead of a film's name, the other reader delivers the first film.
        EXPECT_TRUE(Payload<TISOCDXAReader>(folder + "disc.bin") == first) << kind;
    }
}

TEST(DiscReaders, ATitleSetIsItsFilesInOneRow)
{
    const QString folder = SmallDvd() + "/VIDEO_TS/", cut = Folder() + "/cut/";
    const QByteArray film = Read(folder + "VTS_01_1.VOB");
    // The check for emptiness comes first, as two files that can't be read would be equal.
    EXPECT_TRUE(!film.isEmpty() && Payload<TVTSReader>(folder + "VTS_01_0.IFO") == film);
    // The same film in the pieces of a larger disc, beside a menu.
    Shell("mkdir '" + cut + "' && cd '" + cut + "' && cp '" + folder + "VTS_01_0.IFO' vts_02_0.ifo && cp '" + folder
        + "VIDEO_TS.VOB' vts_02_0.vob && for i in 1 2 3; do dd status=none bs=2048 skip=$(((i - 1) * 50)) count=$((i < "
          "3 ? 50 : 1000000)) if='"
        + folder + "VTS_01_1.VOB' of=vts_02_$i.vob; done");
    // The first two pieces have 50 sectors each and the third has the rest from sector 100 on. The
    // menu, vts_02_0.vob, must not get into the film, and the lower case names must be found.
    EXPECT_TRUE(Payload<TVTSReader>(cut + "vts_02_0.ifo") == film);
    // The IFO of the whole disc belongs to no title set.
    EXPECT_TRUE(Payload<TVTSReader>(folder + "VIDEO_TS.IFO").isEmpty());
}
