/*
 * Checks the parser of MP4 and QuickTime files on what ffmpeg writes, and on copies whose atoms
 * are renamed, patched, enlarged or moved. Most variants copy the streams of one plain film
 * without encoding again, so that differences come from the container. Renaming an atom to "free"
 * hides it without moving a byte, which keeps the offsets in the tables valid. Where an atom
 * grows, the sizes of those around it are raised by hand. Results are compared with ffprobe,
 * ffmpeg's own output or known numbers.
 */
#include "demux/mp4/MovParser.h"

#include "tests/demux/BoxedMedia.h"

namespace {

QString Plain() { return Film("plain.mp4"); }

QString Copied(const QString& name, const QString& before, const QString& behind = {})
{
    // Options in front hold for the plain film, or bring in other files, which then have the lower
    // input numbers. Those behind come after -c copy and can override it for single streams.
    return Media(name, before + " -i " + Plain() + " -c copy " + behind);
}

QByteArray Atom(const char* type, const QByteArray& value)
{
    QByteArray size(4, 0);
    // The size counts its own four bytes and the four of the type.
    qToBigEndian(uint32_t(value.size() + 8), size.data());
    return size + type + value;
}

QByteArray SoundOf(const QByteArray& bytes)
{
    QByteArray sound;
    // The packets are joined, so files compare equal even where the sound is cut into packets
    // differently.
    for (const TDemuxPacket& packet : ReadAllPackets(*Opened(bytes, ProbeMovParser)).Sound)
        sound += packet.Data;
    return sound;
}

TEST(MovParser, AgreesWithFfprobe)
{
    const QString files[] = {
        Plain(),
        Copied("first.mp4", "", "-movflags faststart"),
        Copied("cut.mp4", "-ss 2.3"),
        Copied("unedited.mp4", "", "-use_editlist 0"),
        Copied("negative.mp4", "", "-movflags negative_cts_offsets"),
        Copied("late.mp4", "-i " + Plain() + " -itsoffset 1.5", "-map 0:v -map 1:a -map 0:a"),
        Copied("lines.mp4", "-i " + Lines(), "-c:s mov_text"),
        Film("six.mov", "-ac 6"),
        Film("mpeg4.mp4", "-c:v mpeg4 -bf 2 -c:a libmp3lame"),
        Film("mpeg2.mp4", "-c:v mpeg2video -c:a ac3 -ac 6"),
        Film("jpeg.mov", "-c:v mjpeg -c:a pcm_s24le"),
        Film("old.mov", "-c:v qtrle -pix_fmt gray -c:a adpcm_ima_qt"),
        Tone("alac.m4a", "-c:a alac -ar 88200"),
        Media("vorbis.mp4", "-i " + Tone("vorbis.ogg", "-c:a libvorbis") + " -c copy"),
        Tone("ulaw.mov", "-c:a pcm_mulaw -ac 2"),
        Tone("wave.mov", "-c:a adpcm_ima_wav"),
    };
    for (const QString& file : files)
        EXPECT_EQ(DifferencesFromFfprobe(file, ProbeMovParser), "") << file.toStdString();
}

TEST(MovParser, HandsOverWhatWouldBeLost)
{
    const QByteArray plain = BytesOfFile(Plain());
    const QString cover = Media("cover.png", "-f lavfi -i color=s=16x16 -frames 1");
    const QByteArray late = BytesOfFile(Copied("pause.mp4", "-itsoffset 1"));
    // The offsets fit a count from the first letter of the type. In tkhd 4 bytes of type and 40 of
    // fields lead to the matrix, here one of a quarter turn. In stsd 11 is the last byte of the
    // number of entries, and 16 the format of the first. In the late film's elst 16 is the media
    // time of the empty first edit; with 0 there it becomes a real edit, and the film has two.
    const std::pair<QByteArray, std::string> cases[] = {
        { BytesOfFile(Copied("fragments.mp4", "", "-movflags frag_keyframe")), "fragments" },
        { Patched(plain, "tkhd", 44, QByteArray::fromHex("00000000 00010000 00000000 FFFF0000 00000000")),
            "track 1: a matrix that turns the picture" },
        { BytesOfFile(Tone("cover.m4a", "-i " + cover + " -c:v copy -disposition:v attached_pic")), "a cover picture" },
        { BytesOfFile(Tone("opus.mp4", "-c:a libopus")), "track 1: format \"Opus\" is not known" },
        { BytesOfFile(Tone("dts.mp4", "-c:a dca -strict -2")), "track 1: sound of object type 0xa9" },
        { Patched(plain, "stsd", 16, "encv"), "track 1: format \"encv\" is not known" },
        { Patched(plain, "stsd", 11, "\2"), "track 1: a second sample description" },
        { Patched(plain, "elst", 4, "\1"), "track 1: an edit list of version 1" },
        { Patched(late, "elst", 16, QByteArray(4, 0)), "track 1: several edits" },
        { Patched(plain, "stss", 0, "free"), "track 1: reordered pictures, and no list of key frames" },
        { Patched(plain, "moov", 0, "free"), "not taken" },
    };
    for (const auto& [bytes, reason] : cases)
        EXPECT_EQ(WhyNotKept(bytes, ProbeMovParser), reason);
}

// As a recording of the screen has them.
TEST(MovParser, ALongStillAmongReorderedPicturesCountsOnce)
{
    // The filter drops the pictures between 1 s and 5 s, so one picture has to last about four
    // seconds. The film must still be 6 s long, not longer by another still.
    const QString file = Film("still.mp4", "-vf 'select=lt(t\\,1)+gt(t\\,5)' -fps_mode vfr");
    EXPECT_NEAR(double(Opened(BytesOfFile(file), ProbeMovParser)->Duration), 6 * second, second / 10);
}

TEST(MovParser, GivesPlainSoundAsWaveFilesHaveIt)
{
    // Wave files keep 8 bits unsigned and everything wider with the low byte first, so the sign or
    // the order of bytes has to change. Doubles are expected as floats of half the size.
    const std::pair<QString, QString> cases[] = { { "s8", "u8" }, { "s16be", "s16le" }, { "s24be", "s24le" },
        { "s32le", "s32le" }, { "f32be", "f32le" }, { "f64be", "f32le" } };
    for (const auto& [stored, given] : cases) {
        for (const QString channels : { "2", "6" }) {
            const QString file = Tone(stored + channels + ".mov", "-c:a pcm_" + stored + " -ac " + channels);
            const QByteArray bytes = BytesOfFile(file);
            if (channels == "6" && bytes.contains("lpcm"))
                continue; // newer versions of ffmpeg write six so, and the machine's splitter reads them
            // ffmpeg decodes the same file to raw samples, and every byte must agree.
            EXPECT_TRUE(SoundOf(bytes) == Shell("ffmpeg -v error -i " + file + " -f " + given + " -"))
                << file.toStdString();
        }
    }
}

// Its table of times has a run for each recording. Read moment by moment, a second would be 48,000 packets.
TEST(MovParser, CutsJoinedPlainSoundIntoTheSamePackets)
{
    const QByteArray plain = BytesOfFile(Tone("joined.mov", "-c:a pcm_s16le"));
    QByteArray joined = plain;
    for (const char* mark : { "moov", "trak", "mdia", "minf", "stbl", "stts" }) {
        // Each size stands in the four bytes before its type. The new table is 8 bytes longer, so
        // the table and all five atoms around it must grow by 8, or the parser would lose its way
        // behind it.
        const qsizetype size = joined.lastIndexOf(mark) - 4;
        qToBigEndian(PeekBE32(joined, size) + 8, joined.data() + size);
    }
    // Behind the type and version stand the number of runs and a single run, 12 bytes. They become
    // two runs of 48,000 and 96,000 samples, each sample lasting one tick. Together these are the
    // 144,000 samples of three seconds, so only the way of writing them has changed.
    joined.replace(
        joined.lastIndexOf("stts") + 8, 12, QByteArray::fromHex("00000002 0000BB80 00000001 00017700 00000001"));
    EXPECT_EQ(ReadAllPackets(*Opened(joined, ProbeMovParser)).Sound.size(),
        ReadAllPackets(*Opened(plain, ProbeMovParser)).Sound.size());
    EXPECT_TRUE(SoundOf(joined) == SoundOf(plain));
}

TEST(MovParser, TellsShapeColoursAndChapters)
{
    // Times are in tenths of a second, so 25 stands for 2500 ms.
    const QString list = FileOfBytes("chapters.txt",
        ";FFMETADATA1\n[CHAPTER]\nTIMEBASE=1/10\nSTART=0\nEND=25\ntitle=One\n"
        "[CHAPTER]\nTIMEBASE=1/10\nSTART=25\nEND=60\ntitle=\xEC\x9E\xA5\n");
    const QByteArray bytes = BytesOfFile(Copied("whole.mp4", "-i " + list,
        "-aspect 2 -colorspace bt709 -color_trc arib-std-b67 -color_range pc -movflags write_colr "
        "-metadata:s:a language=kor"));
    const auto file = Opened(bytes, ProbeMovParser);
    EXPECT_EQ(QSize(file->Video()->AspectX, file->Video()->AspectY), QSize(2, 1));
    // arib-std-b67 is ffmpeg's name for HLG, and pc means the full range.
    EXPECT_EQ(file->Video()->Colours, (Colour { Colour::Matrix::Bt709, true, Colour::Light::Hlg }));
    EXPECT_EQ(file->Audio()->Language, "kor");
    // The chapters' names are a text track too, which must not be offered as subtitles.
    EXPECT_TRUE(file->SubtitleTracks.empty());

    // They stand twice in the file: as a list, and as a track.
    for (const char* hidden : { "chpl", "tref" }) {
        // With the list hidden, the chapters come from the track. Without the reference nothing
        // ties that track to the film, and they have to come from the list.
        const QByteArray one = QByteArray(bytes).replace(hidden, "free");
        EXPECT_EQ(ChaptersOf(*Opened(one, ProbeMovParser)), QStringList({ "0 One", "2500 장" })) << hidden;
    }
}

// Half of the film has come, from a server that only sends all in order. The chapters' names stand far behind it.
TEST(MovParser, WaitsForNothingThatIsStillToCome)
{
    struct TArriving : TMemorySource {
        TArriving(const QByteArray& bytes, int64_t here)
            : TMemorySource(bytes)
            , Here(here)
        {
        }
        int64_t Arrived() override { return Here; }
        size_t ReadAt(int64_t position, std::span<std::byte> to) override
        {
            // A real source would wait for data behind Here. This one fails the test but still
            // reads, so the rest of the test goes on.
            EXPECT_LT(position, Here);
            return TMemorySource::ReadAt(position, to);
        }
        const int64_t Here;
    };
    // A place in the file as the table of chunks stores it, in four bytes with the highest first.
    const auto asOffset = [](qsizetype place) {
        QByteArray bytes(4, 0);
        qToBigEndian(uint32_t(place), bytes.data());
        return bytes;
    };
    const QString chapters = "-i "
        + FileOfBytes("two.txt",
            ";FFMETADATA1\n[CHAPTER]\nTIMEBASE=1/1\nSTART=0\nEND=2\ntitle=One\n"
            "[CHAPTER]\nTIMEBASE=1/1\nSTART=2\nEND=6\ntitle=Two\n");
    for (const QString& name : { Copied("half.mp4", chapters, "-movflags faststart"),
             Copied("half.m4a", chapters, "-vn -movflags faststart") }) {
        SCOPED_TRACE(name.toStdString());
        // Only the track is left to tell the chapters, and its names lie where nothing has arrived
        // yet.
        const QByteArray film = BytesOfFile(name).replace("chpl", "free");
        // A text sample is its length in two bytes and then its letters, so this finds the sample
        // "One" and not other mentions of it.
        const qsizetype names = film.lastIndexOf(QByteArray("\0\3One", 5)), far = film.size() + 100'000;
        // The offset in the table is made to point 100,000 bytes behind the film, and a copy of
        // the names is put there after padding.
        const QByteArray bytes =
            QByteArray(film).replace(asOffset(names), asOffset(far)).leftJustified(far) + film.mid(names, 100);
        TDemuxContext file(std::make_unique<TArriving>(bytes, film.size() / 2));
        ASSERT_TRUE(file.Open(ProbeMovParser));
        // The times stand in the tables in front and are known. The names would have to be waited
        // for, so they stay empty.
        EXPECT_EQ(ChaptersOf(file), QStringList({ "0 ", "2000 " }));
        for (const bool forward : { false, true }) {
            file.Seek(second, forward);
            // One second lies within the half that has come, and five seconds does not.
            EXPECT_TRUE(file.HasCome);
            const auto reached = file.Seek(5 * second, forward);
            EXPECT_FALSE(file.HasCome);
            // Half of six seconds is 3 s, so the seek should stop at what has come, somewhere from
            // 1.5 to 3.5 s. Reading must go on from there.
            EXPECT_NEAR(double(reached.value_or(0)) / second, 2.5, 1);
            EXPECT_TRUE(file.NextPacket(file.Video() ? file.VideoQueue : file.AudioQueue));
        }
    }
}

TEST(MovParser, BringsTheRunningLineAfterASeek)
{
    const auto file = Opened(BytesOfFile(Copied("lines.mp4", "-i " + Lines(), "-c:s mov_text")), ProbeMovParser);
    // The long line runs from 0.5 s to 4.5 s, so at 4 s it has begun but not ended, and it must
    // come before the short one.
    file->Seek(4 * second);
    const auto lines = ReadAllPackets(*file).Subtitles;
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].Data + lines[1].Data, "long<i>short</i>");
}

