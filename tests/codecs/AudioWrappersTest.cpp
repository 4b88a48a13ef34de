// Each wrapper against ffmpeg's own decoding of the same file.
#include "codecs/audio/BaseAudioCodec.h"
#include "demux/TrackTypes.h"
#include "demux/real/RealParsers.h"
#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"
#include "tests/Media.h"
#include "tests/demux/WrittenReal.h"

#include <cmath>
#include <random>

namespace {

struct TFile { // opened by libavformat, which finds the frames
    explicit TFile(const QString& name)
    {
        EXPECT_GE(avformat_open_input(&Context, name.toUtf8(), nullptr, nullptr), 0) << name.toStdString();
        EXPECT_GE(avformat_find_stream_info(Context, nullptr), 0);
        Stream = Context->streams[av_find_best_stream(Context, AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0)];
        while (true) {
            PacketPtr packet(av_packet_alloc());
            if (av_read_frame(Context, packet.get()) < 0)
                break;
            packet->time_base = Stream->time_base;
            if (packet->stream_index == Stream->index)
                Packets.push_back(std::move(packet));
        }
    }
    ~TFile() { avformat_close_input(&Context); }

    AVFormatContext* Context = nullptr;
    AVStream* Stream = nullptr;
    std::vector<PacketPtr> Packets;
};

struct TSound : ISoundSink {
    void TakeSound(const TSoundFormat& format, std::span<const std::byte> frames, std::optional<int64_t>) override
    {
        Format = format;
        TSoundBlock block(format, frames);
        block.ConvertTo(br32BitFloat);
        const auto floats = block.Samples<float>();
        Samples.insert(Samples.end(), floats.begin(), floats.end());
    }

    TSoundFormat Format;
    std::vector<float> Samples;
};

double Energy(std::span<const float> samples)
{
    double sum = 0;
    for (const float sample : samples)
        sum += double(sample) * sample;
    return sum;
}

// In dB, against what it should be.
double NoiseOf(std::span<const float> samples, std::span<const float> expected)
{
    std::vector<float> difference;
    for (size_t i = 0; i < std::min(samples.size(), expected.size()); i++)
        difference.push_back(samples[i] - expected[i]);
    return 10 * std::log10(Energy(difference) / Energy(expected));
}

std::vector<float> DecodedByFfmpeg(const QString& file)
{
    const QByteArray bytes = Shell("ffmpeg -v error -i '" + file + "' -f f32le -");
    const auto* samples = reinterpret_cast<const float*>(bytes.constData());
    return { samples, samples + bytes.size() / qsizetype(sizeof(float)) };
}

// Each channel has a tone of its own.
QString Tones(int channels, int rate)
{
    QStringList tones;
    for (int channel = 0; channel < channels; channel++)
        tones += QString("0.1*sin(%1*2*PI*t)").arg(channel == 3 ? 60 : 350 + 170 * channel);
    return QString("-f lavfi -i \"aevalsrc='%1':c=%2:s=%3:d=1.5\" ")
        .arg(tones.join('|'),
            channels == 6       ? "5.1"
                : channels == 2 ? "stereo"
                                : "mono")
        .arg(rate);
}

QByteArray Damaged(QByteArrayView whole, std::mt19937& random)
{
    QByteArray bytes = whole.toByteArray();
    for (unsigned hits = random() % 8; hits > 0 && !bytes.isEmpty(); hits--)
        bytes[qsizetype(random() % size_t(bytes.size()))] = char(random());
    return random() % 8 ? bytes : bytes.first(qsizetype(random() % size_t(bytes.size() + 1)));
}

} // namespace

