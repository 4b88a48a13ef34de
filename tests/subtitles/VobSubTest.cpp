#include "tests/subtitles/Document.h"

#include "platform/text/Files.h"

#include <QProcess>
#include <QTemporaryDir>

#include <algorithm>
#include <random>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace {

constexpr int firstX = 100, top = 400, width = 61, height = 90;

// A DVD's subtitles as FFmpeg writes them: red boxes with a hole, each 10 pixels further to the right. Every third
// one is dotted, which takes several packs.
class TMadeSubtitles {
public:
    TMadeSubtitles()
    {
        av_log_set_level(AV_LOG_FATAL); // it warns that nothing else fills the packs
        encoder = avcodec_alloc_context3(avcodec_find_encoder(AV_CODEC_ID_DVD_SUBTITLE));
        encoder->width = 720;
        encoder->height = 576;
        encoder->time_base = { 1, 1000 };
        EXPECT_EQ(avcodec_open2(encoder, nullptr, nullptr), 0);
        Header = QByteArray(reinterpret_cast<const char*>(encoder->extradata), encoder->extradata_size);
    }
    ~TMadeSubtitles() { avcodec_free_context(&encoder); }

    QByteArray Unit(int index, int durationMs)
    {
        std::vector<uint8_t> pixels(width * height, 1);
        for (int y = 0; y < height; y++) {
            for (int x = 0; x < width; x++) {
                if (IsHole(x, y))
                    pixels[size_t(y * width + x)] = 0;
                else if (index % 3 == 2 && (x + y) % 2)
                    pixels[size_t(y * width + x)] = 2;
            }
        }
        uint32_t palette[4] = { 0, 0xFFFF0000, 0xFF000000, 0 };
        AVSubtitleRect rect {};
        rect.x = firstX + index * 10;
        rect.y = top;
        rect.w = width;
        rect.h = height;
        rect.nb_colors = 4;
        rect.type = SUBTITLE_BITMAP;
        rect.data[0] = pixels.data();
        rect.data[1] = reinterpret_cast<uint8_t*>(palette);
        rect.linesize[0] = width;
        AVSubtitleRect* rects[] = { &rect };
        AVSubtitle subtitle {};
        subtitle.num_rects = 1;
        subtitle.rects = rects;
        subtitle.end_display_time = uint32_t(durationMs);
        QByteArray unit(10'000, 0);
        unit.resize(
            avcodec_encode_subtitle(encoder, reinterpret_cast<uint8_t*>(unit.data()), int(unit.size()), &subtitle));
        return unit;
    }

    // The file, and where the units begin in it.
    QList<qsizetype> WriteSub(const QString& file, const QList<int>& startsMs)
    {
        AVFormatContext* muxer = nullptr;
        avformat_alloc_output_context2(&muxer, nullptr, "vob", file.toUtf8());
        avcodec_parameters_from_context(avformat_new_stream(muxer, nullptr)->codecpar, encoder);
        avio_open(&muxer->pb, file.toUtf8(), AVIO_FLAG_WRITE);
        EXPECT_GE(avformat_write_header(muxer, nullptr), 0);
        AVPacket* packet = av_packet_alloc();
        for (int i = 0; i < startsMs.size(); i++) {
            const QByteArray unit = Unit(i, 1500);
            av_new_packet(packet, int(unit.size()));
            std::ranges::copy(unit, packet->data);
            packet->pts = packet->dts = startsMs[i] * 90;
            EXPECT_EQ(av_write_frame(muxer, packet), 0);
            av_packet_unref(packet);
        }
        av_packet_free(&packet);
        av_write_trailer(muxer);
        avio_closep(&muxer->pb);
        avformat_free_context(muxer);

        QList<qsizetype> places;
        const QByteArray data = *ReadFile(file);
        for (qsizetype place = 0; place < data.size(); place += 2048) {
            const qsizetype packetStart = data.indexOf(QByteArray("\0\0\x01\xBD", 4), place);
            if (data[packetStart + 7] & 0x80) // a time: a unit begins
                places << place;
        }
        return places;
    }

    static bool IsHole(int x, int y) { return x > 20 && x < 30 && y > 10 && y < 20; }

    QByteArray Header; // "size:" and "palette:", as in an IDX file

private:
    AVCodecContext* encoder;
};

void ExpectBox(const TVobSubImage& image, int index)
{
    ASSERT_EQ(image.Bounds, QRect(firstX + index * 10 - 1, top - 1, width + 2, height + 2));
    ASSERT_EQ(image.Picture.Width(), width + 2);
    for (int y = 0; y < height; y++) {
        for (int x = 0; x < width; x++) {
            const uint32_t pixel = image.Picture.GetPixel(x + 1, y + 1);
            if (TMadeSubtitles::IsHole(x, y))
                ASSERT_EQ(pixel >> 24, 0u) << x << ", " << y;
            else if (index % 3 == 2 && (x + y) % 2)
                ASSERT_EQ(pixel, 0xFF000000) << x << ", " << y;
            else
                ASSERT_EQ(pixel, 0xFFFF0000) << x << ", " << y;
        }
    }
    EXPECT_EQ(image.Picture.GetPixel(0, 0), 0u);
    EXPECT_NEAR(image.DisplayTime, 1500, 12); // units count in steps of 11 ms
}

} // namespace

