// What leaves the decoder filter, against ffmpeg's own decoding of the same file.
#include "audio/switchers/StreamSwitcherFilter.h"
#include "codecs/filters/ReceiverSoundFilter.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/FileReader.h"
#include "platform/filters/MachineFilters.h"
#include "platform/filters/SoundDecoder.h"
#include "platform/filters/Splitter.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "tests/GraphEvents.h"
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
    void NewSegment(Time start, Time stop, double rate) override // after a seek
    {
        Samples.clear();
        Heard = 0;
        RendererFilter::NewSegment(start, stop, rate);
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
        EXPECT_TRUE(PlayToEnd(graph));
        (void)graph.Stop();
        return *ear;
    }

    QTemporaryDir folder;
    TSettingsStore settings;
    std::shared_ptr<FileReader> reader = std::make_shared<FileReader>();
    std::shared_ptr<Splitter> splitter = std::make_shared<Splitter>();
    std::shared_ptr<TFFAudioCodec> decoder;
    std::shared_ptr<TEar> ear = std::make_shared<TEar>();
    Result Connected = E_FAIL;
    FilterGraph graph;
};

// The decoder by itself, with made samples.
class TFed {
public:
    explicit TFed(const MediaType& type, std::shared_ptr<TransformFilter> decoder = nullptr)
        : settings(folder.path() + "/settings.ini")
        , source(std::make_shared<TSource>(type))
    {
        for (const char* family : { "AC3", "MPEG" })
            settings.OpenArea().WriteInteger(QString("Codec%1OutMode").arg(family), 0);
        if (!decoder)
            decoder = std::make_shared<TFFAudioCodec>(TBuiltInRequest { CLSID_FFAudioCodec, { &settings }, true });
        (void)graph.Add(source, "Source");
        (void)graph.Add(decoder, "Decoder");
        (void)graph.Add(ear, "Ear");
        EXPECT_EQ(graph.ConnectDirect(source->Output, decoder->Input()), S_OK);
        EXPECT_EQ(graph.ConnectDirect(decoder->Output(), ear->Input()), S_OK);
        (void)graph.Run();
    }
    ~TFed() { (void)graph.Stop(); }

    void Deliver(const QByteArray& bytes)
    {
        SampleRef sample;
        while (!(sample = source->Output.GetBuffer(size_t(bytes.size())))) // until the graph has started
            std::this_thread::yield();
        std::ranges::copy(std::as_bytes(std::span(bytes.constData(), size_t(bytes.size()))), sample->Buffer().begin());
        sample->SetLength(size_t(bytes.size()));
        EXPECT_EQ(source->Output.Deliver(sample), S_OK);
    }
    const TEar& ToEnd()
    {
        (void)source->Output.DeliverEndOfStream();
        return *ear;
    }

private:
    struct TOutput : OutputPin {
        TOutput(Filter& filter, const MediaType& type)
            : OutputPin(filter, "Output")
            , Offered(type)
        {
        }
        std::vector<MediaType> Types() const override { return { Offered }; }
        const MediaType Offered;
    };
    struct TSource : Filter {
        explicit TSource(const MediaType& type)
            : Output(*this, type)
        {
        }
        std::vector<Pin*> Pins() override { return { &Output }; }
        TOutput Output;
    };

    QTemporaryDir folder;
    TSettingsStore settings;
    std::shared_ptr<TSource> source;
    std::shared_ptr<TEar> ear = std::make_shared<TEar>();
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
        for (const Time place : { 3 * second, 2 * second }) {
            (void)played.graph.Seek(place);
            while (!played.ear->Heard)
                std::this_thread::yield();
        }
        const auto expected = DecodedByFfmpeg("-i '" + file + "'");
        ASSERT_GT(expected.size(), 3u * 48000);
        const auto& heard = played.ToEnd().Samples;
        // An MP3 leans on frames before the place, so its first ones are never quite right.
        EXPECT_GT(Likeness(std::span(heard).first(40000), std::span(expected).subspan(2 * 48000)), 5) << name;
    }
}

TEST(AudioCodec, ADamagedFrameIsNeverLouderThanSoundCanBe)
{
    const QString file = Media("damaged.mkv",
        "-f lavfi -i anoisesrc=s=2:a=0.5:d=8:r=48000 -ac 2 -c:a libmp3lame "
        "-bsf:a \"noise=amount='if(gt(random(0),0.7),200,0)'\"");
    const auto peak = [](const std::vector<float>& samples) {
        return std::abs(std::ranges::max(samples, {}, [](float one) { return std::abs(one); }));
    };
    for (const int byMad : { 0, 1 })
        EXPECT_LE(peak(TPlayed(file, { { "CodecMPG3MAD", byMad } }).ToEnd().Samples), 2) << byMad;
}

