#include "platform/filters/Container.h"

#include "platform/filters/FileReader.h"
#include "platform/filters/SplitterEvents.h"
#include "tests/Media.h"
#include "tests/demux/WrittenBytes.h"
#include "tests/filters/CountingReader.h"

#include <QtEndian>

// The last time of a recording says little about its length when it was joined, or advertisements were cut out.
TEST(Container, KnowsTheLengthAndThePlacesOfAJoinedRecording)
{
    const auto part = [](int from) {
        QFile file(Media(QString("from%1.ts").arg(from),
            QString("-f lavfi -i color=s=64x48:r=25:d=40 -g 25 -c:v mpeg2video -output_ts_offset %1").arg(from)));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    };
    for (const int from : { 600, 0 }) {
        SCOPED_TRACE(from);
        const QByteArray first = part(0);
        Result result = S_OK;
        const auto container =
            Container::Open(std::make_shared<CountingReader>(first + part(from)), "joined.ts", result);
        ASSERT_TRUE(container);
        EXPECT_NEAR(double(container->Duration()) / second, 80, 0.5);
        container->Select({ 0 });
        for (const int place : { 70, 30, 50 }) {
            EXPECT_NEAR(double(container->Seek(place * second).value_or(0)) / second, place, 16);
            EXPECT_EQ(container->Read()->pos > first.size(), place > 40) << place;
        }
    }
}

// In seconds, of parts that begin at these times.
static double LengthOfJoined(const char* type, const QString& how, std::initializer_list<int> starts)
{
    QByteArray parts;
    for (const int start : starts) {
        QFile file(
            Media(QString("part%1.%2").arg(start).arg(type), how + " -output_ts_offset " + QString::number(start)));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        parts += file.readAll();
    }
    Result result = S_OK;
    const auto container = Container::Open(std::make_shared<CountingReader>(parts), QString("joined.") + type, result);
    return container ? double(container->Duration()) / second : 0;
}

// Parts that were cut out of a Matroska film have no decoding time at their start. libavformat counts it on from the
// part before.
TEST(Container, KnowsTheLengthOfJoinedPartsThatBeginWithoutADecodingTime)
{
    const QString film = Media("uncut.mkv", "-f lavfi -i testsrc2=s=160x120:r=25:d=60 -g 12 -bf 2 -c:v mpeg2video");
    EXPECT_NEAR(LengthOfJoined("vob", "-ss 10 -i \"" + film + "\" -t 40 -c copy", { 600, 0, 3000 }), 120, 3);
}

// Behind the first slide of a part, the next one is far away.
TEST(Container, KnowsTheLengthOfJoinedSlides)
{
    const QString slides = "-f lavfi -i testsrc2=s=160x120:r=25:d=85 -f lavfi -i sine=d=85 -c:v mpeg2video"
                           " -vf \"select='not(mod(n,425))'\" -fps_mode vfr";
    EXPECT_NEAR(LengthOfJoined("ts", slides, { 0, 600 }), 170, 1);
}

