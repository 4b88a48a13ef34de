// What is broadcast is seen and heard: each programme of a frequency, and the next frequency after an empty one.
#include "capture/television/Television.h"
#include "capture/television/TelevisionJob.h"
#include "capture/television/filters/TransportDetectFilter.h"
#include "platform/sound/HeardSound.h"
#include "tests/capture/StandInDevices.h"
#include "tests/engine/Bench.h"
#include "tests/standins/DeviceFolder.h"

namespace {

struct Broadcast : Bench {
    explicit Broadcast(QLatin1StringView device = Devices::Digital)
        : Television(Player)
    {
        StandInDevices();
        ChooseTuner(Player.Options<TDeviceChoice>());
        if (!device.isEmpty())
            Opening->PlayEntry(device);
    }

    bool Shows(QColor colour)
    {
        const auto isNear = [](int a, int b) { return std::abs(a - b) < 40; };
        return Until([&] {
            const QImage seen = Renderers->PictureScreen->Grab();
            const QColor middle = seen.isNull() ? QColor() : seen.pixelColor(seen.rect().center());
            return middle.isValid() && isNear(middle.red(), colour.red()) && isNear(middle.green(), colour.green())
                && isNear(middle.blue(), colour.blue());
        });
    }

    // Counts how often the sound goes through zero.
    bool Sounds(int tone)
    {
        return Until([&] { return std::abs(HeardTone() - tone) < 15; });
    }
    static int HeardTone()
    {
        const HeardSound heard = HeardSounds().At(MachineTime() - second / 4, 9600);
        int rises = 0;
        for (size_t i = 2; i < heard.Samples.size(); i += 2)
            rises += heard.Samples[i - 2] < 0 && heard.Samples[i] >= 0;
        return heard.Samples.empty() ? 0 : rises * heard.Rate * 2 / int(heard.Samples.size());
    }

    bool Choose(const QString& name)
    {
        const auto selector = Television.Find<ITransportSelector>();
        const auto programmes = std::dynamic_pointer_cast<IAMStreamSelect>(selector);
        IAMStreamSelect::Stream stream;
        for (int i = 0; programmes && i < programmes->Count(); i++) {
            if (programmes->Info(i, stream) == S_OK && stream.name == name)
                return programmes->Enable(i) == S_OK;
        }
        return false;
    }

    TTelevision Television;
};

} // namespace

TEST(Broadcast, EachProgrammeIsSeenAndHeard)
{
    Broadcast watching;
    EXPECT_TRUE(watching.Shows(Qt::red));
    EXPECT_TRUE(watching.Sounds(400)) << watching.HeardTone();
    ASSERT_TRUE(watching.Choose("Two"));
    EXPECT_TRUE(watching.Shows(Qt::green));
    EXPECT_TRUE(watching.Sounds(800)) << watching.HeardTone();
    watching.Television.TuneChannel(1); // nothing is there
    EXPECT_TRUE(watching.Until([&] { return watching.HeardTone() == 0; }));
    watching.Television.TuneChannel(3);
    EXPECT_TRUE(watching.Shows(Qt::blue));
    EXPECT_TRUE(watching.Sounds(1250)) << watching.HeardTone();
    watching.Television.TuneChannel(2);
    EXPECT_TRUE(watching.Shows(Qt::red));
    EXPECT_TRUE(watching.Sounds(400)) << watching.HeardTone();
    watching.Playback->PausePlayback();
    watching.Until([] { return false; }, 1500);
    watching.Playback->ResumePlayback();
    EXPECT_TRUE(watching.Sounds(400)) << watching.HeardTone();
    EXPECT_TRUE(watching.Problems.isEmpty()) << watching.Problems.join(' ').toStdString();
}

