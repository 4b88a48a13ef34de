// Whoever decodes a stream, it looks and sounds as ffmpeg decodes it.
#include "engine/builder/OwnFilters.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/PictureDecoder.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/filters/SoundDecoder.h"
#include "tests/builder/Tools.h"

#include <cmath>

namespace {

// ---- what the decoders give -----------------------------------------------------------------------

// Takes pictures in whatever layout they come.
class Watcher : public RendererFilter {
public:
    QByteArray Bytes; // of all pictures
    std::vector<Time> Starts;
    AVPixelFormat Pixels = AV_PIX_FMT_NONE;
    QSize Size;

protected:
    // Every layout that has a name is welcome, so the decoder isn't made to convert and its own
    // choice can be examined.
    bool AcceptsInput(const MediaType& type) const override
    {
        return type.major == MEDIATYPE_Video && PixelsOf(type) != AV_PIX_FMT_NONE;
    }
    Result Receive(SampleRef sample) override
    {
        const Frame frame = FrameOf(sample);
        Pixels = frame.format;
        Size = frame.size;
        // A picture without a time counts as -1. After one that has a time, this breaks the rising
        // order that is checked at the end.
        Starts.push_back(sample->start.value_or(-1));
        // An alignment of 1 means rows without padding, as ffmpeg writes raw video. A picture of
        // 176 x 144 in yuv420p takes 38,016 bytes.
        const int length = av_image_get_buffer_size(Pixels, Size.width(), Size.height(), 1);
        const auto before = Bytes.size();
        // The array may move when it grows, so the address to copy to is taken only after this.
        Bytes.resize(before + length);
        av_image_copy_to_buffer(reinterpret_cast<uint8_t*>(Bytes.data() + before), length, frame.plane, frame.pitch,
            Pixels, Size.width(), Size.height(), 1);
        SetReady();
        return S_OK;
    }
};

// Measured over all samples of a channel.
struct Loudness {
    int Channels = 0;
    int64_t Frames = 0;
    std::vector<double> Squares;

