// What leaves the decoder filter, against ffmpeg's own decoding of the same file.
#include "codecs/filters/FFAudioCodec2.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/FileReader.h"
#include "platform/filters/MachineFilters.h"
#include "platform/filters/Splitter.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "tests/Media.h"

#include <cmath>

namespace {

using TFamily = TAudioFamilyOptions;

// Notes what it hears: samples as floats, bursts as they are.
class TEar : public RendererFilter {
public:
    bool TakesBursts = true;
    std::atomic<int> Channels = 0;
    std::atomic<size_t> Heard = 0; // samples of all channels, and bytes of bursts
    std::vector<float> Samples;
    QByteArray Bursts;
    std::optional<Time> Start;

protected:
    bool AcceptsInput(const MediaType& type) const override
    {
        return SoundFormatOf(type) || (TakesBursts && WaveTagOf(type) == 0x92);
    }
    Result Receive(SampleRef sample) override
    {
        if (!Start)
            Start = sample->start;
        if (const auto format = SoundFormatOf(*sample->type)) {
            TSoundBlock block(*format, sample->Data());
            block.ConvertTo(br32BitFloat);
            const auto floats = block.Samples<float>();
            Samples.insert(Samples.end(), floats.begin(), floats.end());
            Channels = format->Channels;
        } else {
            Bursts.append(reinterpret_cast<const char*>(sample->Data().data()), qsizetype(sample->Length()));
            Channels = 0;
        }
        Heard = Samples.size() + size_t(Bursts.size());
        SetReady();
        return S_OK;
    }
};

// A file, the machine's splitter, the decoder and an ear.
struct TPlayed {
    explicit TPlayed(const QString& file, const std::map<QString, int>& choices = {}, bool takesBursts = true)
        : settings(folder.path() + "/settings.ini")
    {
        std::map<QString, int> all { { "CodecMPEGOutMode", 0 }, { "CodecAC3OutMode", 0 }, { "CodecDTSOutMode", 0 },
            { "AudioOutputBits", TAudioCodecOptions::Float32 } };
        for (const auto& [name, value] : choices)
            all[name] = value;
        for (const auto& [name, value] : all)
            settings.OpenArea().WriteInteger(name, value);
        ear->TakesBursts = takesBursts;
        decoder = std::make_shared<TFFAudioCodec>(TBuiltInRequest { CLSID_FFAudioCodec, { &settings }, true });
        for (const std::shared_ptr<Filter>& filter :
            { std::static_pointer_cast<Filter>(reader), std::static_pointer_cast<Filter>(splitter),
                std::static_pointer_cast<Filter>(decoder), std::static_pointer_cast<Filter>(ear) })
            (void)graph.Add(filter, "Filter");
        EXPECT_EQ(reader->Load(file), S_OK);
        EXPECT_EQ(graph.ConnectDirect(reader->Output(), splitter->Input()), S_OK);
        for (OutputPin* output : OutputsOf(*splitter)) {
            if (output->Types().front().major == MEDIATYPE_Audio)
                Connected = graph.ConnectDirect(*output, decoder->Input());
        }
        if (Succeeded(Connected)) {
            EXPECT_EQ(graph.ConnectDirect(decoder->Output(), ear->Input()), S_OK);
        }
    }
    ~TPlayed() { (void)graph.Stop(); }

