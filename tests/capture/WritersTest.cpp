#include "capture/recording/Writers.h"

#include "capture/CaptureFiles.h"
#include "capture/recording/EncodedSound.h"
#include "codecs/audio/LibAVCodecAudio.h"
#include "codecs/encoders/LibavcodecEncoder.h"
#include "platform/text/Files.h"
#include "tests/capture/Probes.h"
#include "tests/filters/Tools.h"
#include "video/transform/PictureTypes.h"
#include "video/transform/Planes.h"

#include <sys/resource.h>

#include <cmath>
#include <csignal>
#include <future>
#include <thread>

namespace {

constexpr Time frameTime = 40 * millisecond;
constexpr Time origin = 100 * second; // a recording begins anywhere in the film

// Soft hills that move; or with `level`, a plain grey.
TCapturedPicture PictureAt(int number, QSize size, double pixelShape = 1, int level = 0)
{
    const auto picture = MakePlanar(size);
    for (int y = 0; y < size.height(); y++) {
        for (int x = 0; x < size.width(); x++) {
            const double hills = 120 + 80 * std::sin((x + 3 * number) / 9.0) * std::cos(y / 7.0);
            picture->PlaneY[y * picture->Width + x] = uint8_t(level ? level : hills);
            picture->PlaneU[y / 2 * picture->ChromaWidth() + x / 2] = uint8_t(118 + x / 2 * 40 / size.width());
        }
    }
    auto type = std::make_shared<MediaType>(TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, MEDIASUBTYPE_YV12));
    type->Edit<VideoInfoHeader2>()->AvgTimePerFrame = frameTime;
    TWatchedSample sample;
    sample.type = type;
    sample.start = number * frameTime;
    sample.Position = origin + number * frameTime;
    sample.Matrix = Colour::Matrix::Bt601;
    sample.Area = { size, QRect({}, size), pixelShape };
    return { *picture, sample };
}

// Silent until `toneFrom`.
void WriteSound(IRecordingWriter& writer, TSoundFormat format, Time from, Time to, Time toneFrom = 0)
{
    for (Time start = from; start < to; start += 20 * millisecond) {
        std::vector<int16_t> samples;
        for (int i = 0; i < format.Rate / 50; i++) {
            const double tone = 12000 * std::sin(2 * M_PI * 1000 * i / format.Rate);
            samples.insert(samples.end(), size_t(format.Channels), int16_t(start >= toneFrom ? tone : 0));
        }
        TSoundBlock block;
        block.Assign(format, samples);
        writer.WriteSound(std::move(block), origin + start);
    }
}

double Decibels(const QByteArray& decoded, QSize size, int pictures)
{
    double error = 0;
    const qsizetype area = size.width() * size.height();
    for (int number = 0; number < pictures && decoded.size() >= (number + 1) * area * 3 / 2; number++) {
        const TCapturedPicture wanted = PictureAt(number, size);
        for (int i = 0; i < area; i++) {
            const uint8_t luma = wanted.Image.PlaneY[i / size.width() * wanted.Image.Width + i % size.width()];
            error += std::pow(uint8_t(decoded[number * area * 3 / 2 + i]) - luma, 2);
        }
    }
    return 10 * std::log10(255.0 * 255 * double(area) * pictures / error);
}

void TryEncoder(int encoder, TClipContainer container)
{
    constexpr QSize size(180, 144);
    constexpr int pictures = 12;
    const QString title = TLibavcodecEncoder::EncoderNames()[encoder];
    const QString name = Folder() + '/' + title + (container == AviClip ? ".avi" : ".mkv");
    SCOPED_TRACE(name.toStdString());
    const auto writer = MakeClipWriter({ name, container, encoder, 90, { AacSound } });
    writer->Begin();
    WriteSound(*writer, {}, 0, second);
    for (int number = 0; number < pictures; number++)
        writer->WritePicture(PictureAt(number, size, 64.0 / 45));
    writer->End(false);

    EXPECT_EQ(Probe(name, "display_aspect_ratio,nb_read_frames").left(7), "16:9,12");
    EXPECT_EQ(Complaints(name), "");
    EXPECT_GT(Decibels(Planes(name), size, pictures), title == "FFV1" ? 1000 : 35);
    if (container == MatroskaClip) {
        EXPECT_TRUE(Shell("LC_ALL=C mkvmerge -i '" + name + "'").contains("video"));
    }
}

} // namespace