TEST(AudioWrappers, DecodeAsFfmpegDoes)
{
    using enum TAudioWrapper;
    const QString amvPictures = "-f lavfi -i testsrc=s=128x96:r=25:d=1.5 -c:v amv -block_size 882 -c:a adpcm_ima_amv";
    const struct {
        QString Name, How;
        std::vector<std::pair<TAudioWrapper, int>> Wrappers;
        int Channels = 2;
        int Rate = 44100;
    } files[] = {
        { "a.mp3", "", { { LibAVCodec, audioMpegLibrary }, { LibMad, audioMpeg }, { Mplayer, audioMpeg } } },
        { "mono.mp3", "", { { LibMad, audioMpeg } }, 1, 22050 },
        { "a.mp2", "", { { LibAVCodec, audioMpegLibrary }, { LibMad, audioMpeg } } },
        { "a.ogg", "-c:a libvorbis", { { LibAVCodec, audioVorbis }, { Vorbis, audioVorbis } } },
        { "six.webm", "-c:a libvorbis", { { LibAVCodec, audioVorbis }, { Vorbis, audioVorbis } }, 6 },
        { "a.ac3", "", { { LibAVCodec, audioAc3 }, { Mplayer, audioAc3 } } },
        { "ac3.mkv", "-c:a ac3 -b:a 448k", { { LibAVCodec, audioAc3 }, { Mplayer, audioAc3 } }, 6, 48000 },
        { "a.m4a", "", { { LibAVCodec, audioAac }, { Faad, audioAac }, { RealAac, audioAac } } },
        { "mono.m4a", "", { { Faad, audioAac } }, 1, 22050 },
        { "aac.mkv", "-c:a aac -b:a 384k", { { LibAVCodec, audioAac }, { Faad, audioAac } }, 6, 48000 },
        { "dts.mkv", "-c:a dca -strict -2 -b:a 1400k", { { LibAVCodec, audioDts }, { LibDts, audioDts } }, 6, 48000 },
        { "one.wma", "-c:a wmav1", { { LibAVCodec, audioWma1 }, { Wma9, audioWma1 } } },
        { "two.wma", "-c:a wmav2", { { LibAVCodec, audioWma2 }, { Wma9, audioWma2 } } },
        { "mulaw.wav", "-c:a pcm_mulaw", { { LibAVCodec, audioMuLaw } } },
        { "alaw.wav", "-c:a pcm_alaw", { { LibAVCodec, audioALaw } } },
        { "ima.mov", "-c:a adpcm_ima_qt", { { LibAVCodec, audioImaQuickTime }, { Adpcm, audioImaQuickTime } } },
        { "ima.wav", "-c:a adpcm_ima_wav", { { LibAVCodec, audioImaWav } } },
        { "ms.wav", "-c:a adpcm_ms", { { LibAVCodec, audioMsAdpcm } } },
        { "g726.wav", "-c:a g726", { { LibAVCodec, audioG726 } }, 1, 8000 },
        { "a.flv", "-c:a adpcm_swf", { { LibAVCodec, audioFlashAdpcm } } },
        { "a.amv", amvPictures, { { LibAVCodec, audioAmv } }, 1, 22050 },
        { "a.flac", "", { { LibAVCodec, audioFlac } } },
        { "a.tta", "", { { LibAVCodec, audioTta } } },
        { "a.wv", "", { { LibAVCodec, audioWavPack } } },
        { "alac.m4a", "-c:a alac", { { LibAVCodec, audioAlac }, { QuickTime, audioAlac } } },
        { "nelly.flv", "-c:a nellymoser", { { LibAVCodec, audioNellymoser } }, 1 },
        { "gsm.mov", "-c:a libgsm", { { LibAVCodec, audioGsmQuickTime } }, 1, 8000 },
        { "a.rm", "-c:a real_144", { { LibAVCodec, audioReal144 } }, 1, 8000 },
    };
    for (const auto& one : files) {
        const QString name = Media(one.Name, Tones(one.Channels, one.Rate) + one.How);
        const TFile file(name);
        const std::vector<float> expected = DecodedByFfmpeg(name);
        for (const auto& [wrapper, codecId] : one.Wrappers) {
            SCOPED_TRACE(QString("%1, wrapper %2").arg(one.Name).arg(int(wrapper)).toStdString());
            const auto codec = MakeAudioCodec(wrapper);
            ASSERT_TRUE(codec->Open(codecId, TypesOf(*file.Stream).front()));
            TSound sound;
            for (const PacketPtr& packet : file.Packets)
                EXPECT_TRUE(codec->Decode(packet.get(), sound));
            EXPECT_TRUE(codec->Decode(nullptr, sound));
            EXPECT_EQ(sound.Format.Channels, one.Channels);
            EXPECT_EQ(sound.Format.Rate, one.Rate);
            EXPECT_EQ(sound.Samples.size(), expected.size());
            EXPECT_LT(NoiseOf(sound.Samples, expected), wrapper == Adpcm ? -30 : -50);
        }
    }
}

