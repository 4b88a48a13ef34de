/*
 * Checks the Matroska parser on files that ffmpeg and mkvmerge write, that mkvpropedit alters in
 * place, or that are damaged or built here byte by byte. Most tests open the bytes in memory, read
 * or seek, and compare with ffprobe or with known numbers. The plain film behind many of them has
 * 150 pictures in six seconds and a key frame each second, which explains most counts and times
 * expected below. The tools must be installed, as the files are made while the tests run.
 */
#include "demux/matroska/MkvParser.h"

#include "platform/filters/Splitter.h"
#include "tests/demux/BoxedMedia.h"
#include "tests/demux/WrittenBytes.h"
#include "tests/filters/CountingReader.h"

#include <bit>

namespace {

QString Merged(const QString& name, const QString& what)
{
    const QString path = Folder() + "/" + name;
    // Options in the text hold for the input that follows them, so their order matters. The path
    // stands without quotes and must not contain spaces.
    Shell("LC_ALL=C.UTF-8 mkvmerge -q -o " + path + " " + what);
    return path;
}

QString Plain() { return Film("plain.mkv"); }

// Its second track, the sound, has so many nanoseconds of an encoder's delay.
QString Delayed(const QString& name, int64_t delay)
{
    const QString path = Merged(name, Plain());
    // The file is changed in place, which is why it is made from a fresh copy and not from the
    // plain film that other tests share.
    Shell(QString("mkvpropedit -q %1 -e track:2 -s codec-delay=%2").arg(path).arg(delay));
    return path;
}

// The ID with which each cluster begins. Tests look for it in the raw bytes to find where clusters
// start.
const QByteArray clusterMark = QByteArray::fromHex("1F43B675");

TEST(MkvParser, AgreesWithFfprobe)
{
    const QString ac3 = Film("ac3.mkv", "-c:a ac3 -ac 6");
    // The names tell what differs: how frames are laced into blocks, whether blocks stand in
    // groups, whether frames are compressed, and whether there are cues. In the laced file -D
    // drops the pictures of the plain film, so that only its sound is added.
    const QString files[] = {
        Plain(),
        ac3,
        Film("late.mkv", "-output_ts_offset 3"),
        Film("mpeg2.mkv", "-c:v mpeg2video -bf 2 -c:a mp2"),
        Film("mpeg4.mkv", "-c:v mpeg4 -c:a libmp3lame"),
        Film("block.mkv", "-c:v msmpeg4v2 -c:a wmav2"),
        Film("theora.mkv", "-c:v libtheora -c:a libvorbis"),
        Tone("flac.mka", "-c:a flac"),
        Tone("pcm.mka", "-c:a pcm_s24le"),
        Tone("wavpack.mka", "-c:a wavpack -ac 6"),
        Tone("dts.mka", "-c:a dca -strict -2"),
        Merged("laced.mkv", ac3 + " -D " + Plain() + " " + Lines()),
        Merged("xiph.mkv", "--engage lacing_xiph " + Plain()),
        Merged("groups.mkv", "--engage no_simpleblocks " + Plain()),
        Merged("zlib.mkv", "--compression -1:zlib " + Plain()),
        Merged("uncued.mkv", "--no-cues --cluster-length 300ms " + Plain()),
        Merged("long-clusters.mkv", "--no-cues --cluster-length 4000ms " + Plain()),
        Delayed("delayed.mkv", 70'000'000),
    };
    for (const QString& file : files)
        EXPECT_EQ(DifferencesFromFfprobe(file, ProbeMkvParser), "") << file.toStdString();
}

TEST(MkvParser, HandsOverWhatWouldBeLost)
{
    const QString cover = Media("cover.png", "-f lavfi -i color=s=16x16 -frames 1");
    // Each file has one thing that the parser does not carry over, and the reason must name it,
    // with the track where there is one. The file cut at 0.5 s begins between key frames, because
    // -copyinkf keeps such pictures. A delay of 3 s is declined, while the 70 ms used elsewhere is
    // accepted.
    const std::pair<QByteArray, std::string> cases[] = {
        { BytesOfFile(Merged("second.mkv", Plain() + " " + Tone("opus.mka", "-c:a libopus"))),
            "track 3: codec A_OPUS is not known" },
        { BytesOfFile(Tone("eac3.mka", "-c:a eac3")), "track 1: codec A_EAC3 is not known" },
        { BytesOfFile(Tone("sound.webm", "-c:a libvorbis")), "document type webm" },
        { BytesOfFile(Merged("cover.mkv", Plain() + " --attach-file " + cover)), "a cover picture" },
        { BytesOfFile(Merged("turned.mkv", "--projection-pose-roll 0:90 " + Plain())), "track 1: a projection" },
        { BytesOfFile(Film("live.mkv", "-live 1")), "no length is stated" },
        { BytesOfFile(Media("midway.mkv", "-i " + Plain() + " -ss 0.5 -c copy -copyinkf")),
            "the first picture is not marked as a key frame" },
        { BytesOfFile(Delayed("odd.mkv", 3'000'000'000)), "track 2: an unlikely codec delay" },
    };
    for (const auto& [bytes, reason] : cases)
        EXPECT_EQ(WhyNotKept(bytes, ProbeMkvParser), reason);
}

TEST(MkvParser, TellsTracksChaptersAndFonts)
{
    // The second chapter lies within the first, which the plus sign in the expected list shows.
    // The second edition divides the same film differently, and its chapter must not appear.
    const QString chapters = FileOfBytes("chapters.xml",
        "<?xml version=\"1.0\"?>\n<Chapters><EditionEntry><ChapterAtom><ChapterTimeStart>00:00:00</ChapterTimeStart>"
        "<ChapterDisplay><ChapterString>A|B</ChapterString></ChapterDisplay>"
        "<ChapterAtom><ChapterTimeStart>00:00:02.5</ChapterTimeStart>"
        "<ChapterDisplay><ChapterString>\xEC\x9E\xA5</ChapterString></ChapterDisplay></ChapterAtom>"
        "</ChapterAtom></EditionEntry><EditionEntry><ChapterAtom><ChapterTimeStart>00:00:01</ChapterTimeStart>"
        "<ChapterDisplay><ChapterString>Divided otherwise</ChapterString></ChapterDisplay>"
        "</ChapterAtom></EditionEntry></Chapters>");
    // Matrix 1 is BT.709, range 2 is full, and transfer 16 is PQ, as the colours below expect. The
    // flags take the default away from the film's own sound and give it to the dub, so Audio()
    // must be the dub.
    const QString path = Merged("whole.mkv",
        "--chapters " + chapters + " --aspect-ratio 0:2/1 --color-matrix-coefficients 0:1 --color-range 0:2 "
            + "--color-transfer-characteristics 0:16 --default-track-flag 1:0 " + Film("lossless.mkv", "-c:a flac")
            + " --language 0:kor --track-name 0:Dub --default-track-flag 0:1 " + Tone("dub.ac3", ""));
    // This puts the font behind the clusters.
    Shell("mkvpropedit -q " + path + " --attachment-mime-type font/otf --add-attachment "
        + FileOfBytes("letters", QByteArray(20'000, 'f')));

    const auto file = Opened(BytesOfFile(path), ProbeMkvParser);
    EXPECT_EQ(ChaptersOf(*file), QStringList({ "0 A|B", "2500 + 장" }));
    ASSERT_EQ(file->Fonts.size(), 1u);
    // The attachment's name has no extension, so only its MIME type tells that it is a font.
    EXPECT_EQ(file->Fonts[0].bytes.size(), 20'000);
    EXPECT_EQ(file->Video()->AspectX, 2 * file->Video()->AspectY);
    EXPECT_EQ(file->Video()->Colours, (Colour { Colour::Matrix::Bt709, true, Colour::Light::Pq }));
    EXPECT_EQ(file->Audio()->Name + file->Audio()->Language, "Dubkor");
    // One key frame for each second of the film.
    EXPECT_EQ(file->Parser().KeyFrames().size(), 6u);
}

TEST(MkvParser, MeasuresARateThatIsNotStated)
{
    const QString path = Film("unstated.mkv", "-vf fps=50");
    // Without this element the file no longer states how long a picture lasts, and 20 ms has to
    // come from the times of the pictures themselves.
    Shell("mkvpropedit -q " + path + " -e track:1 -d default-duration");
    EXPECT_EQ(Opened(BytesOfFile(path), ProbeMkvParser)->Video()->FrameDuration, second / 50);
}

TEST(MkvParser, FindsEarlierSubtitlesByTheirCues)
{
    const auto file = Opened(BytesOfFile(Merged("lines.mkv", Plain() + " " + Lines())), ProbeMkvParser);
    // At 3 s the line has long begun, so reading on from there would not meet it. Taking it out in
    // the first round leaves the queue empty, and the size of 1 in the second shows that it was
    // found anew.
    for (const Time from : { 0 * second, 3 * second }) { // it begins after half a second, and runs for four
        ASSERT_TRUE(file->Parser().QueueSubtitles(from, 4 * second));
        ASSERT_EQ(file->SubtitleQueue.Packets().size(), 1u);
        EXPECT_EQ(file->SubtitleQueue.Take().Data, "long");
    }
}

TEST(MkvParser, TellsTheMachinesSplitterOfLongSubtitles)
{
    const QString lines = Folder() + "/lasting.srt";
    // The first line lasts 40 s and spans all the others, which are over within two seconds.
    Shell("cat > '" + lines + "'",
        "1\n00:00:05,000 --> 00:00:45,000\nsign\n\n2\n00:00:12,000 --> 00:00:14,000\nword\n\n"
        "3\n00:00:32,000 --> 00:00:34,000\nover\n\n4\n00:00:37,000 --> 00:00:38,000\nlast\n");
    // Clusters of at most a second part the long line's packet from the moment sought, so that
    // many clusters lie between them.
    const QString film = Media("lasting.mkv",
        "-f lavfi -i color=s=64x64:r=2:d=60 -i '" + lines
            + "' -c:s srt -c:v rawvideo -cluster_time_limit 1000 -max_interleave_delta 0");
    const auto reader = std::make_shared<CountingReader>(BytesOfFile(film));
    Result result = S_OK;
    const auto container = Container::Open(reader, film, result);
    ASSERT_TRUE(container);
    container->Select({ 0, 1 });
    EarlierSubtitles earlier;
    // The parser's knowledge of long subtitles has to be handed over before the packets are asked
    // for. The container itself is a separate reader of the same bytes.
    earlier.FindLongOnesWith(NamesOfMkv(reader).longSubtitles);
    // At 40 s "sign" still stands, since it ends at 45. "last" comes too, though it ended at 38,
    // but "word" and "over" do not. At 50 s all have ended and nothing may come.
    for (const auto& [at, expected] : { std::pair(40, "sign last"), { 50, "" } }) {
        container->Seek(at * second);
        QByteArrayList found;
        const auto packets = earlier.Before(*container, at * second).value();
        for (const PacketPtr& packet : packets)
            found << QByteArray(reinterpret_cast<const char*>(packet->data), packet->size);
        EXPECT_EQ(found.join(' '), expected) << at;
    }
}

TEST(MkvParser, AnEncodersDelayLiesBeforeTheSeamOfJoinedFiles)
{
    TDemuxContext file(std::make_unique<TMemorySource>(BytesOfFile(Delayed("delayed.mkv", 70'000'000))));
    // This must be set before opening. The delay of 70,000,000 ns then shows as a first sound
    // packet 70 ms before zero.
    file.FollowsAnother = true;
    ASSERT_TRUE(file.Open(ProbeMkvParser));
    EXPECT_EQ(file.NextPacket(file.AudioQueue)->Start, -70 * millisecond);
}

TEST(MkvParser, PutsStrippedHeadersBack)
{
    const auto picturesOf = [](const QString& file) {
        return ReadAllPackets(*Opened(BytesOfFile(file), ProbeMkvParser)).Pictures;
    };
    const QString whole = Film("mpeg4.mkv", "-c:v mpeg4 -c:a libmp3lame");
    // This kind of compression leaves out the bytes 00 00 01 with which each MPEG-4 frame begins
    // and states them once for the track. Equal sizes show that they were put back just once.
    const auto before = picturesOf(whole),
               after = picturesOf(Merged("stripped.mkv", "--compression 0:mpeg4_p2 " + whole));
    ASSERT_EQ(after.size(), 150u);
    for (size_t i = 0; i < after.size(); i++) { // mkvmerge 74 garbles the rest of such frames
        ASSERT_EQ(after[i].Data.first(3).toHex(), "000001");
        ASSERT_EQ(after[i].Data.size(), before[i].Data.size());
    }
}

TEST(MkvParser, SwapsBigEndianSamples)
{
    const auto soundOf = [](const QString& codec) {
        // One packet from within the sound is enough, as both files hold the same samples and
        // differ only in the order of their bytes.
        return ReadAllPackets(*Opened(BytesOfFile(Tone(codec + ".mka", "-c:a " + codec)), ProbeMkvParser))
            .Sound.at(3)
            .Data;
    };
    EXPECT_EQ(soundOf("pcm_s16be"), soundOf("pcm_s16le"));
}

// What stands between clusters also puts all later cues out of date.
TEST(MkvParser, GoesOnBehindWhatIsNoCluster)
{
    const QByteArray whole = BytesOfFile(Merged("clusters.mkv", "--cluster-length 500ms " + Plain()));
    // Each search starts one byte behind the last find, so the innermost finds the first cluster
    // and the outermost the third.
    const qsizetype third = whole.indexOf(clusterMark, whole.indexOf(clusterMark, whole.indexOf(clusterMark) + 1) + 1);
    // The zeros before the first set bit tell how many bytes the size takes: a byte of 0x01 has
    // seven, which makes eight.
    const int sizeLength = std::countl_zero(uint8_t(whole[third + 4])) + 1;
    // A size whose bits are all ones means that it is unknown. For eight bytes that is 0x01 and
    // seven times 0xFF. It keeps its length, so nothing behind it moves.
    const QByteArray unknownSize = char(0xFF >> (sizeLength - 1)) + QByteArray(sizeLength - 1, '\xFF');
    const QByteArray changed[] = {
        QByteArray(whole).insert(third, QByteArray::fromHex("EC8200001254C36780")), // void, tags
        QByteArray(whole).insert(third, QByteArray(70'000, 0)),
        QByteArray(whole).replace(third + 4, sizeLength, unknownSize),
    };
    for (const QByteArray& bytes : changed) {
        const auto file = Opened(bytes, ProbeMkvParser);
        EXPECT_EQ(ReadAllPackets(*file).Pictures.size(), 150u);
        // A failed seek would count as 0 and fail here. Dividing by a second accepts any time from
        // 4 s to just under 5 s.
        EXPECT_EQ(file->Seek(4500 * millisecond).value_or(0) / second, 4);
        // The 100 pictures of the first four seconds are left out, although the file had been read
        // to its end before the seek.
        EXPECT_EQ(ReadAllPackets(*file).Pictures.size(), 50u);
    }
}

QByteArray Element(const char* id, const QByteArray& value)
{
    // The first byte, 0x01, announces a size of eight bytes, itself included. Other lengths would
    // be shorter, but one form fits every value.
    return QByteArray::fromHex(id) + '\x01' + Big(uint64_t(value.size()), 7) + value;
}

// 300 kB that would take up a gigabyte.
TEST(MkvParser, UnpacksNoMoreThanFits)
{
    constexpr int frames = 256;
    // qCompress puts four bytes with the length before the zlib stream, which Matroska does not
    // have. Each frame unpacks to 4 MiB, and 256 of them to 1 GiB.
    const QByteArray packed = qCompress(QByteArray(4 << 20, 0)).mid(4);
    const QByteArray compression = Element("6D80", Element("6240", Element("5034", {}))); // zlib, of the frames
    const QByteArray track =
        Element("D7", "\x01") + Element("83", "\x02") + Element("86", "A_PCM/INT/LIT") + compression;
    // The bytes are track 1, time 0, the flag for laces of equal frames, and the number of frames
    // less one. That is 255 here, the most that a byte can say.
    const QByteArray lace = QByteArray::fromHex("8100000400").replace(4, 1, QByteArray(1, char(frames - 1)));
    const QByteArray bytes = Element("1A45DFA3", Element("4282", "matroska"))
        + Element("18538067",
            Element("1549A966", Element("4489", Big(std::bit_cast<uint32_t>(1000.f), 4)))
                + Element("1654AE6B", Element("AE", track))
                + Element("1F43B675", Element("E7", "\x01") + Element("A3", lace + packed.repeated(frames))));
    const auto file = Opened(bytes, ProbeMkvParser);
    int64_t unpacked = 0;
    while (const auto packet = file->NextPacket(file->AudioQueue))
        unpacked += packet->Data.size();
    // Between 25 and 75 of the 256 frames may come: enough to show that unpacking works, and far
    // from all of it.
    EXPECT_GT(unpacked, 100 << 20);
    EXPECT_LT(unpacked, 300 << 20);
}

TEST(MkvParser, SeeksForwardOverAHole)
{
    // Without sound, each second is one cluster.
    QByteArray bytes = BytesOfFile(Merged("hole.mkv", "--cluster-length 1000ms -A " + Plain()));
    // The last cluster begins at 5 s, the one before it at 4 s, and the next search finds the one
    // at 3 s. The names count seconds from zero.
    const qsizetype fourthSecond = bytes.lastIndexOf(clusterMark, bytes.lastIndexOf(clusterMark) - 1);
    const qsizetype thirdSecond = bytes.lastIndexOf(clusterMark, fourthSecond - 1);
    std::fill(bytes.begin() + thirdSecond, bytes.begin() + fourthSecond, '\0');
    // The key frame at 3 s would be the answer, but it lies in the zeros, so the seek has to go on
    // to the one at 4 s.
    EXPECT_EQ(Opened(bytes, ProbeMkvParser)->Seek(2500 * millisecond, true).value_or(0) / second, 4);
}

TEST(MkvParser, SeeksInAFileThatIsCutOff)
{
    const QByteArray whole = BytesOfFile(Plain());
    const auto file = Opened(whole.first(whole.size() * 6 / 10), ProbeMkvParser);
    // Six tenths of six seconds is about 3.6 s, so the last key frame left is the one at 3 s. A
    // target behind the end of the data must lead there and not fail.
    EXPECT_EQ(file->Seek(5500 * millisecond).value_or(0) / second, 3);
    EXPECT_TRUE(file->NextPacket(file->VideoQueue).value_or(TDemuxPacket()).IsKey);
}

} // namespace