TEST(Broadcast, GoesOnLaterForLoudspeakersThatNeedItSooner)
{
    Broadcast watching;
    ASSERT_TRUE(watching.Shows(Qt::red) && watching.Sounds(400)) << watching.HeardTone();
    watching.Playback->Graph()->DelayLive(2 * second);
    EXPECT_TRUE(watching.Until([&] { return watching.HeardTone() == 0; }));
    EXPECT_TRUE(watching.Sounds(400)) << watching.HeardTone();
}

TEST(Broadcast, TheFirstChannelsCodecDoesNotBindTheNext)
{
    Broadcast watching(QLatin1StringView {});
    watching.Player.Options<TDeviceChoice>().DigitalChannel.Set(3);
    watching.Opening->PlayEntry(Devices::Digital);
    EXPECT_TRUE(watching.Sounds(1250)) << watching.HeardTone();
    watching.Television.TuneChannel(1); // a tone that breaks off is counted as a lower one
    EXPECT_TRUE(watching.Until([&] { return watching.HeardTone() == 0; }));
    watching.Television.TuneChannel(2);
    EXPECT_TRUE(watching.Sounds(400)) << watching.HeardTone();
}

TEST(Broadcast, EachCodecOfSoundIsHeardAfterMpeg)
{
    Broadcast watching(QLatin1StringView {});
    const DeviceFolder devices;
    devices.Write("adapter0/device.txt", "name Tuner\nsystem ATSC\n");
    const struct {
        QString Frequency, Codec;
        int Tone;
    } channels[] = { { "57028615", "mp2", 400 }, { "63028615", "eac3", 800 },
        { "69028615", "aac -mpegts_flags latm", 1250 } };
    for (const auto& [frequency, codec, tone] : channels)
        devices.Link("adapter0/" + frequency + ".ts",
            Media(frequency + ".ts",
                QStringLiteral("-f lavfi -i sine=%1:r=48000:d=4 -c:a %2 -muxrate 1M").arg(tone).arg(codec)));
    watching.Player.Options<TDeviceChoice>().DigitalChannel.Set(1);
    watching.Opening->PlayEntry(Devices::Digital);
    EXPECT_TRUE(watching.Sounds(400)) << watching.HeardTone();
    watching.Television.TuneChannel(2);
    EXPECT_TRUE(watching.Sounds(800)) << watching.HeardTone();
    watching.Television.TuneChannel(1);
    EXPECT_TRUE(watching.Sounds(400)) << watching.HeardTone();
    watching.Television.TuneChannel(3);
    EXPECT_TRUE(watching.Sounds(1250)) << watching.HeardTone();
}

TEST(Broadcast, TheClosedCaptionsOfACardAreSubtitles)
{
    Broadcast watching(Devices::Analog);
    EXPECT_TRUE(watching.Until([&] {
        watching.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
        return watching.Subtitles->Shown(0).Text == u"HELLO";
    }));
}

TEST(Broadcast, CardsMayCompressTheirPictures)
{
    const QString red = "-f lavfi -i color=red:s=320x240:r=25:d=4 ";
    const std::pair<const char*, QString> cards[] = { { "MJPG", Media("red.mjpeg", red) },
        { "MPEG", Media("red.ts", red + "-f lavfi -i sine=800:r=48000:d=4 -c:v mpeg2video -c:a mp2 -muxrate 3M") } };
    for (const auto& [format, file] : cards) {
        SCOPED_TRACE(format);
        Broadcast watching(QLatin1StringView {});
        const DeviceFolder devices;
        devices.Write("video0/device.txt", QByteArray("name Card\npictures ") + format + " 320 240 25\n");
        devices.Link("video0/input0." + file.section('.', -1), file);
        watching.Opening->PlayEntry(Devices::Analog);
        EXPECT_TRUE(watching.Shows(Qt::red));
        EXPECT_TRUE(QByteArray(format) == "MJPG" || watching.Sounds(800));
        EXPECT_TRUE(watching.Problems.isEmpty()) << watching.Problems.join(' ').toStdString();
    }
}