TEST(CapturedPicture, CaptionsKeepTheirColoursOnHdr)
{
    struct Captions : ICaptionSource {
        TCaptionPicture CaptionsAt(Time, const TCaptionArea&) override
        {
            QImage brown(64, 32, QImage::Format_ARGB32_Premultiplied);
            brown.fill(qRgb(192, 128, 64));
            return { { brown, { 16, 16 } } };
        }
    } captions;
    TCapturedPicture picture = PictureAt(0, { 160, 120 });
    const Colour hdr { Colour::Matrix::Bt2020, false, Colour::Light::Pq };
    auto type = std::make_shared<MediaType>(*picture.Sample.type);
    type->Edit<VideoInfoHeader2>()->dwControlFlags = ControlFlagsFor(hdr);
    picture.Sample.type = type;
    picture.Sample.Matrix = hdr.matrix;
    const QRgb before = picture.ToRgb().GetPixel(120, 90);

    TOverlayBlender blender;
    picture.DrawCaptions(captions, blender);
    const TPixels drawn = picture.ToRgb();
    for (const auto& [seen, wanted] :
        { std::pair(drawn.GetPixel(40, 30), qRgb(192, 128, 64)), std::pair(drawn.GetPixel(120, 90), before) }) {
        EXPECT_NEAR(qRed(seen), qRed(wanted), 6);
        EXPECT_NEAR(qGreen(seen), qGreen(wanted), 6);
        EXPECT_NEAR(qBlue(seen), qBlue(wanted), 6);
    }
}

TEST(ClipWriter, EveryEncoderGivesEveryPictureInBothContainers)
{
    ASSERT_EQ(TLibavcodecEncoder::EncoderNames().size(), 16);
    for (int encoder = 0; encoder < 16; encoder++) {
        auto avi = std::async(std::launch::async, TryEncoder, encoder, AviClip);
        TryEncoder(encoder, MatroskaClip);
        avi.get();
    }
}

// The sound begins late, comes a second time and changes its format; pictures are missing and change their size.
TEST(ClipWriter, FlashAndBeepStayTogether)
{
    for (const TClipContainer container : { MatroskaClip, AviClip }) {
        for (const TSoundCodec codec : { WavSound, Mp3Sound, VorbisSound, AacSound, Ac3Sound }) {
            if (!CanHold(container, codec))
                continue;
            const QString name = NewFolder() + (container == AviClip ? "a.avi" : "a.mkv");
            SCOPED_TRACE(name.toStdString() + ", sound " + std::to_string(codec));
            const auto writer = MakeClipWriter({ name, container, 0, 90, { codec }, { 44100, 2 } });
            writer->Begin();
            WriteSound(*writer, { 44100, 2 }, 300 * millisecond, second, 2 * second);
            for (int number = 0; number < 15; number++)
                writer->WritePicture(PictureAt(number, { 63, 47 }, 1, 16));
            WriteSound(*writer, { 32000, 1 }, 400 * millisecond, 4 * second, 2 * second);
            for (int number = 30; number < 75; number++)
                writer->WritePicture(PictureAt(number, { 96, 64 }, 1, number < 50 ? 16 : 235));
            writer->End(false);

            EXPECT_EQ(Complaints(name), "");
            EXPECT_NEAR(FlashIn(name), 2, 0.005);
            EXPECT_NEAR(BeepIn(name), 2, 0.015);
            EXPECT_NEAR(double(Decoded(name, "-ac 1 -ar 8000 -f u8").size()) / 8000, 3, 0.06);
        }
    }
}

TEST(ClipWriter, Mp3OfOldCamerasStaysWithItsPicturesInAvi)
{
    for (const int rate : { 16000, 32000 }) {
        const QString name = NewFolder() + "a.avi";
        const auto writer = MakeClipWriter({ name, AviClip, 0, 90, { Mp3Sound, 320 }, { rate, 1 } });
        writer->Begin();
        WriteSound(*writer, { rate, 1 }, 0, 3 * second, 2 * second);
        for (int number = 0; number < 75; number++)
            writer->WritePicture(PictureAt(number, { 96, 64 }));
        writer->End(false);
        EXPECT_NEAR(BeepIn(name), 2, 0.015) << rate;
    }
}

TEST(ClipWriter, SoundGoesOnWhileThePictureStandsStill)
{
    const QString name = NewFolder() + "lecture.mkv";
    const auto writer = MakeClipWriter({ name, MatroskaClip, 0, 90, { AacSound }, { 32000, 1 } });
    writer->Begin();
    writer->WritePicture(PictureAt(0, { 96, 64 }));
    WriteSound(*writer, { 32000, 1 }, 0, 8 * second);
    writer->End(false);
    EXPECT_NEAR(double(Decoded(name, "-ac 1 -ar 8000 -f u8").size()) / 8000, 8, 0.06);
}