// A tag says which samples are the song. It stays when songs are joined, and has nothing to do with lyrics.
TEST(MovParser, CutsASongOnlyAsItsOwnTagSays)
{
    // The lengths are 144,000 and 48,000 samples in hex. The first is the length of the song, and
    // the tag is obeyed: 3 s. The second does not fit this file, so nothing is cut, and the
    // encoder's 1024 samples in front count too: 145,024.
    const std::pair<const char*, Time> cases[] = { { "00023280", 3 * second },
        { "0000BB80", 145'024 * second / 48'000 } };
    for (const auto& [length, duration] : cases) {
        // The numbers of the tag are a zero, the samples to skip in front, 0x400 = 1024, those at
        // the end, 0x180 = 384, and the length in 16 digits, of which the last eight come from the
        // case.
        const QByteArray tag = Atom("----",
            Atom("name", QByteArray(4, 0) + "iTunSMPB")
                + Atom("data", QByteArray(8, 0) + " 00000000 00000400 00000180 00000000" + length));
        QByteArray song = BytesOfFile(Tone("lyrics.mp4", "-i " + Lines() + " -c:s mov_text"));
        // Since they all end where the file ends, the tag can be appended to the file and becomes
        // the last entry of the innermost, once all four sizes count it.
        for (const char* mark : { "moov", "udta", "meta", "ilst" }) { // each stands last in the one before
            const qsizetype size = song.lastIndexOf(mark) - 4;
            qToBigEndian(PeekBE32(song, size) + uint32_t(tag.size()), song.data() + size);
        }
        // Without the edit list only the tag can tell where the song begins.
        const auto file = Opened(song.replace("edts", "free") + tag, ProbeMovParser);
        EXPECT_EQ(file->Duration, duration);
        // The line keeps its time whether or not the tag cuts the sound.
        EXPECT_EQ(ReadAllPackets(*file).Subtitles.at(0).Start, second / 2);
    }
}