    // Adds the squares of interleaved samples to the sums so far. Each call has to begin with the
    // first channel and bring whole frames, or the remainder would credit samples to the wrong
    // channel. The number of channels must not be 0.
    void Add(int channels, std::span<const float> samples)
    {
        Channels = channels;
        Squares.resize(size_t(channels));
        for (size_t i = 0; i < samples.size(); i++)
            Squares[i % Squares.size()] += double(samples[i]) * samples[i];
        Frames += int64_t(samples.size()) / channels;
    }
    double Decibels(int channel) const
    {
        // The mean square in decibels: a sine of 0.05 has a mean square of 0.00125, about -29. The
        // small addend keeps silence at -90 instead of minus infinity, and the 1 avoids dividing
        // by no frames.
        return 10 * std::log10(Squares[size_t(channel)] / double(std::max<int64_t>(Frames, 1)) + 1e-9);
    }
};

class Listener : public RendererFilter {
public:
    Loudness Heard;
    int Rate = 0;
    int Bits = 0;

protected:
    bool AcceptsInput(const MediaType& type) const override
    {
        const auto* wave = type.As<WaveFormat>();
        return type.major == MEDIATYPE_Audio && wave && wave->wBitsPerSample >= 8
            && (WaveTagOf(type) == WAVE_FORMAT_PCM || WaveTagOf(type) == WAVE_FORMAT_IEEE_FLOAT);
    }
    // Brings samples of every accepted width to floats of the same scale, so that one measure of
    // loudness serves them all.
    Result Receive(SampleRef sample) override
    {
        const auto& wave = *sample->type->As<WaveFormat>();
        const auto bytes = sample->Data();
        const bool isFloat = WaveTagOf(*sample->type) == WAVE_FORMAT_IEEE_FLOAT;
        const size_t width = wave.wBitsPerSample / 8;
        std::vector<float> samples(bytes.size() / width);
        for (size_t i = 0; i < samples.size(); i++) {
            int32_t number = 0; // at the upper end
            // The bytes go to the upper end of the number, which on a little-endian machine is its
            // last bytes, so each width fills the same range: 0x4000 in 16 bits becomes
            // 0x40000000, which is 0.5. The width can't be more than 4.
            std::memcpy(reinterpret_cast<char*>(&number) + 4 - width, bytes.data() + i * width, width);
            // Samples of 8 bits have no sign and rest at 128. Flipping the top bit moves that to
            // 0, and 192 becomes 0.5.
            if (width == 1)
                number ^= INT32_MIN;
            // A float fills all four bytes, so its bits are taken as they are.
            samples[i] = isFloat ? std::bit_cast<float>(number) : float(number / 2147483648.0);
        }
        Heard.Add(wave.nChannels, samples);
        Rate = int(wave.nSamplesPerSec);
        Bits = wave.wBitsPerSample;
        SetReady();
        return S_OK;
    }
};

// ---- the table ------------------------------------------------------------------------------------

enum class Decoder { None, Machine, Own, OwnSplitter };
using enum Decoder;

struct Case {
    const char* file;
    Decoder pictures, sound; // who takes them; the machine's take what nobody else has
    QString codecs;
};

void PrintTo(const Case& one, std::ostream* to) { *to << one.file; }

// One second, 25 pictures. A layout named later among a codec's options takes the place of this
// one.
const QString picture = "-f lavfi -i testsrc=s=176x144:r=25:d=1,format=yuv420p ";
const QString x264 = "-c:v libx264 -preset superfast -pix_fmt ";

// Each channel as loud as its number says, so that none can take another's place.
QString Sound(int channels, int rate)
{
    // Amplitudes rise by 0.05 for each channel. Even the closest two, 0.35 and 0.4, are more than
    // 1 dB apart, while the comparison allows 0.2, so swapped channels show.
    QStringList tones;
    // The fourth channel of 5.1 and 7.1 is the one for low frequencies, where a tone of 400 Hz
    // might not survive the encoder; 60 Hz does.
    for (int i = 0; i < channels; i++)
        tones += QString("%1*sin(2*PI*%2*t)").arg(0.05 * (i + 1)).arg(i == 3 ? 60 : 400);
    // Any other number of channels is called 7.1, so only 1, 2, 6 and 8 can be asked for.
    const QString layout = channels == 1 ? "mono" : channels == 2 ? "stereo" : channels == 6 ? "5.1" : "7.1";
    return QString("-f lavfi -i \"aevalsrc=%1:c=%2:s=%3:d=1\" ").arg(tones.join('|'), layout).arg(rate);
}
// These have to stand before the table, which is filled from them when the program starts, in the
// order of the file.
const QString stereo = Sound(2, 44100), surround = Sound(6, 48000), voice = Sound(1, 8000);

// clang-format off
const Case cases[] = {
    // the picture's codecs, with the sound that usually goes with them
    { "mpeg4.mp4",     Own,     Own,     picture + stereo + "-c:v mpeg4 -bf 2 -c:a aac" },
    { "xvid.avi",      Own,     Own,     picture + stereo + "-c:v mpeg4 -tag:v XVID -c:a libmp3lame" },
    { "divx3.avi",     Own,     Own,     picture + stereo + "-c:v msmpeg4 -tag:v DIV3 -c:a libmp3lame" },
    { "ms2.avi",       Own,     Own,     picture + stereo + "-c:v msmpeg4v2 -c:a adpcm_ms" },
    { "wmv7.wmv",      Own,     Own,     picture + stereo + "-c:v wmv1 -c:a wmav1" },
    { "wmv8.wmv",      Own,     Own,     picture + stereo + "-c:v wmv2 -c:a wmav2" },
    { "mpeg1.mpg",     Own,     Own,     picture + stereo + "-c:v mpeg1video -q:v 2 -c:a mp2" },
    { "mpeg2.vob",     Own,     Own,     picture + surround + "-c:v mpeg2video -bf 2 -q:v 2 -c:a ac3 -b:a 448k" },
    { "mpeg2.ts",      Own,     Own,     picture + stereo + "-c:v mpeg2video -bf 2 -q:v 2 -c:a mp2" },
    { "mjpeg.avi",     Own,     Own,     picture + stereo + "-c:v mjpeg -pix_fmt yuvj420p -c:a adpcm_ima_wav" },
    { "mjpeg.mov",     Own,     Own,     picture + stereo + "-c:v mjpeg -pix_fmt yuvj422p -c:a adpcm_ima_qt" },
    { "mjpeg.mp4",     Own,     None,    picture + "-c:v mjpeg -pix_fmt yuvj420p" },
    { "lossless.avi",  Own,     None,    picture + "-c:v ljpeg -tag:v LJPG -pix_fmt yuvj420p" },
    { "camera.avi",    Own,     None,    picture + "-c:v dvvideo -s 720x576 -pix_fmt yuv420p" },
    { "huffyuv.avi",   Own,     None,    picture + "-c:v huffyuv -pix_fmt yuv422p" },
    { "asus1.avi",     Own,     None,    picture + "-c:v asv1" },
    { "asus2.avi",     Own,     None,    picture + "-c:v asv2" },
    { "sorenson.mov",  Own,     Own,     picture + stereo + "-c:v svq1 -c:a pcm_mulaw" },
    { "h263.3gp",      Own,     Own,     picture + stereo + "-c:v h263 -c:a aac" },
    { "video1.avi",    Own,     None,    picture + "-c:v msvideo1" },
    { "cinepak.avi",   Own,     None,    picture + "-c:v cinepak" },
    { "real1.rm",      Own,     None,    picture + "-c:v rv10" },
    { "real2.rm",      Own,     Own,     picture + stereo + "-c:v rv20 -c:a ac3" },
    { "ffv1.mkv",      Own,     Own,     picture + stereo + "-c:v ffv1 -c:a flac -sample_fmt s16" },
    { "flash.flv",     Own,     Own,     picture + stereo + "-c:v flv -c:a libmp3lame" },
    { "theora.ogv",    Own,     Own,     picture + stereo + "-c:v libtheora -q:v 10 -c:a libvorbis" },
    { "h264.mkv",      Own,     Own,     picture + stereo + x264 + "yuv420p -c:a aac" },
    { "h264.ts",       Own,     Own,     picture + stereo + x264 + "yuv420p -c:a aac" },
    { "h264.avi",      Own,     Own,     picture + stereo + x264 + "yuv420p -bf 0 -c:a libmp3lame" },
    { "deep.mp4",      Own,     None,    picture + x264 + "yuv420p10le" },
    { "all.mkv",       Own,     None,    picture + x264 + "yuv444p" },
    { "full.mp4",      Own,     None,    picture + x264 + "yuvj420p" },
    { "snow.avi",      Own,     None,    picture + "-c:v snow -strict -2" },
    { "zlib.avi",      Own,     None,    picture + "-c:v zlib" },
    { "capture.avi",   Own,     None,    picture + "-c:v zmbv" },
    { "png.avi",       Own,     None,    picture + "-c:v png" },
    { "road.mov",      Own,     None,    picture + "-c:v rpza" },
    { "graphics.mov",  Own,     None,    picture + "-c:v smc" },
    { "runs.mov",      Own,     None,    picture + "-c:v qtrle" },
    { "player.amv",    Own,     Own,     picture + stereo + "-c:v amv -s 160x128 -ar 22050 -ac 1 -block_size 882" },
    { "h265.mkv",      Machine, Machine, picture + stereo + "-c:v libx265 -preset ultrafast -x265-params log-level=error -c:a libopus" },
    { "vp9.webm",      Machine, Machine, picture + stereo + "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -c:a libopus" },

    // the sound's
    { "mp3.mp3",       None,    Own,     stereo + "-c:a libmp3lame" },
    { "wide.ac3",      None,    Own,     surround + "-c:a ac3 -b:a 448k" },
    { "wide.dts",      None,    Own,     surround + "-c:a dca -strict -2" },
    { "wide.m4a",      None,    Own,     surround + "-c:a aac -b:a 384k" },
    { "wide.ogg",      None,    Own,     surround + "-c:a libvorbis" },
    { "vorbis.mkv",    None,    Own,     surround + "-c:a libvorbis" },
    { "wide.flac",     None,    Own,     surround + "-c:a flac -sample_fmt s16" },
    { "true.mka",      None,    Own,     stereo + "-c:a tta -sample_fmt s16" },
    { "packed.mka",    None,    Own,     stereo + "-c:a wavpack -sample_fmt s16p" },
    { "apple.m4a",     None,    Own,     stereo + "-c:a alac -sample_fmt s16p" },
    { "law.wav",       None,    Own,     stereo + "-c:a pcm_mulaw" },
    { "law.mov",       None,    Own,     stereo + "-c:a pcm_alaw" },
    { "swf.flv",       None,    Own,     stereo + "-c:a adpcm_swf" },
    { "voice.flv",     None,    Own,     voice + "-c:a nellymoser" },
    { "voice.rm",      None,    Own,     voice + "-c:a real_144" },
    { "disc.vob",      None,    OwnSplitter, surround + "-ac 2 -c:a pcm_dvd" },
    { "phone.wav",     None,    Own,     voice + "-c:a g726" },
    { "more.ts",       None,    Machine, surround + "-c:a eac3 -b:a 448k" },
    { "eight.m4a",     None,    Machine, Sound(8, 48000) + "-c:a aac -b:a 512k" },
    { "deep.flac",     None,    Machine, stereo + "-c:a flac -sample_fmt s32" },
};
// clang-format on

// All that can be decoded is switched on, and sound stays as it was decoded.
std::map<QString, int> Settings()
{
    std::map<QString, int> settings { { "sAVISplitter", 3 }, { "sAVISplitterFix", 3 }, { "ExtMP3Splitter", 1 },
        { "AudioStreamSelector", 4 }, { "sCodecWVC1", 1 } };
    for (const QString source : { "FLAC", "OGG", "ALAC", "DTSAC3" }) // they decode by themselves, or wrap the sound
        settings["Use" + source + "Source"] = 0;
    for (const QString codec : { "WMV1", "WMV2", "WMV3", "Cyuv", "ASV1", "ASV2", "Indeo3", "CINEPAK", "RV20", "FFV1",
             "VP5", "VP6", "VP6F", "VCR1", "MSRLE", "MPEG1", "MPEG2", "OLDWMA", "WMA789", "A52", "DTS", "TTA" })
        settings["Codec" + codec] = 1;
    // Loudness is compared channel by channel to 0.2 dB, so neither the channels nor the gain may
    // be altered on the way.
    for (const QString family : { "AC3", "DTS", "MPEG" }) {
        settings["Codec" + family + "OutMode"] = 0;
        settings["Codec" + family + "AutoGainCtl"] = 0;
    }
    return settings;
}

// The flag tells whether the player's own splitter may open the file, so each row of the table is
// run both ways.
class Decoding : public testing::TestWithParam<std::tuple<bool, Case>> { };

// Goes from the renderer's input to the output connected to it and gives the class of the filter
// there. An input that was left alone gives an empty Guid, which is just what None expects.
Guid ClassAbove(RendererFilter& renderer)
{
    const OutputPin* above = renderer.Input().Peer();
    return above ? above->filter.ClassId() : Guid();
}

// Finds out by making one and letting it go at once. Where this fails, the machine's decoder is
// expected instead.
bool IsRegistered(const Guid& decoder, Choices& choices)
{
    return CreateBuiltInFilter({ .ClassId = decoder, .Context = { &choices.registry } }) != nullptr;
}

// In decibels of the largest value.
double Likeness(AVPixelFormat pixels, const QByteArray& seen, const QByteArray& expected)
{
    // The ratio of the largest value to the mean error, over all planes together. Both arrays have
    // to be of the same size, since the length of the first governs the reading of both.
    const int bits = av_pix_fmt_desc_get(pixels)->comp[0].depth;
    double squares = 0;
    // The argument only names the type to read: depths above 8 bits are kept in two bytes each, so
    // half as many values are counted.
    const auto add = [&]<class Value>(Value) {
        const auto count = seen.size() / qsizetype(sizeof(Value));
        for (qsizetype i = 0; i < count; i++) {
            const double apart = double(reinterpret_cast<const Value*>(seen.data())[i])
                - double(reinterpret_cast<const Value*>(expected.data())[i]);
            squares += apart * apart;
        }
        return double(count);
    };
    const double count = bits > 8 ? add(uint16_t()) : add(uint8_t());
    // For 10 bits this is 1023. The values don't fill the 16 bits they are stored in.
    const double largest = bits > 8 ? double((1 << bits) - 1) : 255;
    // Equal pictures have no error to divide by, and 200 stands for a perfect match.
    return squares > 0 ? 10 * std::log10(largest * largest * count / squares) : 200;
}

void ExpectPicturesOf(const QString& file, const Watcher& seen)
{
    // Only the first line and its first field are used, since ffprobe may list a stream a second
    // time under its programme.
    const QByteArray native =
        Shell("ffprobe -v error -select_streams v -show_entries stream=pix_fmt -of csv=p=0 '" + file + "'")
            .trimmed()
            .split('\n')[0]
            .split(',')[0];
    const AVPixelFormat kept = av_get_pix_fmt(native.constData());
    const QByteArray given = av_get_pix_fmt_name(seen.Pixels);
    const auto depth = [](AVPixelFormat pixels) { return av_pix_fmt_desc_get(pixels)->comp[0].depth; };
    // The decoder may choose another layout but must not lose depth: pictures of 10 bits may not
    // arrive with 8.
    EXPECT_GE(depth(seen.Pixels), depth(kept)) << native.data() << " became " << given.data();
    // The range of the older full-range names is stated elsewhere.
    const QByteArray layout = QByteArray(native).replace("yuvj", "yuv") == given ? native : given;
    // With passthrough no picture is repeated or dropped to keep a steady rate, so the two sizes
    // also compare the number of pictures.
    const QByteArray expected = Shell(
        "ffmpeg -v error -i '" + file + "' -map 0:v:0 -fps_mode passthrough -f rawvideo -pix_fmt " + layout + " -");
    // Has to hold before the values are compared, because that reads as many bytes from one array
    // as from the other.
    ASSERT_EQ(seen.Bytes.size(), expected.size()) << given.data() << ' ' << seen.Starts.size() << " pictures of "
                                                  << seen.Size.width() << " x " << seen.Size.height();
    // At 40 dB the typical error is a hundredth of the largest value, about 2.5 of 255, which
    // leaves room for decoders that round differently.
    EXPECT_GT(Likeness(seen.Pixels, seen.Bytes, expected), 40) << given.data();
    EXPECT_TRUE(std::ranges::is_sorted(seen.Starts));
}

void ExpectSoundOf(const QString& file, const Listener& heard)
{
    // The fields come as format, rate, channels and bits, and are used by their place below. The
    // last may be missing, so three are enough.
    const auto about = Shell("ffprobe -v error -select_streams a -of csv=p=0 -show_entries"
                             " stream=sample_fmt,sample_rate,channels,bits_per_raw_sample '"
        + file + "'")
                           .trimmed()
                           .split('\n')[0]
                           .split(',');
    ASSERT_GE(about.size(), 3);
    const QByteArray raw = Shell("ffmpeg -v error -i '" + file + "' -map 0:a:0 -f f32le -c:a pcm_f32le -");
    Loudness expected;
    expected.Add(about[2].toInt(), { reinterpret_cast<const float*>(raw.data()), size_t(raw.size()) / 4 });
    ASSERT_EQ(heard.Rate, about[1].toInt());
    // A stream that states 24 bits must not arrive with 16. Where no number is stated it reads as
    // 0, and any depth will do.
    EXPECT_GE(heard.Bits, about.value(3).toInt());
    ASSERT_EQ(heard.Heard.Channels, expected.Channels);
    // Decoders may differ by a frame at either end, so the lengths need not be equal: at 44100
    // this allows 2205 samples a channel.
    constexpr double frame = 0.05; // of the longest
    EXPECT_NEAR(double(heard.Heard.Frames) / heard.Rate, double(expected.Frames) / heard.Rate, frame);
    // Loudness is compared rather than single samples, so a small delay does no harm, while a
    // missing, swapped or mixed channel does.
    for (int i = 0; i < expected.Channels; i++)
        EXPECT_NEAR(heard.Heard.Decibels(i), expected.Decibels(i), 0.2) << "channel " << i;
}

} // namespace