// It is turned, or a broadcast goes from wide pixels to narrow ones.
TEST(ClipWriter, APictureOfAnotherShapeKeepsIt)
{
    constexpr QSize size(160, 80);
    for (const auto& [later, pixelShape] : { std::pair(QSize(80, 160), 1.0), { size, 0.25 } }) {
        const QString name = NewFolder() + "shapes.mkv";
        const auto writer = MakeClipWriter({ name, MatroskaClip, 0, 90 });
        writer->Begin();
        writer->WritePicture(PictureAt(0, size, 1, 235));
        writer->WritePicture(PictureAt(1, later, pixelShape, 235));
        writer->End(false);

        const QByteArray planes = Planes(name), last = planes.sliced(planes.size() / 2);
        const auto lumaAt = [&](int x) { return int(uint8_t(last[40 * size.width() + x])); };
        EXPECT_NEAR(lumaAt(80), 235, 8) << pixelShape;
        EXPECT_NEAR(lumaAt(64), 235, 20) << pixelShape; // 40 pixels wide
        EXPECT_NEAR(lumaAt(50), 16, 8) << pixelShape;
        EXPECT_NEAR(lumaAt(110), 16, 8) << pixelShape;
    }
}

TEST(ClipWriter, AFullDiskIsReportedAndWhatWasWrittenPlays)
{
    for (const auto& [container, room] :
        { std::pair(MatroskaClip, 1'000'000), { AviClip, 1'000'000 }, { MatroskaClip, 0 } }) {
        const QString name = NewFolder() + (container == AviClip ? "a.avi" : "a.mkv");
        const auto writer = MakeClipWriter({ name, container, 13 });
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit small { rlim_t(room), usual.rlim_max };
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        QString failure;
        try {
            writer->Begin();
            for (int number = 0; number < 200; number++)
                writer->WritePicture(PictureAt(number, { 160, 120 }));
        } catch (const ECaptureFailure& error) {
            failure = error.Text;
        }
        setrlimit(RLIMIT_FSIZE, &usual);
        EXPECT_TRUE(failure.contains(name) && failure.contains(qt_error_string(EFBIG))) << failure.toStdString();
        EXPECT_EQ(writer->Progress().Length > 0, room > 0);
        if (room == 0) {
            EXPECT_EQ(writer->Progress().Length, 0);
            continue;
        }
        Recording film(name);
        EXPECT_TRUE(film.PlayToEnd());
        EXPECT_GT(film.pictures->Count(), 20u);
        EXPECT_GT(film.graph.Duration(), 0.8 * second);
    }
}

