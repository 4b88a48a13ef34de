// What the parsers of Matroska, MP4 and AVI say of a codec must be enough for its decoder.
#include "demux/splitter/MultiSplitter.h"
#include "filterbase/BuiltInFilters.h"
#include "tests/demux/BoxedMedia.h"
#include "tests/filters/Tools.h"

namespace {

// Strings the bytes of all samples together, while Recorder goes on noting their times, so that
// two decodings can be compared as a whole.
class TKeeper : public Recorder {
public:
    using Recorder::Recorder;
    QByteArray Bytes;

private:
    Result Receive(SampleRef sample) override
    {
        // Must come before the call below, which gives the sample away.
        Bytes += QByteArrayView(sample->Data());
        return Recorder::Receive(std::move(sample));
    }
};

struct TDecoded {
    QByteArray Pictures, Sound;
    std::vector<Time> Times; // of the pictures, in ms
    QSize Aspect;
    // Empty if no sound arrived, or if its first sample has no time.
    std::optional<Time> SoundStart;
};

// The machine's splitter reads the file where no parser is named.
TDecoded Decoded(const QString& file, const Guid& parser = {}, Time from = 0)
{
    RegisterMachineFilters();
    const auto pictures = std::make_shared<TKeeper>(MEDIATYPE_Video),
               sound = std::make_shared<TKeeper>(MEDIATYPE_Audio);
    FilterGraph graph;
    (void)graph.Add(pictures, "Pictures");
    (void)graph.Add(sound, "Sound");
    if (parser == Guid {}) {
        EXPECT_EQ(RenderFile(graph, file), S_OK);
    } else {
        const auto splitter = std::make_shared<TMultiSplitter>(parser);
        (void)graph.Add(splitter, "Splitter");
        EXPECT_EQ(splitter->Load(file), S_OK) << splitter->HandedOver().toStdString();
        // A pin that can't be rendered is not reported here. Its track's bytes are then missing in
        // the comparison.
        for (Pin* pin : splitter->Pins()) {
            if (auto* output = dynamic_cast<OutputPin*>(pin))
                (void)graph.Render(*output);
        }
    }
    // With neither connected there is nothing to play. The empty result fails in
    // ExpectAsByTheMachine, which wants bytes.
    if (!pictures->Input().IsConnected() && !sound->Input().IsConnected())
        return {};
    // Before playing, so that what is kept comes from after the seek.
    if (from > 0)
        (void)graph.Seek(from);
    EXPECT_TRUE(PlayToEnd(graph));
    (void)graph.Stop();
    TDecoded decoded { pictures->Bytes, sound->Bytes, {}, AspectOf(pictures->Input().Type()), {} };
    if (sound->Count() > 0)
        decoded.SoundStart = sound->Notes().front().start;
    // A third of a millisecond is added before the rest is cut off: 39.9 becomes 40, and 40.5
    // stays 40. Times that differ by a small rounding thus come out alike. A picture without a
    // time shows as -999.
    for (const Recorder::Note& note : pictures->Notes())
        decoded.Times.push_back((note.start.value_or(-second) + millisecond / 3) / millisecond);
    return decoded;
}

// The player lets the last frame of an MP4 sound to its end. FFmpeg 9 ends it with the track.
qsizetype MostPadding(const Guid& parser)
{
    // 6144 bytes for one channel, which is what the tone in Film has. An AC-3 frame has 1536
    // samples, an AAC frame 1024.
    constexpr qsizetype longestFrame = 1536 * sizeof(float);
    return parser == CLSID_Mp4Parser ? longestFrame : 0;
}

void ExpectAsByTheMachine(const QString& file, const Guid& parser)
{
    SCOPED_TRACE(file.toStdString());
    const TDecoded ours = Decoded(file, parser), theirs = Decoded(file);
    // Two empty results would agree in all that follows.
    EXPECT_GT(theirs.Pictures.size() + theirs.Sound.size(), 0);
    EXPECT_EQ(ours.Times, theirs.Times);
    EXPECT_EQ(ours.Aspect, theirs.Aspect);
    EXPECT_TRUE(ours.Pictures == theirs.Pictures) << ours.Pictures.size() << " bytes, and " << theirs.Pictures.size();
    // Our sound may go on longer than the machine's, by MostPadding at the utmost, but it may not
    // be shorter or differ before that. Where MostPadding is 0, both must be the same.
    EXPECT_TRUE(ours.Sound.startsWith(theirs.Sound) && ours.Sound.size() - theirs.Sound.size() <= MostPadding(parser))
        << ours.Sound.size() << " bytes, and " << theirs.Sound.size();
}

// 0.6 s are 15 pictures. The folder keeps these films apart from longer ones of the same name,
// such as jpeg.avi.
QString Short(const QString& name, const QString& how) { return Film("decoded/" + name, "-t 0.6 " + how); }

TEST(BoxedDecoding, Matroska)
{
    const std::pair<QString, QString> cases[] = {
        { "wide.mkv", "-aspect 2 -ac 6" },
        { "mpeg1.mkv", "-c:v mpeg1video -c:a mp2" },
        { "mpeg2.mkv", "-c:v mpeg2video -bf 2 -c:a ac3" },
        { "mpeg4.mkv", "-c:v mpeg4 -bf 2 -c:a flac" },
        { "theora.mkv", "-c:v libtheora -c:a libvorbis" },
        { "block.mkv", "-c:v huffyuv -c:a wmav2" },
        { "tta.mkv", "-c:a tta" },
        { "wavpack.mkv", "-c:a wavpack -ac 6" },
    };
    for (const auto& [name, how] : cases)
        ExpectAsByTheMachine(Short(name, how), CLSID_MatroskaParser);
}

TEST(BoxedDecoding, Mp4)
{
    const std::pair<QString, QString> cases[] = {
        { "mpeg4.mp4", "-c:v mpeg4 -bf 2 -c:a libmp3lame" },
        { "mpeg2.mp4", "-c:v mpeg2video -aspect 2 -c:a libvorbis" },
        { "h263.3gp", "-c:v h263 -ar 8000" },
        { "palette.mov", "-c:v smc -c:a adpcm_ima_qt" },
        { "grey.mov", "-c:v qtrle -pix_fmt gray -c:a pcm_alaw" },
        { "png.mov", "-c:v png -c:a alac" },
        { "svq1.mov", "-c:v svq1 -c:a adpcm_ms" },
        { "rpza.mov", "-c:v rpza -c:a ac3" },
    };
    for (const auto& [name, how] : cases)
        ExpectAsByTheMachine(Short(name, how), CLSID_Mp4Parser);
}

TEST(BoxedDecoding, Avi)
{
    const std::pair<QString, QString> cases[] = {
        { "h264.avi", "-aspect 2 -c:a aac" },
        { "mpeg4.avi", "-c:v mpeg4 -bf 2 -c:a libmp3lame" },
        { "jpeg.avi", "-c:v mjpeg -c:a pcm_s24le" },
        { "ffv1.avi", "-c:v ffv1 -c:a ac3 -ac 6" },
        { "video1.avi", "-c:v msvideo1 -c:a wmav2 -ar 44100" },
        { "palette.avi", "-c:v zmbv -pix_fmt pal8 -c:a flac -ar 96000" },
    };
    for (const auto& [name, how] : cases)
        ExpectAsByTheMachine(Short(name, how), CLSID_AviParser);
    ExpectAsByTheMachine(Short("small.amv", "-c:v amv -c:a adpcm_ima_amv -ar 22050 -block_size 882"), CLSID_AmvParser);
}

// A bare stream that was put into a container has no times of showing.
TEST(BoxedDecoding, PicturesStampedInTheOrderOfDecoding)
{
    const QString mp4 = Media("bare.mp4", "-i " + Short("bare.h264", "") + " -c copy");
    const QString mkv = Media("bare.mkv", "-i " + mp4 + " -c copy");
    for (const auto& [file, parser] : { std::pair(mp4, CLSID_Mp4Parser), { mkv, CLSID_MatroskaParser } }) {
        const std::vector<Time> times = Decoded(file, parser).Times;
        // More than 12 are needed, so that leaving out four at the front and two at the back still
        // gives a range to look at. Of 15 pictures, 9 are checked.
        ASSERT_GT(times.size(), 12u);
        // The first four and the last two may be out of order; between them the times must not go
        // back, though the file's stamps follow the order of decoding.
        EXPECT_TRUE(std::is_sorted(times.begin() + 4, times.end() - 2)) << testing::PrintToString(times);
    }
}

TEST(BoxedDecoding, OddHeaders)
{
    QByteArray wide = BytesOfFile(Short("wide.mp4", "-vf setsar=2"));
    // Renamed to `free`, the box with the pixel shape is not found any more. What is left is a
    // width of 256 in the track's description beside 128 coded pixels, which again makes 2:1.
    wide = Patched(Patched(wide, "pasp", 0, "free"), "stsd", 44, QByteArray::fromHex("0100")); // the width as shown
    ExpectAsByTheMachine(FileOfBytes("shown.mp4", wide), CLSID_Mp4Parser);
    // The sound begins half a second before 0, in frames of 4608 samples, or 96 ms. Five of them
    // end at -20 ms, and the sixth runs from there to 76 ms, so 0 falls inside a frame.
    ExpectAsByTheMachine(
        Short("early.mkv", "-af asetpts=PTS-0.5/TB,asetnsamples=4608 -c:a flac -avoid_negative_ts disabled"),
        CLSID_MatroskaParser);
}

// Both come after two seconds. Encoders delay the click, each by a time of its own.
TEST(BoxedDecoding, AFlashAndAClickStayTogether)
{
    const std::pair<QString, Guid> cases[] = { { "aac.mkv", CLSID_MatroskaParser }, { "ac3.mkv", CLSID_MatroskaParser },
        { "libmp3lame.mkv", CLSID_MatroskaParser }, { "aac.mp4", CLSID_Mp4Parser } };
    for (const auto& [name, parser] : cases) {
        // The brightness jumps from 20 to 200 at picture 50, which is 2 s at 25 a second, and a
        // tone of about 1000 Hz begins at the same moment. The name up to its first dot is also
        // the sound encoder.
        const QString file = Media("click-" + name,
            "-f lavfi -i \"color=s=64x48:r=25:d=4,geq=lum=if(gte(N\\,50)\\,200\\,20):cb=128:cr=128\" "
            "-f lavfi -i \"aevalsrc=if(gte(t\\,2)\\,0.5*sin(6283*t)\\,0):s=48000:d=4\" -c:v libx264 -c:a "
                + name.section('.', 0, 0));
        for (const Time from : { Time(0), 1'230 * millisecond }) {
            const TDecoded decoded = Decoded(file, parser, from);
            // The pictures are of one size, so the total divided by their count is the distance
            // from one to the next.
            const qsizetype size = decoded.Pictures.size() / qsizetype(decoded.Times.size());
            size_t flash = 0;
            // The first byte of a picture is taken as its brightness, and 100 lies between the 20
            // before the flash and the 200 after it. Without a flash the loop stops at the last
            // picture.
            while (flash + 1 < decoded.Times.size() && uint8_t(decoded.Pictures[qsizetype(flash) * size]) < 100)
                flash++;
            const std::span samples(reinterpret_cast<const float*>(decoded.Sound.constData()),
                size_t(decoded.Sound.size()) / sizeof(float));
            // A tenth is far below the tone's 0.5, so the tone passes it within its first samples,
            // while faint noise from the encoder doesn't count.
            const auto click = std::ranges::find_if(samples, [](float sample) { return std::abs(sample) > 0.1; });
            // 48 samples of one channel are a millisecond. If nothing is loud enough, this gives
            // the end of the sound, which is too far from the flash to pass.
            const double heard = double(*decoded.SoundStart) / millisecond + double(click - samples.begin()) / 48;
            EXPECT_NEAR(heard, double(decoded.Times[flash]), 2) << name.toStdString() << " from " << from;
        }
    }
}

TEST(BoxedDecoding, AfterASeek)
{
    const std::pair<QString, Guid> cases[] = {
        { Film("plain.mkv"), CLSID_MatroskaParser },
        { Film("theora.mkv", "-c:v libtheora -c:a libvorbis"), CLSID_MatroskaParser },
        { Film("plain.mp4"), CLSID_Mp4Parser },
        { Film("palette.mov", "-c:v qtrle -pix_fmt gray -c:a libmp3lame"), CLSID_Mp4Parser },
        { Film("plain.avi", "-c:v mpeg4 -c:a libmp3lame"), CLSID_AviParser },
        { Film("reordered.avi", "-c:a ac3"), CLSID_AviParser },
    };
    for (const auto& [file, parser] : cases) {
        SCOPED_TRACE(file.toStdString());
        // Film puts a key frame at each second, so decoding has to begin at 5 s, and the pictures
        // before 5.31 s must be decoded but not shown.
        const Time from = 5'310 * millisecond; // behind the last key frame
        const TDecoded ours = Decoded(file, parser, from), theirs = Decoded(file, {}, from);
        EXPECT_EQ(ours.Times, theirs.Times);
        // After the seek, the pictures must be the same bytes as the end of a full decoding, which
        // they wouldn't be if decoding had begun between key frames. An empty array would pass
        // endsWith, so that is ruled out apart.
        EXPECT_TRUE(Decoded(file).Pictures.endsWith(ours.Pictures) && !ours.Pictures.isEmpty());
        // A missing start counts as a whole second and fails.
        EXPECT_LE(ours.SoundStart.value_or(second), millisecond);
        // 2 ms of sound are 384 bytes, allowed either way; an MP4 may have 6144 more at its end.
        // The type must be signed: sizeof is unsigned, and -leeway would otherwise be a huge
        // number.
        const qsizetype longer = ours.Sound.size() - theirs.Sound.size(), leeway = 2 * 48 * sizeof(float);
        EXPECT_TRUE(longer >= -leeway && longer <= leeway + MostPadding(parser)) << longer;
    }
}

} // namespace