TEST(AudioCodec, GoesOnWhereTheStreamBecomesMoreThanItsLibraryDecodes)
{
    const QString first = Media("first.ts", Tones(2, 48000) + "-c:a mp2");
    const QString second = Media("second.ts", Tones(1, 32000) + "-c:a mp2 -b:a 384k"); // which libmad refuses
    const QString joined = Folder() + "/joined.ts";
    Shell("cat '" + first + "' '" + second + "' >'" + joined + "'");
    TPlayed played(joined);
    EXPECT_TRUE(played.decoder->GetDecoderText().contains("libmad"));
    const TEar& ear = played.ToEnd();
    EXPECT_EQ(ear.Channels, 1);
    EXPECT_GT(ear.Samples.size(), size_t(1.5 * 2 * 48000 + 1.0 * 32000));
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
    constexpr size_t encoderDelay = 256;
    const QString fourTones = "-f lavfi -i \"aevalsrc='0.1*sin(2200*t)|0.1*sin(3300*t)|0.1*sin(4400*t)|0.1*sin(5500*t)'"
                              ":c=4.0:s=48000:d=1.5\" ";
    for (const auto& [name, how, channels] : {
             std::tuple("wide.ogg", Tones(6, 48000) + "-c:a libvorbis", 6),
             std::tuple("behind.m4a", fourTones + "-c:a aac -b:a 384k", 4), // with one speaker behind
         }) {
        const QString file = Media(name, how);
        TPlayed played(file, { { "AudioOutputMode", TAudioCodecOptions::Ac3ForReceiver } });
        const QByteArray bursts = played.ToEnd().Bursts;
        QFile stored(Folder() + "/encoded.spdif");
        ASSERT_TRUE(stored.open(QIODevice::WriteOnly) && stored.write(bursts) == bursts.size());
        stored.close();
        const auto encoded = DecodedByFfmpeg("-f spdif -i '" + stored.fileName() + "'");
        const auto expected = DecodedByFfmpeg("-i '" + file + "'");
        ASSERT_GE(encoded.size(), expected.size()) << name;
        EXPECT_GT(Likeness(std::span(encoded).subspan(encoderDelay * size_t(channels)), expected), 20) << name;
    }
}

TEST(AudioCodec, SamplesAsOnDiscsAreUnderstoodByTheNextDecoder)
{
    const QString file = Media("whole.flac", Tones(2, 48000) + "-c:a flac -sample_fmt s16");
    TPlayed played(file, { { "AudioOutputMode", TAudioCodecOptions::DiscPcm } });
    const auto next = std::make_shared<SoundDecoder>();
    (void)played.graph.Disconnect(played.ear->Input());
    (void)played.graph.Add(next, "Next");
    ASSERT_EQ(played.graph.ConnectDirect(played.decoder->Output(), next->Input()), S_OK);
    ASSERT_EQ(played.graph.ConnectDirect(next->Output(), played.ear->Input()), S_OK);
    EXPECT_GT(Likeness(played.ToEnd().Samples, DecodedByFfmpeg("-i '" + file + "'")), 90);
}

// It would make noise of them.
TEST(AudioCodec, ADeviceHearsNoSamplesAsOnDiscs)
{
    struct TDevice : TEar, IBasicAudio {
        Result SetVolume(int) override { return S_OK; }
        int Volume() const override { return 0; }
        Result SetBalance(int) override { return S_OK; }
        int Balance() const override { return 0; }
    };
    const QString file = Media("48.ac3", Tones(6, 48000) + "-c:a ac3 -b:a 448k");
    for (const bool passes : { false, true }) {
        TPlayed played(file, { { "CodecAC3OutMode", passes ? int(TFamily::PassThrough) : 0 } });
        auto& output = played.settings.Options().Get<TAudioCodecOptions>().AudioOutputMode;
        (void)played.graph.Remove(played.ear);
        (void)played.graph.Add(played.ear = std::make_shared<TDevice>(), "Device");
        if (passes)
            output.Set(TAudioCodecOptions::DiscPcm);
        ASSERT_EQ(played.graph.ConnectDirect(played.decoder->Output(), played.ear->Input()), S_OK) << passes;
        output.Set(TAudioCodecOptions::DiscPcm); // while it is open
        const TEar& ear = played.ToEnd();
        EXPECT_EQ(ear.Samples.empty(), passes);
        EXPECT_EQ(ear.Bursts.isEmpty(), !passes);
        EXPECT_TRUE(passes || Likeness(ear.Samples, DecodedByFfmpeg("-i '" + file + "'")) > 40);
    }
}