TEST(ContainerFile, WithoutRoomForItsIndexAnMp4IsRemovedAndCalledUnsaved)
{
    const QString name = NewFolder() + "a.mp4";
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small { 200'000, usual.rlim_max };
    std::signal(SIGXFSZ, SIG_IGN);
    QString failure;
    {
        TContainerFile file(name, "mp4");
        TEncodedSound sound(file, { AacSound, 192 }, {}, true);
        file.Begin();
        setrlimit(RLIMIT_FSIZE, &small);
        try {
            for (int i = 0; i < 1000; i++)
                sound.Write(std::vector<int16_t>(20'000, int16_t(i)));
        } catch (const ECaptureFailure& error) {
            failure = error.Text;
        }
        setrlimit(RLIMIT_FSIZE, &usual);
    }
    EXPECT_EQ(failure, ECaptureFailure::OfFile(name, qt_error_string(EFBIG)).Text);
    EXPECT_FALSE(FileExists(name));
}

TEST(SoundWriter, PlayersSkipThePaddingOfAnMp3)
{
    const QString name = NewFolder() + "a.mp3";
    const auto writer = MakeSoundWriter(name, { Mp3Sound });
    writer->Begin();
    WriteSound(*writer, {}, 0, second);
    writer->End(false);
    const QByteArray bytes = Decoded(name, "-ac 1 -f s16le");
    const std::span samples(reinterpret_cast<const int16_t*>(bytes.data()), size_t(bytes.size() / 2));
    EXPECT_LT(std::ranges::find_if(samples, [](int value) { return value > 4000; }) - samples.begin(), 100);
}

TEST(SoundWriter, TenSecondsStayTenSeconds)
{
    const char* extensions[] = { "wav", "mp3", "ogg", "aac", "ac3" };
    for (const TSoundCodec codec : { WavSound, Mp3Sound, VorbisSound, AacSound, Ac3Sound }) {
        for (const TSoundFormat format : { TSoundFormat { 44100, 2 }, { 22050, 1 }, { 96000, 6 } }) {
            const QString name = NewFolder() + "a." + extensions[codec];
            SCOPED_TRACE(name.toStdString() + ", " + std::to_string(format.Rate));
            const auto writer = MakeSoundWriter(name, { codec });
            writer->Begin();
            WriteSound(*writer, format, 0, 10 * second);
            writer->End(true);
            EXPECT_EQ(Complaints(name), "");
            EXPECT_NEAR(double(Decoded(name, "-ac 1 -ar 8000 -f u8").size()) / 8000, 10, 0.1);
            EXPECT_LT(BeepIn(name), 0.1);
        }
    }
}

TEST(AudioEncoders, Ac3KeepsEachSpeakerInItsPlace)
{
    const char* layouts[] = { "mono", "stereo", "3.0", "quad(side)", "5.0(side)", "5.1(side)" };
    for (int channels = 1; channels <= 6; channels++) {
        SCOPED_TRACE(channels);
        std::vector<int16_t> samples; // each channel louder than the one before, and low enough for the woofer
        for (int i = 0; i < 9600 * channels; i++)
            samples.push_back(int16_t(4000 * (i % channels + 1) * std::sin(2 * M_PI * 60 * (i / channels) / 48000)));
        TLibAVCodecAudio encoder(AV_CODEC_ID_AC3);
        TPackets packets;
        ASSERT_TRUE(encoder.OpenEncoder(48000, channels, 448'000) && encoder.EncodeAudio(samples, packets)
            && encoder.Finish(packets));
        QFile file;
        const QString name = CreateNewFile(file, NewFolder() + "a.ac3");
        for (const PacketPtr& packet : packets)
            file.write(reinterpret_cast<const char*>(packet->data), packet->size);

        EXPECT_EQ(
            Shell("ffprobe -v error -of csv=p=0 -show_entries stream=channel_layout " + name).trimmed().toStdString(),
            layouts[channels - 1]);
        const QByteArray bytes = Decoded(name, "-f s16le");
        std::vector<int> peaks(size_t(channels), 0);
        for (int i = 2400 * channels; i < std::min<qsizetype>(7200 * channels, bytes.size() / 2); i++) {
            int& peak = peaks[size_t(i % channels)];
            peak = std::max<int>(peak, reinterpret_cast<const int16_t*>(bytes.data())[i]);
        }
        for (int channel = 0; channel < channels; channel++)
            EXPECT_NEAR(peaks[size_t(channel)], 4000 * (channel + 1), 500);
    }
}

TEST(Recording, IntoAFileThatHasGoneHasFailed)
{
    const QString name = NewFolder() + "a.wav";
    const auto recording = TRecording::Start(MakeSoundWriter(name, { WavSound }), [](const TRecording&) {});
    TSoundBlock block;
    block.Assign({ 8000, 1 }, std::vector<int16_t>(8000));
    recording->TakeSound(std::move(block), 0);
    while (!FileExists(name))
        std::this_thread::yield();
    RemoveFile(name);
    recording->Stop();
    recording->WaitUntilOver();
    EXPECT_TRUE(recording->Progress().Failure.contains(name));
}

TEST(Recording, ASlowWriterLosesPicturesButNoSound)
{
    struct TSlowWriter : IRecordingWriter {
        void Begin() override { Free.wait(); }
        void WritePicture(TCapturedPicture) override { Written.Pictures++; }
        void WriteSound(TSoundBlock, Time) override { Written.Length++; }
        void End(bool) override { }
        TRecordingProgress Progress() const override { return Written; }
        std::future<void> Free;
        TRecordingProgress Written;
    };
    std::promise<void> free;
    auto writer = std::make_unique<TSlowWriter>();
    writer->Free = free.get_future();
    const auto recording = TRecording::Start(std::move(writer), [](const TRecording&) {});
    const auto picture = MakePlanar({ 3840, 2160 });
    for (int i = 0; i < 30; i++) {
        recording->TakePicture(*picture, {});
        recording->TakeSound({ {}, std::vector<std::byte>(4096) }, 0);
    }
    recording->Stop();
    free.set_value();
    recording->WaitUntilOver();
    const TRecordingProgress result = recording->Progress();
    EXPECT_GT(result.LeftOut, 0);
    EXPECT_EQ(result.Pictures + result.LeftOut, 30);
    EXPECT_EQ(result.Length, 30);
}