// Loud sound, then the same codec's silence.
TEST(AudioWrappers, ForgetEverythingAtAFlush)
{
    const struct {
        QString Name, How;
        TAudioWrapper Wrapper;
        int Codec;
    } files[] = {
        { "%1.mp3", "", TAudioWrapper::LibMad, audioMpeg },
        { "%1.mp3", "", TAudioWrapper::LibAVCodec, audioMpegLibrary },
        { "%1.ac3", "", TAudioWrapper::Mplayer, audioAc3 },
        { "%1.mkv", "-c:a dca -strict -2", TAudioWrapper::LibDts, audioDts },
        { "%1.ogg", "-c:a libvorbis", TAudioWrapper::Vorbis, audioVorbis },
        { "%1.m4a", "", TAudioWrapper::Faad, audioAac },
    };
    for (const auto& one : files) {
        SCOPED_TRACE(one.Name.toStdString());
        const TFile loud(Media(one.Name.arg("loud"), "-f lavfi -i anoisesrc=d=0.5:r=48000 " + one.How));
        const TFile silent(Media(one.Name.arg("silent"), "-f lavfi -i anullsrc=r=48000:cl=mono -t 0.5 " + one.How));
        const auto codec = MakeAudioCodec(one.Wrapper);
        ASSERT_TRUE(codec->Open(one.Codec, TypesOf(*loud.Stream).front()));
        TSound before, after;
        for (const PacketPtr& packet : loud.Packets)
            (void)codec->Decode(packet.get(), before);
        codec->Flush();
        for (const PacketPtr& packet : silent.Packets)
            (void)codec->Decode(packet.get(), after);
        EXPECT_GT(Energy(before.Samples), 10);
        EXPECT_GT(after.Samples.size(), 10'000u);
        EXPECT_LT(Energy(after.Samples), 1e-4);
    }
}

TEST(AudioWrappers, DropDamagedPacketsAndGoOn)
{
    const struct {
        QString Name, How;
        std::vector<std::pair<TAudioWrapper, int>> Wrappers;
    } files[] = {
        { "a.mp3", "", { { TAudioWrapper::LibMad, audioMpeg }, { TAudioWrapper::LibAVCodec, audioMpegLibrary } } },
        { "ac3.mkv", "-c:a ac3 -b:a 448k", { { TAudioWrapper::Mplayer, audioAc3 } } },
        { "dts.mkv", "-c:a dca -strict -2 -b:a 1400k", { { TAudioWrapper::LibDts, audioDts } } },
        { "a.ogg", "-c:a libvorbis", { { TAudioWrapper::Vorbis, audioVorbis } } },
        { "a.m4a", "", { { TAudioWrapper::Faad, audioAac } } },
        { "ima.mov", "-c:a adpcm_ima_qt", { { TAudioWrapper::Adpcm, audioImaQuickTime } } },
    };
    std::mt19937 random(1);
    for (const auto& one : files) {
        const TFile file(Media(one.Name, Tones(one.Name.endsWith("mkv") ? 6 : 2, 48000) + one.How));
        for (const auto& [wrapper, codecId] : one.Wrappers) {
            SCOPED_TRACE(QString("%1, wrapper %2").arg(one.Name).arg(int(wrapper)).toStdString());
            const MediaType type = TypesOf(*file.Stream).front();
            const auto codec = MakeAudioCodec(wrapper);
            ASSERT_TRUE(codec->Open(codecId, type));
            TSound damaged, whole;
            for (int round = 0; round < 20; round++) {
                MediaType damagedType = type;
                damagedType.format = Damaged(type.format, random);
                const auto other = MakeAudioCodec(wrapper);
                const bool isOpen = other->Open(codecId, damagedType);
                for (const PacketPtr& packet : file.Packets) {
                    const QByteArray bytes = Damaged({ packet->data, packet->size }, random);
                    const PacketPtr copy(av_packet_alloc());
                    ASSERT_GE(av_new_packet(copy.get(), int(bytes.size())), 0);
                    std::ranges::copy(bytes, copy->data);
                    (void)codec->Decode(copy.get(), damaged);
                    if (isOpen)
                        (void)other->Decode(packet.get(), damaged);
                }
                damaged.Samples.clear();
            }
            codec->Flush();
            for (const PacketPtr& packet : file.Packets)
                EXPECT_TRUE(codec->Decode(packet.get(), whole));
            EXPECT_GT(Energy(whole.Samples), 100);
        }
    }
}

// ffmpeg encodes none of these codecs, but any bytes are a sound to them.
TEST(AudioWrappers, PutRealAudioInOrder)
{
    const QByteArray cookData = Big(8, 4) + Big(0x1000001, 4) + Big(256, 2) + Big(12, 2); // mono
    const struct {
        const char* Name;
        QByteArray Header;
        int Rows, RowBytes;
        int BlockTime; // of so many rows, in milliseconds
    } streams[] = {
        { "288.rm", SoundHeader("28_8", "Int4", 8000, 38, 12, 228) + Zeros(4), 12, 228, 1440 },
        { "sipr.rm", SoundHeader("sipr", "sipr", 8000, 232, 6, 232, 29) + Zeros(4), 6, 232, 960 },
        { "cook.rm", SoundHeader("cook", "genr", 8000, 60, 7, 240, 60) + cookData, 7, 240, 896 },
    };
    std::mt19937 random(1);
    for (const auto& one : streams) {
        SCOPED_TRACE(one.Name);
        QByteArray packets;
        for (int row = 0; row < 5 * one.Rows; row++) {
            QByteArray bytes(one.RowBytes, '\0');
            std::ranges::generate(bytes, [&] { return char(random()); });
            packets += Packet(0, row / one.Rows * one.BlockTime, row % one.Rows == 0, bytes);
        }
        const QByteArray written = Headers(Stream(0, "audio/x-pn-realaudio", one.Header)) + Data(packets);
        const QString name = Folder() + "/" + one.Name;
        QFile file(name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(written) == written.size() && file.flush());

        TDemuxContext context(std::make_unique<TMemorySource>(written));
        ASSERT_TRUE(context.Open(ProbeRealMediaParser));
        const auto codec = MakeAudioCodec(TAudioWrapper::RealAudio);
        ASSERT_TRUE(codec->Open(audioReal, TypesOf(*context.Audio()).front()));
        TSound sound;
        while (const auto row = context.NextPacket(context.AudioQueue)) {
            const PacketPtr packet(av_packet_alloc());
            ASSERT_GE(av_new_packet(packet.get(), int(row->Data.size())), 0);
            std::ranges::copy(row->Data, packet->data);
            packet->flags = row->IsKey ? AV_PKT_FLAG_KEY : 0;
            (void)codec->Decode(packet.get(), sound);
        }
        (void)codec->Decode(nullptr, sound);
        EXPECT_GT(sound.Samples.size(), 4000u);
        EXPECT_EQ(sound.Samples, DecodedByFfmpeg(name));
    }
}

// AVI files of old have Vorbis without its headers, or as pieces of an Ogg file.
TEST(AudioWrappers, TakeVorbisAsOldAviFilesHaveIt)
{
    const QString name = Media("old.ogg", Tones(2, 44100) + "-c:a libvorbis -q:a 4");
    const std::vector<float> expected = DecodedByFfmpeg(name);
    MediaType type = TypeWith<WaveFormat>(MEDIATYPE_Audio, SubtypeOf(0x674F), 8);
    *type.Edit<WaveFormat>() = { 0x674F, 2, 44100, 16000, 1, 0, 8 };

    TSound bare, pages;
    const auto codec = MakeAudioCodec(TAudioWrapper::Vorbis);
    ASSERT_TRUE(codec->Open(audioVorbis, type));
    for (const PacketPtr& packet : TFile(name).Packets)
        (void)codec->Decode(packet.get(), bare);
    EXPECT_LT(NoiseOf(bare.Samples, expected), -50);

    type.Edit<WaveFormat>()->nAvgBytesPerSec = 1; // of no known quality
    const auto other = MakeAudioCodec(TAudioWrapper::Vorbis);
    ASSERT_TRUE(other->Open(audioVorbis, type));
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    for (QByteArray piece = file.read(1000); !piece.isEmpty(); piece = file.read(1000)) {
        const PacketPtr packet(av_packet_alloc());
        ASSERT_GE(av_new_packet(packet.get(), int(piece.size())), 0);
        std::ranges::copy(piece, packet->data);
        EXPECT_TRUE(other->Decode(packet.get(), pages));
    }
    EXPECT_LT(NoiseOf(pages.Samples, expected), -50);
}