TEST(AudioCodec, WhatTheDecoderSendsIsEncodedByNoOther)
{
    TPlayed played(Media("48.ac3", Tones(6, 48000) + "-c:a ac3 -b:a 448k"));
    const auto switcher = std::make_shared<TStreamSwitcherFilter>(); // goes where there is only one track
    const auto encoder =
        std::make_shared<TReceiverSoundFilter>(TBuiltInRequest { CLSID_AC3Compressor, { &played.settings }, true });
    (void)played.graph.Remove(played.ear);
    (void)played.graph.Add(switcher, "Switcher");
    (void)played.graph.Add(encoder, "Encoder");
    ASSERT_EQ(played.graph.ConnectDirect(played.decoder->Output(), *InputsOf(*switcher).front()), S_OK);
    EXPECT_EQ(played.graph.ConnectDirect(switcher->Output(), encoder->Input()), VFW_E_CANNOT_CONNECT);
}

TEST(AudioCodec, ADiscsPacksAreUnwrapped)
{
    constexpr qsizetype packBytes = 2048;
    constexpr int sound = 0xBD, mpegSound = 0xC0;
    for (const auto& [name, how, subtype, stream] : {
             std::tuple("packs.ac3.vob", "-c:a ac3 -b:a 192k", MEDIASUBTYPE_DOLBY_AC3, sound),
             std::tuple("packs.mp2.vob", "-c:a mp2 -b:a 192k", MEDIASUBTYPE_MPEG2_AUDIO, mpegSound),
             std::tuple("packs.pcm.vob", "-c:a pcm_dvd -sample_fmt s16", MEDIASUBTYPE_DVD_LPCM_AUDIO, sound),
         }) {
        SCOPED_TRACE(name);
        const QString file = Media(name, Tones(2, 48000) + how);
        MediaType type = TypeWith<WaveFormat>(MEDIATYPE_DVD_ENCRYPTED_PACK, subtype);
        *type.Edit<WaveFormat>() = { WAVE_FORMAT_PCM, 2, 48000, 192000, 4, 16, 0 };
        TFed fed(type);
        const QByteArray packs = Shell("cat '" + file + "'");
        for (qsizetype at = 0; at + packBytes <= packs.size(); at += packBytes) {
            const QByteArray pack = packs.mid(at, packBytes);
            if (pack.indexOf(QByteArray("\0\0\1", 3) + char(stream)) >= 0)
                fed.Deliver(pack);
        }
        const auto& heard = fed.ToEnd().Samples;
        const auto expected = DecodedByFfmpeg("-i '" + file + "'");
        EXPECT_NEAR(double(heard.size()), double(expected.size()), 4000);
        EXPECT_GT(Likeness(heard, expected), 40);
    }
}

TEST(AudioCodec, SpeechOfPhonesIsWholeThoughTheyStoreSeveralFramesAsOne)
{
    constexpr int frames = 50, together = 5;
    for (const auto& [tag, rate, header, payload] :
        { std::tuple(0xFE, 8000, '\x3C', 31), std::tuple(0xFD, 16000, '\x44', 60) }) {
        MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, SubtypeOf(uint32_t(tag)));
        *type.Edit<WaveFormat>() = { uint16_t(tag), 1, uint32_t(rate), 0, 1, 16, 0 };
        for (const bool isMachines : { false, true }) {
            TFed fed(type, isMachines ? std::make_shared<SoundDecoder>() : nullptr);
            for (int first = 0; first < frames; first += together) {
                QByteArray packet;
                for (int frame = first; frame < first + together; frame++)
                    packet += header + QByteArray(payload, char(frame));
                fed.Deliver(packet);
            }
            EXPECT_EQ(fed.ToEnd().Samples.size(), size_t(rate) * frames / 50) << tag << isMachines;
        }
    }
}

TEST(AudioCodec, AllSpeakerModesChangeWhileItPlays)
{
    constexpr int channels[] = { 6, 1, 2, 3, 3, 4, 4, 5, 2, 3, 4, 4, 5, 5, 6, 2, 2, 0, 5, 6, 2, 2 }; // 0: bursts
    const QString piece = Media("piece.ac3", Tones(6, 48000, "5") + "-c:a ac3 -b:a 448k");
    TPlayed played(Media("long.ac3", "-stream_loop 119 -i '" + piece + "' -c copy"));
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