TEST(VobSub, ShowsThePicturesOfAFile)
{
    QTemporaryDir folder;
    TMadeSubtitles made;
    const QList<int> starts { 1000, 3000, 9000, 12'000 };
    const auto places = made.WriteSub(folder.filePath("a.sub"), starts);
    ASSERT_EQ(places.size(), starts.size());

    // Between the packs of one language lie those of others.
    QByteArray data = *ReadFile(folder.filePath("a.sub"));
    ASSERT_GT(places[3] - places[2], 2048);
    QByteArray foreign = data.sliced(places[2] + 2048, 2048);
    foreign[foreign.indexOf(QByteArray("\0\0\x01\xBD", 4)) + 9 + foreign[22]] = 0x21;
    data.insert(places[2] + 2048, foreign);
    ASSERT_TRUE(WriteFile(folder.filePath("a.sub"), data));

    QByteArray idx = "# VobSub index file, v7\n" + made.Header + "langidx: 0\n\nid: en, index: 0\n";
    for (int i = 0; i < 3; i++)
        idx += QString::asprintf("delay: %s00:00:02:000\ntimestamp: 00:00:%02d:000, filepos: %09llx\n", i ? "" : "-",
            starts[i] / 1000 + (i ? 2 - 2 * i : 2), places[i])
                   .toUtf8();
    idx += "id: ko, index: 1\n";
    ASSERT_TRUE(WriteFile(folder.filePath("A.idx"), idx));

    TDocument document;
    document.Track.SetClassFilter("EN");
    ASSERT_TRUE(document.Track.LoadSubtitle(folder.filePath("a.sub")));
    EXPECT_EQ(document.Names(), " EN1(ENGLISH)  KO2(KOREAN)");
    EXPECT_EQ(document.Track.CurrentClass(), 0);
    EXPECT_EQ(document.Track.VobSub.FrameSize, QSize(720, 576));

    for (int i = 0; i < 3; i++) {
        SCOPED_TRACE(i);
        const auto shown = document.Track.GetCaptionsAt((starts[i] + 500) * int64_t(10'000));
        EXPECT_EQ(shown.Owner, &document.Track);
        ASSERT_TRUE(document.Track.DecodeVobSubLine(shown.Text)) << shown.Text.toStdString();
        ExpectBox(document.Track.VobSub.Image, i);
    }
    EXPECT_EQ(document.Track.GetCaptionsAt(2'600 * int64_t(10'000)).Text, ""); // its picture has told its end

    // A second part, 10 minutes later.
    ASSERT_TRUE(document.Track.LoadSubtitle(folder.filePath("a.sub"), { .Clear = false, .Offset = 600'000 }));
    const auto shown = document.Track.GetCaptionsAt(603'500 * int64_t(10'000));
    ASSERT_TRUE(document.Track.DecodeVobSubLine(shown.Text));
    ExpectBox(document.Track.VobSub.Image, 1);

    // The pictures may lie in an archive.
    QProcess zip;
    zip.setWorkingDirectory(folder.path());
    zip.start("zip", { "-qm", "a.zip", "a.sub" });
    ASSERT_TRUE(zip.waitForFinished() && zip.exitCode() == 0);
    EXPECT_TRUE(document.Track.LoadSubtitle(folder.filePath("A.idx")));
    EXPECT_EQ(document.Track.VobSub.Data, data);
}

TEST(VobSub, BeginsWithALanguageThatHasPictures)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(WriteFile(folder.filePath("a.sub"), QByteArray(2048, 0)));
    ASSERT_TRUE(WriteFile(folder.filePath("a.idx"),
        "langidx: 0\nid: ko, index: 0\n\nid: en, index: 1\ntimestamp: 00:00:01:000, filepos: 000000000\n"));
    TDocument document;
    document.Track.SetClassFilter("KO");
    ASSERT_TRUE(document.Track.LoadSubtitle(folder.filePath("a.idx")));
    EXPECT_EQ(document.Track.CurrentClass(), 1);
}

TEST(VobSub, ShowsThePicturesOfAStream)
{
    TMadeSubtitles made;
    TDocument document;
    document.Track.InitEmbeddedBitmapTrack("eng", made.Header);
    document.Track.AddEmbeddedSample(made.Unit(0, 1500), 1000, 1000);
    document.Track.AddEmbeddedSample(made.Unit(1, 1500), 5000, 9000);
    document.Track.AddEmbeddedSample({}, 9000, 0);
    EXPECT_EQ(document.Track.Classes[0].Lines[2].Text, "$ffffffff");
    EXPECT_FALSE(document.Track.DecodeVobSubLine("$ffffffff"));
    ASSERT_TRUE(document.Track.DecodeVobSubLine(document.Track.GetCaptionsAt(60'000'000).Text));
    ExpectBox(document.Track.VobSub.Image, 1);
    EXPECT_EQ(document.Track.Classes[0].Lines[1].Duration, 4000);

    TPixels frame(200, 100);
    std::fill_n(frame.Bits(), 200 * 100, 0xFF000000); // nothing drawn
    document.Track.VobSub.Image.Draw(frame, QRect(100, 50, (width + 2) * 2, (height + 2) * 2));
    EXPECT_EQ(frame.GetPixel(99, 99), 0xFF000000);
    EXPECT_EQ(frame.GetPixel(120, 60), 0x00FF0000u);                  // opaque
    EXPECT_EQ(frame.GetPixel(100 + 2 * 26, 50 + 2 * 16), 0xFF000000); // the hole
}

TEST(VobSub, PicturesWithoutATrueEndDontPileUp)
{
    TMadeSubtitles made;
    TDocument document;
    TSubtitleTrack& track = document.Track;
    track.InitEmbeddedBitmapTrack("eng", made.Header);
    track.AddEmbeddedSample(made.Unit(0, -1), 1000, 1000); // its unit says the longest time
    track.AddEmbeddedSample(made.Unit(1, 1500), 5000, INT32_MAX);
    track.AddEmbeddedSample(made.Unit(2, 1500), 9000, INT32_MAX);
    for (const int index : { 0, 1, 2 }) {
        ASSERT_TRUE(track.DecodeVobSubLine(track.Classes[0].Lines[size_t(index)].Text));
        EXPECT_EQ(track.GetCaptionsAt((2000 + index * 4000) * int64_t(10'000)).Text,
            track.Classes[0].Lines[size_t(index)].Text);
    }
}

TEST(VobSub, ReadsColors)
{
    TVobSubTrack track;
    track.ReadHeaderLine("custom colors: ON, tridx: 1000, colors: 000000, 00ff00, ff0000, 0000ff");
    EXPECT_TRUE(track.Colors.UseCustom);
    EXPECT_EQ(track.Colors.Custom, (std::array<uint32_t, 4> { 0, 0xFF00FF00, 0xFFFF0000, 0xFF0000FF }));

    QByteArray ifo(3 * 2048, 0);
    ifo[207] = 1;        // the chains are in sector 1,
    ifo[2048 + 15] = 16; // and the first one begins 16 bytes later
    ifo.replace(2048 + 16 + 164, 8, QByteArray("\0\xEB\x80\x80\0\x51\xF0\x5A", 8)); // white, red
    track.ReadIfoPalette(ifo);
    EXPECT_EQ(track.Colors.Palette[0], 0xFFFFFFu);
    EXPECT_GT(track.Colors.Palette[1], 0xE00000u);
    track.ReadIfoPalette(ifo.first(2300)); // cut short
    EXPECT_EQ(track.Colors.Palette[0], 0xFFFFFFu);
}

TEST(VobSub, LettersKeepAnOutlineWithoutAPalette)
{
    const QByteArray unit = TMadeSubtitles().Unit(2, 1500);
    TVobSubColors colors = TVobSubTrack::DefaultColors();
    colors.Palette.fill(colors.Palette[0]); // as where both colours have an even number
    TVobSubImage image;
    ASSERT_TRUE(image.Decode({ reinterpret_cast<const uint8_t*>(unit.data()), size_t(unit.size()) }, colors));
    EXPECT_NE(image.Picture.GetPixel(1, 1), image.Picture.GetPixel(2, 1));
}

TEST(VobSub, SurvivesDamage)
{
    TMadeSubtitles made;
    const QByteArray unit = made.Unit(2, 1500);
    std::mt19937 random(5);
    for (int round = 0; round < 300; round++) {
        QByteArray damaged = unit;
        for (int flips = 0; flips < 10; flips++) // most of them where the sizes stand
            damaged[flips % 2 ? qsizetype(random() % size_t(unit.size())) : unit.size() - 1 - random() % 40] ^=
                char(1 << random() % 8);
        TVobSubImage image;
        image.Decode(
            std::span(reinterpret_cast<const uint8_t*>(damaged.data()), size_t(random() % size_t(unit.size() + 1))),
            {});
        image.Decode(std::span(reinterpret_cast<const uint8_t*>(damaged.data()), size_t(unit.size())), {});
    }
}