// The disk kept the recording badly.
TEST(Container, PlaysWhatLiesBehindAHole)
{
    QFile file(Media("hole.ts", "-f lavfi -i testsrc=s=320x240:r=25:d=8 -g 25 -c:v mpeg2video -qscale 2"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    QByteArray film = file.readAll();
    film.insert(film.size() / 2, QByteArray(300'000, 0));
    Result result = S_OK;
    const auto container = Container::Open(std::make_shared<CountingReader>(film), "hole.ts", result);
    ASSERT_TRUE(container);
    container->Select({ 0 });
    int pictures = 0;
    while (container->Read())
        pictures++;
    EXPECT_NEAR(pictures, 200, 2);
}

// Its index lists what hasn't come yet.
TEST(Container, ASeekBeyondAHalfCopiedFilmLeadsNearTheLastPicturesThere)
{
    QFile file(Media(
        "half-copied.mp4", "-f lavfi -i testsrc=s=160x120:r=5:d=180 -g 25 -c:v mpeg4 -qscale 5 -movflags faststart"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    Result result = S_OK;
    const auto container =
        Container::Open(std::make_shared<CountingReader>(file.read(file.size() / 2)), "half-copied.mp4", result);
    ASSERT_TRUE(container);
    container->Select({ 0 });
    for (const int place : { 100, 130, 170 }) {
        const auto reached = container->Seek(place * second, Container::KeyFrame::Before);
        EXPECT_NEAR(double(reached.value_or(0)) / second, 85, 10) << place;
    }
}

static std::unique_ptr<Container> OpenOnDisk(const QString& name)
{
    const auto reader = std::make_shared<FileReader>();
    Result result = reader->Load(name);
    return Container::Open(Query<IAsyncReader>(&reader->Output()), name, result);
}

// The sound goes on meanwhile.
TEST(Container, CountsAPictureThatStandsForLong)
{
    for (const char* name : { "standing.ts", "standing.vob" }) {
        SCOPED_TRACE(name);
        const auto container = OpenOnDisk(Media(name,
            "-f lavfi -i testsrc2=s=160x120:r=25:d=100 -f lavfi -i sine=d=100 -vf \"select='lt(t,30)+gt(t,70)'\" "
            "-fps_mode vfr -c:v mpeg2video -q:v 2 -c:a mp2 -b:a 32k"));
        ASSERT_TRUE(container);
        EXPECT_NEAR(double(container->Duration()) / second, 100, 0.5);
    }
}

// On a server that gives any part of it.
TEST(Container, KnowsTheLengthOfADistantRecordingThatStatesNone)
{
    struct DistantFile : FileReader, IAMOpenProgress {
        double QueryProgress() const override { return 0; }
    };
    const QString name = Media("distant.webm", "-f lavfi -i color=s=64x48:r=25:d=30 -c:v libvpx -live 1");
    const auto reader = std::make_shared<DistantFile>();
    Result result = reader->Load(name);
    const auto container = Container::Open(Query<IAsyncReader>(&reader->Output()), name, result);
    ASSERT_TRUE(container);
    EXPECT_NEAR(double(container->Duration()) / second, 30, 0.1);
}

// A program that writes into a pipe can't come back to state it.
TEST(Container, GuessesTheLengthOfASongFromAPipe)
{
    constexpr int samplesAt = 22; // how many there are, but for the highest bits
    QFile file(Media("piped.flac", "-f lavfi -i sine=r=48000:d=60"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    Result result = S_OK;
    const auto container = Container::Open(
        std::make_shared<CountingReader>(file.readAll().replace(samplesAt, 4, QByteArray(4, 0))), "piped.flac", result);
    ASSERT_TRUE(container);
    container->Select({ 0 });
    for (PacketPtr packet = container->Read(); packet && container->TimeOf(*packet) < 4 * second;)
        packet = container->Read();
    EXPECT_NEAR(double(container->Duration()) / second, 60, 10);
}

// Nothing but the first bytes is on the disk.
TEST(Container, PlaysAllOfAWavFileWhoseLengthDoesNotFitItsHeader)
{
    const QString name = Media("past4gb.wav", "-f lavfi -i sine=r=48000:d=1 -ac 2");
    constexpr int bytesPerSecond = 192000, seconds = 23400;
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const qint64 place = file.peek(200).indexOf("data") + 4;
    const qint64 length = qint64(bytesPerSecond) * seconds;
    ASSERT_TRUE(file.resize(place + 4 + length) && file.seek(place));
    const quint32 stated = qToLittleEndian(quint32(length));
    file.write(reinterpret_cast<const char*>(&stated), sizeof stated);
    file.close();
    const auto container = OpenOnDisk(name);
    ASSERT_TRUE(container);
    EXPECT_EQ(container->Duration() / second, seconds);
    container->Select({ 0 });
    EXPECT_EQ(container->Seek(13632 * second).value_or(0) / second, 13632);
    EXPECT_TRUE(container->Read());
}

// Some programs state the rate of plain sound there.
TEST(Container, FindsItsPlaceInAWavFileOfPackedSoundWithAWrongRate)
{
    for (const char* codec : { "adpcm_ima_wav", "adpcm_ms" }) {
        const QString name = Media(QString(codec) + ".wav", QString("-f lavfi -i sine=r=8000:d=80 -c:a ") + codec);
        const auto container = OpenOnDisk(name);
        ASSERT_TRUE(container) << codec;
        container->Select({ 0 });
        EXPECT_EQ(container->Seek(60 * second).value_or(0) / second, 59) << codec;
        const PacketPtr packet = container->Read();
        ASSERT_TRUE(packet) << codec;
        EXPECT_NEAR(double(packet->pos) / double(QFileInfo(name).size()), 0.75, 0.01) << codec;
    }
}

TEST(Container, WaitsForTheRestOfAPictureThatIsBeingWritten)
{
    const auto sizes = [](Container& film) {
        film.Select({ 0 });
        std::vector<int> all;
        while (const PacketPtr packet = film.Read())
            all.push_back(packet->size);
        return all;
    };
    for (const char* name : { "written.ts", "written.avi", "written.mkv", "written.flv" }) {
        const QString whole = Media(name, "-f lavfi -i testsrc=s=320x240:r=25:d=20 -qscale 2");
        QFile from(whole), to(Folder() + "/still-" + name);
        ASSERT_TRUE(from.open(QFile::ReadOnly) && to.open(QFile::WriteOnly | QFile::Unbuffered));
        to.write(from.read(from.size() / 3));
        const auto film = OpenOnDisk(to.fileName());
        ASSERT_TRUE(film);
        std::thread writer([&] {
            while (!from.atEnd()) {
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
                to.write(from.read(60'013));
            }
            to.close();
        });
        const auto read = sizes(*film);
        writer.join();
        EXPECT_EQ(read, sizes(*OpenOnDisk(whole))) << name;
    }
}

// Also where the sound has a list of its own, and begins later than the decoding of the pictures.
TEST(Container, GoesBackToTheFirstPictureOfAListOnTheDisk)
{
    const QString film = "-f lavfi -i testsrc=s=64x48:r=25:d=6 -f lavfi -i sine=d=6 -map 0 -map 1 -g 25 -c:v libx264 "
                         "-c:a aac -f hls -hls_time 2 -hls_playlist_type vod ";
    const QString together = Media("list.m3u8", film);
    const QString apart =
        Media("apart%v.m3u8", film + "-var_stream_map v:0,agroup:s\\ a:0,agroup:s -master_pl_name apart.m3u8");
    for (const QString& list : { together, QString(apart).remove("%v") }) {
        SCOPED_TRACE(list.toStdString());
        const auto container = OpenOnDisk(list);
        ASSERT_TRUE(container);
        container->Select({ 0, 1 });
        for (const int place : { 3, 0 })
            ASSERT_TRUE(container->Seek(place * second));
        PacketPtr picture = container->Read();
        while (
            picture && container->Streams()[size_t(picture->stream_index)]->codecpar->codec_type != AVMEDIA_TYPE_VIDEO)
            picture = container->Read();
        ASSERT_TRUE(picture);
        EXPECT_TRUE(picture->flags & AV_PKT_FLAG_KEY);
        EXPECT_NEAR(double(container->TimeOf(*picture)) / second, 0, 0.1);
    }
}

// Where a server broke off, the whole packet comes when the piece is asked for again.
TEST(Container, LeavesOutThePacketInWhichAPieceOfAFilmBreaksOff)
{
    const QString list =
        Media("cut/film.mpd", "-f lavfi -i testsrc=s=64x48:r=25:d=4 -g 25 -c:v libx264 -f dash -seg_duration 2");
    QFile piece(QFileInfo(list).path() + "/chunk-stream0-00001.m4s");
    ASSERT_TRUE(piece.resize(piece.size() * 2 / 3));
    const auto container = OpenOnDisk(list);
    ASSERT_TRUE(container);
    container->Select({ 0 });
    int packets = 0;
    for (; const PacketPtr packet = container->Read(); packets++)
        EXPECT_FALSE(packet->flags & AV_PKT_FLAG_CORRUPT);
    EXPECT_GT(packets, 50);
}

TEST(Container, LeavesOutNoSoundBetweenThePiecesOfAFilm)
{
    const auto container = OpenOnDisk(Media("heard/film.mpd", "-f lavfi -i sine=d=4 -c:a aac -f dash -seg_duration 2"));
    ASSERT_TRUE(container);
    container->Select({ 0 });
    int packets = 0;
    for (; const PacketPtr packet = container->Read(); packets++) {
        const uint8_t* const cut = av_packet_get_side_data(packet.get(), AV_PKT_DATA_SKIP_SAMPLES, nullptr);
        EXPECT_TRUE(packet->pts <= 0 || !cut || qFromLittleEndian<uint32_t>(cut) == 0) << packet->pts;
    }
    EXPECT_GT(packets, 150);
}

// Such a file has no times. Which picture it is shows by its size.
TEST(Container, FindsEachPlaceAmongRawPictures)
{
    const auto film = OpenOnDisk(Media("raw.h264", "-f lavfi -i testsrc=s=160x120:r=25:d=20 -g 25 -c:v libx264"));
    ASSERT_TRUE(film);
    film->Select({ 0 });
    for (int i = 0; i < 100; i++)
        film->Read();
    EXPECT_NEAR(double(film->Duration()) / second, 20, 4);
    std::vector<std::pair<int, int>> found;
    for (const int place : { 12, 2, 17 }) {
        const Time reached = film->Seek(place * second, Container::KeyFrame::Before).value_or(0);
        EXPECT_NEAR(double(reached) / second, place - 0.5, 0.5);
        const PacketPtr packet = film->Read();
        ASSERT_TRUE(packet);
        EXPECT_EQ(film->TimeOf(*packet), reached);
        found.emplace_back(int(reached * 25 / second), packet->size);
    }
    film->Seek(0, Container::KeyFrame::Before);
    std::vector<int> sizes;
    while (const PacketPtr packet = film->Read())
        sizes.push_back(packet->size);
    ASSERT_EQ(sizes.size(), 500u);
    for (const auto& [picture, size] : found)
        EXPECT_EQ(sizes[size_t(picture)], size);
}

TEST(Container, TellsHowLongBareMpegIs)
{
    const QString pictures = "-f lavfi -i testsrc=s=160x120:r=25:d=20 ";
    const auto constant =
        OpenOnDisk(Media("constant.m1v", pictures + "-b:v 800k -minrate 800k -maxrate 800k -bufsize 400k"));
    const auto varying = OpenOnDisk(Media("varying.m1v", pictures));
    ASSERT_TRUE(constant && varying);
    EXPECT_NEAR(double(constant->Duration()) / second, 20, 1) << "at once";
    varying->Select({ 0 });
    for (int i = 0; i < 100; i++)
        varying->Read();
    EXPECT_NEAR(double(varying->Duration()) / second, 20, 6);
}

TEST(Container, LeadsToEachPlaceOfAnFlvRecordingThatBrokeOff)
{
    QFile file(Media("killed.flv",
        "-f lavfi -i testsrc2=s=640x360:r=25:d=50 -f lavfi -i sine=d=50 -g 50 -c:v libx264 -preset ultrafast -c:a aac "
        "-flvflags no_duration_filesize"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const auto reader = std::make_shared<CountingReader>(file.read(file.size() * 4 / 5));
    Result result = S_OK;
    const auto film = Container::Open(reader, "killed.flv", result);
    ASSERT_TRUE(film);
    EXPECT_NEAR(double(film->Duration()) / second, 40, 2);
    film->Select({ 0, 1 });
    for (const int place : { 37, 5, 21 }) {
        reader->Count = 0;
        const Time reached = film->Seek(place * second + second / 2).value_or(0);
        EXPECT_NEAR(double(reached) / second, place - 1, 0.1); // there is one every two seconds
        EXPECT_LT(reader->Count, reader->Bytes.size() / 4);
        const PacketPtr packet = film->Read();
        ASSERT_TRUE(packet);
        EXPECT_NEAR(double(film->TimeOf(*packet)) / second, place - 1, 0.2);
    }
}

// To know them all, its start is read twice. That of a cut film has no key frame.
TEST(Container, KnowsEachSubtitleFileOfAnAviFilm)
{
    const auto chunk = [](const char* name, const QByteArray& data) { return name + Little(data.size(), 4) + data; };
    const auto track = [&](const char* kind, int rate, const QByteArray& format) {
        const QByteArray header = kind + Zeros(16) + Little(1, 4) + Little(rate, 4) + Zeros(28);
        return chunk("LIST", "strl" + chunk("strh", header) + chunk("strf", format));
    };
    const QByteArray plainPictures =
        Little(40, 4) + Little(4, 4) + Little(1, 4) + Little(1, 2) + Little(24, 2) + Zeros(24);
    const QByteArray header = "hdrl" + chunk("avih", Zeros(24) + Little(3, 4) + Zeros(28))
        + track("vids", 25, plainPictures) + track("txts", 1000, {}) + track("txts", 1000, {});
    const QByteArray text = "1\n00:00:00,000 --> 00:00:01,000\none\n\n2\n00:00:01,000 --> 00:00:02,000\ntwo\n\n";
    const QByteArray file = "GAB2" + Zeros(1) + Little(2, 2) + Little(2, 4) + Zeros(2) + Little(4, 2)
        + Little(text.size(), 4) + text + '\n';
    QByteArray content = "movi", index;
    const auto add = [&](const char* name, int isKey, const QByteArray& data) {
        index += name + Little(isKey << 4, 4) + Little(content.size(), 4) + Little(data.size(), 4);
        content += chunk(name, data);
    };
    add("01tx", true, file);
    add("02tx", true, file);
    add("00db", false, Zeros(12));
    add("00db", true, Zeros(12));
    const QByteArray film = "AVI " + chunk("LIST", header) + chunk("LIST", content) + chunk("idx1", index);
    Result result = S_OK;
    const auto container = Container::Open(std::make_shared<CountingReader>(chunk("RIFF", film)), "two.avi", result);
    ASSERT_TRUE(container);
    ASSERT_EQ(container->Streams().size(), 3u);
    for (const AVStream* stream : container->Streams().subspan(1))
        EXPECT_EQ(stream->codecpar->codec_id, AV_CODEC_ID_SUBRIP);
    container->Select({ 0 });
    const PacketPtr first = container->Read();
    ASSERT_TRUE(first);
    EXPECT_EQ(container->TimeOf(*first), 0);
}

TEST(Container, MeasuresAnFlvFromWhereItTunedInToABroadcast)
{
    QFile file(Media("tuned in.flv",
        "-f lavfi -i testsrc2=s=160x120:r=25:d=6 -c:v libx264 -preset ultrafast -output_ts_offset 3600 "
        "-flvflags no_duration_filesize"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    Result result = S_OK;
    const auto film = Container::Open(std::make_shared<CountingReader>(file.readAll()), "tuned in.flv", result);
    ASSERT_TRUE(film);
    EXPECT_NEAR(double(film->Duration()) / second, 6, 0.1);
}

// At some of them, libavformat's search finds nothing.
TEST(Container, LeadsToEachPlaceWithoutAnIndex)
{
    const QString films[] = { Media("sound.rm", "-f lavfi -i sine=d=24 -c:a ac3"),
        Media("pictures.mjpeg", "-f lavfi -i testsrc=s=64x48:d=24 -c:v mjpeg") };
    for (const QString& name : films) {
        SCOPED_TRACE(name.toStdString());
        const auto film = OpenOnDisk(name);
        ASSERT_TRUE(film);
        film->Select({ 0 });
        for (int place = 1; place < 23; place++) {
            const auto reached = film->Seek(place * second);
            ASSERT_TRUE(reached) << place;
            EXPECT_LE(*reached, place * second);
            EXPECT_TRUE(film->Read());
        }
    }
}

// A minute is the longest leap of times that doesn't pass for a jump.
TEST(Container, LeadsToEachPlaceOfALaterSong)
{
    QByteArray songs;
    for (const char* rate : { "8000", "44100" }) {
        QFile song(
            Media(QString("song-%1.ogg").arg(rate), QString("-f lavfi -i sine=d=70:r=%1 -c:a libvorbis").arg(rate)));
        ASSERT_TRUE(song.open(QIODevice::ReadOnly));
        songs += song.readAll();
    }
    Result result = S_OK;
    const auto file = Container::Open(std::make_shared<CountingReader>(songs), "songs.ogg", result);
    ASSERT_TRUE(file);
    file->Select({ 0 });
    const auto readTo = [&](double place) {
        double time = 0;
        for (PacketPtr packet; time < place && (packet = file->Read());)
            time = double(file->TimeOf(*packet)) / second;
        return time;
    };
    EXPECT_NEAR(readTo(80), 80, 0.1);
    EXPECT_NEAR(double(file->Duration()) / second, 140, 0.1);
    EXPECT_TRUE(file->Seek(100 * second));
    EXPECT_NEAR(readTo(1000), 140, 0.1);
}

// Its clock had been running when the recording began.
TEST(Container, GoesOnBehindTheSongThatAStationWasIn)
{
    for (const char* codec : { "libopus", "flac" }) {
        SCOPED_TRACE(codec);
        QByteArray songs;
        for (const int clock : { 20, 0 }) {
            QFile song(Media(QString("at%1.%2.ogg").arg(clock).arg(codec),
                QString("-f lavfi -i sine=d=4 -c:a %1 -output_ts_offset %2").arg(codec).arg(clock)));
            ASSERT_TRUE(song.open(QIODevice::ReadOnly));
            songs += song.readAll();
        }
        Result result = S_OK;
        const auto file = Container::Open(std::make_shared<CountingReader>(songs), "station.ogg", result);
        ASSERT_TRUE(file);
        EXPECT_NEAR(double(file->Duration()) / second, 8, 0.1);
        file->Select({ 0 });
        for (const double from : { 0., 2.5 }) {
            EXPECT_NEAR(double(file->Seek(Time(from * second)).value_or(-second)) / second, from, 1.1);
            Time last = Time(from * second), longestStep = 0;
            while (const PacketPtr packet = file->Read())
                longestStep = std::max(longestStep, file->TimeOf(*packet) - std::exchange(last, file->TimeOf(*packet)));
            EXPECT_LT(longestStep, second / 5);
            EXPECT_NEAR(double(last) / second, 8, 0.2);
        }
    }
}

// A damaged page states any time.
TEST(Container, JumpsWithinAnOggSongWhoseFirstPageIsDamaged)
{
    QByteArray songs;
    for (const char* name : { "damaged.ogg", "whole.ogg" }) {
        QFile song(Media(name, "-f lavfi -i sine=d=4 -c:a flac"));
        ASSERT_TRUE(song.open(QIODevice::ReadOnly));
        songs += song.readAll();
    }
    const qsizetype tags = songs.indexOf("OggS", 4), sound = songs.indexOf("OggS", tags + 4);
    qToLittleEndian<int64_t>(int64_t(1) << 40, songs.data() + sound + 6);
    Result result = S_OK;
    const auto file = Container::Open(std::make_shared<CountingReader>(songs), "songs.ogg", result);
    ASSERT_TRUE(file);
    file->Select({ 0 });
    EXPECT_NEAR(double(file->Seek(3 * second).value_or(0)) / second, 3, 1.1);
}