TEST_P(Decoding, LooksAndSoundsAsItShould)
{
    const auto& [isOwnSplitter, one] = GetParam();
    const QString file = Media(QString("decoders/") + one.file, one.codecs);
    Choices choices(Settings());
    // Has to come before the graph is built, as it decides who opens the file.
    if (!isOwnSplitter)
        LeaveFilesToTheMachine();
    FilterGraph graph;
    // Both are in the graph before it is built, so that the streams end in them. If the file lacks
    // a stream, its renderer stays unconnected.
    const auto seen = std::make_shared<Watcher>();
    const auto heard = std::make_shared<Listener>();
    (void)graph.Add(seen, "Pictures");
    (void)graph.Add(heard, "Sound");
    ASSERT_EQ(BuildGraph(graph, { file }, { &choices.registry }).Outcome, S_OK);

    // True only if the player's own splitter opens the file, and then the splitter itself, not a
    // decoder, has to be next to the renderer.
    const bool isUnpacked = isOwnSplitter && one.sound == OwnSplitter; // a disc's samples
    const auto expectTaker = [&choices = choices](
                                 RendererFilter& renderer, Decoder who, const Guid& machines, const Guid& own) {
        // No stream gives an empty Guid. Otherwise the player's own decoder is expected if the
        // table doesn't name the machine and that decoder can be made; in all other cases it is
        // the machine's.
        const Guid expected = who == None ? Guid() : who != Machine && IsRegistered(own, choices) ? own : machines;
        EXPECT_EQ(GuidText(ClassAbove(renderer)).toStdString(), GuidText(expected).toStdString());
    };
    expectTaker(*seen, one.pictures, CLSID_MachinePictureDecoder, CLSID_FFVideoCodec);
    if (isUnpacked)
        EXPECT_EQ(GuidText(ClassAbove(*heard)).toStdString(), GuidText(CLSID_ProgramStreamParser).toStdString());
    else
        expectTaker(*heard, one.sound, CLSID_MachineSoundDecoder, CLSID_FFAudioCodec);

    // The graph is stopped before the results are read, and a file that doesn't reach its end
    // isn't compared at all.
    ASSERT_TRUE(PlayToEnd(graph));
    (void)graph.Stop();
    if (one.pictures != None)
        ExpectPicturesOf(file, *seen);
    if (one.sound != None)
        ExpectSoundOf(file, *heard);
}

INSTANTIATE_TEST_SUITE_P(
    All, Decoding, testing::Combine(testing::Bool(), testing::ValuesIn(cases)), [](const auto& info) {
        // The names of tests can't contain dots, so mpeg4.mp4 becomes mpeg4_mp4_own and
        // mpeg4_mp4_machine. The names of the files have to differ, or two tests would share one.
        return QString(std::get<1>(info.param).file).replace('.', '_').toStdString()
            + (std::get<0>(info.param) ? "_own" : "_machine");
    });