    TEar& ToEnd()
    {
        (void)graph.Run();
        bool hasEnded = false;
        for (int i = 0; i < 10000 && !hasEnded; i++) {
            while (const auto event = graph.NextEvent())
                hasEnded |= event->code == EC_COMPLETE;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_TRUE(hasEnded);
        (void)graph.Stop();
        return *ear;
    }

    QTemporaryDir folder;
    TTntRegistry settings;
    std::shared_ptr<FileReader> reader = std::make_shared<FileReader>();
    std::shared_ptr<Splitter> splitter = std::make_shared<Splitter>();
    std::shared_ptr<TFFAudioCodec> decoder;
    std::shared_ptr<TEar> ear = std::make_shared<TEar>();
    Result Connected = E_FAIL;
    FilterGraph graph;
};

std::vector<float> DecodedByFfmpeg(const QString& input)
{
    const QByteArray raw = Shell("ffmpeg -v error " + input + " -map 0:a:0 -f f32le -c:a pcm_f32le -");
    std::vector<float> samples(size_t(raw.size()) / sizeof(float));
    std::memcpy(samples.data(), raw.data(), samples.size() * sizeof(float));
    return samples;
}

// In decibels: how far what differs lies below the sound. Another start, loudness or order of channels spoils it.
double Likeness(std::span<const float> heard, std::span<const float> expected)
{
    double sound = 1e-12, apart = 1e-12;
    for (size_t i = 0; i < std::min(heard.size(), expected.size()); i++) {
        sound += double(expected[i]) * expected[i];
        apart += std::pow(double(heard[i]) - double(expected[i]), 2);
    }
    return 10 * std::log10(sound / apart);
}

// Each channel has a tone of its own.
QString Tones(int channels, int rate, const char* seconds = "1.5")
{
    QStringList tones;
    for (int channel = 0; channel < channels; channel++)
        tones += QString("0.1*sin(%1*2*PI*t)").arg(channel == 3 ? 60 : 350 + 170 * channel);
    const char* layout = channels == 1 ? "mono" : channels == 2 ? "stereo" : channels == 6 ? "5.1" : "7.1";
    return QString("-f lavfi -i \"aevalsrc='%1':c=%2:s=%3:d=%4\" ").arg(tones.join('|'), layout).arg(rate).arg(seconds);
}

} // namespace

TEST(AudioCodec, SoundsAsFfmpegDecodesIt)
{
    const struct {
        const char* Name;
        int Channels;
        const char* How;
        double Least = 40;
        int FramesApart = 1100; // some libraries know less of where the sound ends
    } cases[] = {
        { "gapless.mp3", 2, "-c:a libmp3lame", 40, 0 },
        { "stereo.m4a", 2, "-c:a aac" },
        { "whole.flac", 2, "-c:a flac -sample_fmt s16", 100, 0 },
        { "whole.m4a", 2, "-c:a alac -sample_fmt s16p", 100, 0 },
        { "old.wav", 2, "-c:a adpcm_ima_wav", 90, 0 },
        { "wide.ac3", 6, "-c:a ac3 -b:a 448k" },
        { "wide.dts", 6, "-c:a dca -strict -2" },
        { "wide.m4a", 6, "-c:a aac -b:a 384k" },
        { "wide.ogg", 6, "-c:a libvorbis" },
    };
    const std::map<QString, int> byLibavcodec { { "CodecMPG3MAD", 0 }, { "CodecAACReal", 1 }, { "CodecA52DLL", 0 },
        { "CodecDTSDLL", 0 }, { "CodecOggLibavcodec", 0 } };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.Name);
        const QString file = Media(one.Name, Tones(one.Channels, 48000) + one.How);
        const auto expected = DecodedByFfmpeg("-i '" + file + "'");
        for (const auto& choices : { std::map<QString, int>(), byLibavcodec }) {
            TPlayed played(file, choices);
            const TEar& ear = played.ToEnd();
            EXPECT_EQ(ear.Channels, one.Channels);
            EXPECT_NEAR(double(ear.Samples.size()), double(expected.size()), one.FramesApart * one.Channels);
            EXPECT_GT(Likeness(ear.Samples, expected), one.Least) << played.decoder->GetDecoderText().toStdString();
            EXPECT_LT(ear.Start.value_or(second), millisecond);
        }
    }
}

TEST(AudioCodec, RefusesWhatTheMachineDecodesBetter)
{
    for (const auto& [name, how] : {
             std::pair("eight.m4a", Tones(8, 48000) + "-c:a aac -b:a 512k"),
             std::pair("deep.flac", Tones(2, 48000) + "-c:a flac -sample_fmt s32"),
             std::pair("deep.m4a", Tones(2, 48000) + "-c:a alac -sample_fmt s32p"),
             std::pair("deep.wv", Tones(2, 48000) + "-c:a wavpack -sample_fmt s32p"),
             std::pair("later.opus", Tones(2, 48000) + "-c:a libopus"),
             std::pair("later.eac3", Tones(6, 48000) + "-c:a eac3"),
         }) {
        EXPECT_EQ(TPlayed(Media(name, how)).Connected, VFW_E_NO_ACCEPTABLE_TYPES) << name;
    }
}

