#include "platform/devices/VideoSource.h"
#include "platform/devices/Devices.h"
#include "tests/filters/Tools.h"
#include "tests/standins/DeviceFolder.h"

#include <fcntl.h>
#include <linux/videodev2.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace {

class PictureRecorder : public Recorder {
public:
    PictureRecorder()
        : Recorder(MEDIATYPE_Video, true)
    {
    }
    bool Shows(int brightness) const
    {
        for (int i = 0; i < 1000; i++) {
            if (const auto notes = Notes(); !notes.empty() && notes.back().brightness == brightness)
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        return false;
    }

private:
    bool AcceptsInput(const MediaType& type) const override { return type.subtype == MEDIASUBTYPE_YUY2; }
};

struct Watching {
    explicit Watching(const QString& path)
        : source(VideoSource::Open(path))
    {
        if (!source || !source->Apply())
            return;
        (void)graph.Add(source, "Source");
        (void)graph.Add(pictures, "Pictures");
        isWired = Succeeded(graph.Connect(*OutputsOf(*source).front(), pictures->Input()));
        (void)graph.Run();
    }
    FilterGraph graph;
    std::shared_ptr<PictureRecorder> pictures = std::make_shared<PictureRecorder>();
    std::shared_ptr<VideoSource> source;
    bool isWired = false;
};

const QByteArray card = "name Card\npictures YUYV 64 48 25\ninput tuner Television\ninput composite Composite\n"
                        "sound Television\nsound Line\nstandard NTSC_M\nstandard PAL_B\n";

int SoundSocketOf(const char* device)
{
    const int file = open(device, O_RDWR);
    v4l2_audio sound {};
    const int result = ioctl(file, VIDIOC_G_AUDIO, &sound);
    close(file);
    return result < 0 ? result : int(sound.index);
}

} // namespace

TEST(VideoSource, ACardShowsItsChannelsAndSockets)
{
    const DeviceFolder devices;
    devices.Write("video0/device.txt", card);
    devices.Write("video0/175250.yuv", DeviceFolder::Pictures({ 70 }));
    devices.Write("video0/199250.yuv", DeviceFolder::Pictures({ 110 }));
    devices.Write("video0/input1.yuv", DeviceFolder::Pictures({ 200 }));
    Watching watching("/dev/video0");
    ASSERT_TRUE(watching.isWired);
    VideoSource& source = *watching.source;
    EXPECT_TRUE(watching.pictures->Shows(16));
    source.PutChannel(7);
    EXPECT_TRUE(watching.pictures->Shows(70));
    source.PutChannel(11);
    EXPECT_TRUE(watching.pictures->Shows(110));
    const std::vector<int> sockets { IAMCrossbar::VideoTuner, IAMCrossbar::Composite, IAMCrossbar::AudioTuner,
        IAMCrossbar::AudioLine };
    ASSERT_EQ(source.Inputs(), sockets);
    source.Route(1, 3);
    source.Route(0, 1);
    EXPECT_TRUE(watching.pictures->Shows(200));
    EXPECT_EQ(SoundSocketOf("/dev/video0"), 1);
    source.Route(0, 0);
    EXPECT_TRUE(watching.pictures->Shows(110));
    std::vector<int> found;
    for (int channel = 5; channel <= 12; channel++) {
        if (source.TuneTo(channel, {}))
            found.push_back(channel);
    }
    EXPECT_EQ(found, (std::vector { 7, 11 }));
}