TEST(MovParser, MakesAnIndexForSubPictures)
{
    // The first two bytes are the size, 0x1E = 30, and the next two the place of the commands, 6.
    // Those name themselves as their own successor, which marks them as the last.
    const QByteArray picture =
        QByteArray::fromHex("001E0006 0000 00000006 01 033210 04FFF0 05000003000001 0600040005 FF");
    // The packet's length of 0x27 = 39 covers 3 bytes of flags, 5 of time, 1 for the stream's
    // number and the 30 of the picture.
    FileOfBytes(
        "pictures.sub", QByteArray::fromHex("000001BA4400040004010189C3F8 000001BD0027 8180052100010001 20") + picture);
    // One red and fifteen black colours fill the palette of 16, so a palette in the wrong order
    // shows in its first entry.
    const QString index = FileOfBytes("pictures.idx",
        "# VobSub index file, v7\nsize: 720x480\npalette: ff0000" + QByteArray(", 000000").repeated(15)
            + "\nid: en, index: 0\ntimestamp: 00:00:01:000, filepos: 000000000\n");
    const auto file = Opened(BytesOfFile(Copied("pictures.mp4", "-i " + index, "-map 1 -map 0")), ProbeMovParser);
    ASSERT_EQ(file->SubtitleTracks.size(), 1u);
    const QByteArray header = file->SubtitleTracks.begin()->second.Header;
    EXPECT_TRUE(header.contains("\nsize: 720x480\n")) << header.toStdString();
    const QColor first(header.mid(header.indexOf("palette: ") + 9, 6).toUInt(nullptr, 16));
    // The colour need not be exact, as it may have been rounded on its way through the file.
    EXPECT_TRUE(first.red() > 220 && first.green() < 16 && first.blue() < 16) << header.toStdString();
    const auto pictures = ReadAllPackets(*file).Subtitles;
    ASSERT_EQ(pictures.size(), 1u);
    EXPECT_EQ(pictures[0].Data, picture);
    EXPECT_EQ(pictures[0].Start, second);
}