TEST(AudioCodec, NothingOldIsHeardAfterASeek)
{
    for (const char* name : { "rising.mp3", "rising.m4a", "rising.ac3" }) {
        const QString file = Media(name, "-f lavfi -i \"aevalsrc='0.2*sin(2*PI*(200+150*t)*t)':c=mono:s=48000:d=6\"");
        TPlayed played(file);
        (void)played.graph.Pause();
        (void)played.graph.Seek(3 * second);
        played.ear->Samples.clear();
        (void)played.graph.Seek(2 * second);
        while (played.ear->Samples.empty())
            std::this_thread::yield();
        const auto expected = DecodedByFfmpeg("-i '" + file + "'");
        ASSERT_GT(expected.size(), 3u * 48000);
        const auto& heard = played.ToEnd().Samples;
        // An MP3 leans on frames before the place, so its first ones are never quite right.
        EXPECT_GT(Likeness(std::span(heard).first(40000), std::span(expected).subspan(2 * 48000)), 5) << name;
    }
}

TEST(AudioCodec, AReceiverGetsTheFramesByteForByte)
{
    for (const auto& [name, how, format] : {
             std::tuple("48.ac3", Tones(6, 48000) + "-c:a ac3 -b:a 448k", "ac3"),
             std::tuple("44.ac3", Tones(2, 44100) + "-c:a ac3 -b:a 192k", "ac3"),
             std::tuple("48.dts", Tones(6, 48000) + "-c:a dca -strict -2 -b:a 1411k", "dts"),
         }) {
        const QString file = Media(name, how);
        TPlayed played(
            file, { { "CodecAC3OutMode", TFamily::PassThrough }, { "CodecDTSOutMode", TFamily::PassThrough } });
        const TEar& ear = played.ToEnd();
        EXPECT_TRUE(ear.Samples.empty());
        const QByteArray back = Shell(QString("ffmpeg -v error -f spdif -i - -c copy -f %1 -").arg(format), ear.Bursts);
        EXPECT_EQ(back, Shell("cat '" + file + "'")) << name << ' ' << back.size();
    }
}

TEST(AudioCodec, ADeviceWithoutBurstsGetsSamples)
{
    const QString file = Media("48.ac3", Tones(6, 48000) + "-c:a ac3 -b:a 448k");
    TPlayed played(file, { { "CodecAC3OutMode", TFamily::PassThrough } }, false);
    const TEar& ear = played.ToEnd();
    EXPECT_TRUE(ear.Bursts.isEmpty());
    EXPECT_GT(Likeness(ear.Samples, DecodedByFfmpeg("-i '" + file + "'")), 40);
}

TEST(AudioCodec, EncodedAnewEachToneKeepsItsSpeaker)
{
    const QString file = Media("wide.ogg", Tones(6, 48000) + "-c:a libvorbis");
    TPlayed played(file, { { "AudioOutputMode", TAudioCodecOptions::Ac3ForReceiver } });
    const QByteArray bursts = played.ToEnd().Bursts;
    QFile stored(Folder() + "/encoded.spdif");
    ASSERT_TRUE(stored.open(QIODevice::WriteOnly) && stored.write(bursts) == bursts.size());
    stored.close();
    const auto encoded = DecodedByFfmpeg("-f spdif -i '" + stored.fileName() + "'");
    const auto expected = DecodedByFfmpeg("-i '" + file + "'");
    ASSERT_GE(encoded.size(), expected.size());
    constexpr size_t encoderDelay = 256 * 6;
    EXPECT_GT(Likeness(std::span(encoded).subspan(encoderDelay), expected), 20);
}

TEST(AudioCodec, AllSpeakerModesChangeWhileItPlays)
{
    constexpr int channels[] = { 6, 1, 2, 3, 3, 4, 4, 5, 2, 3, 4, 4, 5, 5, 6, 2, 2, 0, 5, 6, 2, 2 }; // 0: bursts
    TPlayed played(Media("long.ac3", Tones(6, 48000, "600") + "-c:a ac3 -b:a 448k"));
    (void)played.graph.Run();
    for (int round = 0; round < 2; round++) {
        for (int mode = 0; mode <= TFamily::LastMode; mode++) {
            played.decoder->SetOutputMode(mode);
            EXPECT_EQ(played.decoder->GetOutputMode(), mode);
            const size_t before = played.ear->Heard;
            for (int i = 0; i < 5000 && (played.ear->Channels != channels[mode] || played.ear->Heard == before); i++)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            EXPECT_EQ(played.ear->Channels, channels[mode]) << mode;
        }
    }
}