TEST(MovParser, ReadsPackedHeadersAndShiftedFiles)
{
    const QByteArray plain = BytesOfFile(Plain());
    const qsizetype movie = plain.lastIndexOf("moov") - 4;
    // cmvd holds the unpacked length in four bytes and then a zlib stream, which is just what
    // qCompress returns. The whole atom is packed, with its size and type.
    const QByteArray packed = Atom("cmov", Atom("dcom", "zlib") + Atom("cmvd", qCompress(plain.mid(movie))));
    const QByteArray prefix = "DMSK" + QByteArray(100, 'x');
    // The second file is moved by the 104 bytes of the prefix. The third also lacks what stood
    // before mdat, so its shift is smaller and can't be taken from the prefix alone. The tables
    // still hold the old offsets in both.
    const QByteArray files[] = {
        plain.first(movie) + Atom("moov", packed),
        prefix + plain,
        prefix + plain.mid(plain.indexOf("mdat") - 4),
    };
    for (const QByteArray& bytes : files)
        EXPECT_TRUE(SoundOf(bytes) == SoundOf(plain)) << &bytes - files;
}

TEST(MovParser, SeeksInAFileThatIsCutOff)
{
    const QByteArray whole = BytesOfFile(Copied("first.mp4", "", "-movflags faststart"));
    // The movie's tables stand in front and survive the cut. They still describe all six seconds,
    // so the seek must find that the data ends after about 3.6 s and go back to the key frame at 3
    // s.
    const auto file = Opened(whole.first(whole.size() * 6 / 10), ProbeMovParser);
    EXPECT_EQ(file->Seek(5500 * millisecond), 3 * second);
    EXPECT_TRUE(file->NextPacket(file->VideoQueue).value_or(TDemuxPacket()).IsKey);
}

} // namespace
