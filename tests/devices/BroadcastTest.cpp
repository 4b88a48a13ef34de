// Cards that send MPEG already: one a transport stream, another a programme's.
#include "platform/devices/StreamDemultiplexer.h"
#include "platform/devices/VideoSource.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "tests/standins/DeviceFolder.h"

namespace {

// Takes whatever it is given and notes whether the latest sample came before it was due. Both
// fields are atomic because the test polls them while samples arrive.
struct Sink : RendererFilter {
    bool AcceptsInput(const MediaType&) const override { return true; }
    bool IsReady() const override { return true; }
    Result Receive(SampleRef sample) override
    {
        // A sample without a start counts as 0, which is late as soon as the graph's position has
        // passed it.
        const Time due = sample->start.value_or(0) - Graph()->Position();
        isInTime = due > 0 && due < 2 * second;
        count++;
        return S_OK;
    }
    std::atomic<int> count = 0;
    std::atomic<bool> isInTime = false;
};

} // namespace

TEST(StreamDemultiplexer, TakesApartWhatCardsSend)
{
    // The text in about is added to device.txt, so that the second card sends a programme stream
    // in place of a transport stream.
    const struct {
        const char *about, *file, *format;
        Guid type;
    } cards[] = { { "", "input0.ts", "mpegts", MEDIASUBTYPE_MPEG2_TRANSPORT },
        { "stream program\n", "input0.mpg", "vob", MEDIASUBTYPE_MPEG2_PROGRAM } };
    for (const auto& card : cards) {
        SCOPED_TRACE(card.format);
        // Made anew in each round, so that the second card doesn't find the first one's files.
        const DeviceFolder devices;
        devices.Write("video0/device.txt", QByteArray("name Card\npictures MPEG 64 48 25\n") + card.about);
        devices.Link(QStringLiteral("video0/") + card.file,
            Media(card.file,
                QStringLiteral("-f lavfi -i testsrc=s=320x240:r=25:d=5 -f lavfi -i sine=r=48000:d=5 -c:v mpeg2video "
                               "-c:a mp2 -f ")
                    + card.format));
        FilterGraph graph;
        const auto source = VideoSource::Open("/dev/video0");
        ASSERT_TRUE(source && source->Apply());
        EXPECT_EQ(OutputsOf(*source).front()->Types().front().subtype, card.type);
        const auto demultiplexer = std::make_shared<StreamDemultiplexer>();
        const auto pictures = std::make_shared<Sink>(), sound = std::make_shared<Sink>();
        for (const std::shared_ptr<Filter>& filter :
            std::initializer_list<std::shared_ptr<Filter>> { source, demultiplexer, pictures, sound })
            (void)graph.Add(filter, "Filter");
        ASSERT_EQ(graph.ConnectDirect(*OutputsOf(*source).front(), demultiplexer->Input()), S_OK);
        // One limit of ten seconds for finding the streams and for playing them, so that a failure
        // ends the test instead of hanging it.
        const Time end = MachineTime() + 10 * second;
        // The graph doesn't run yet, so the packets are fetched by hand and passed on. The answer
        // says whether to go on; a read without a packet is no reason to stop, only a lost card or
        // the deadline is.
        demultiplexer->Identify([&] {
            bool isGone = false;
            if (const PacketPtr packet = source->ReadNow(isGone))
                demultiplexer->Take({ reinterpret_cast<const std::byte*>(packet->data), size_t(packet->size) }, false);
            return !isGone && MachineTime() < end;
        });
        // Asked for only after Identify, which has to see the stream before the outputs can be
        // known.
        const auto outputs = OutputsOf(*demultiplexer);
        EXPECT_EQ(outputs.front()->Types().front().major, MEDIATYPE_Video);
        ASSERT_EQ(graph.ConnectDirect(*outputs.front(), pictures->Input()), S_OK);
        // Both sinks must be connected before the graph runs, or their counts would stay at zero.
        ASSERT_EQ(graph.ConnectDirect(*demultiplexer->Sound(), sound->Input()), S_OK);
        (void)graph.Run();
        // Fifty pictures are two seconds at 25 a second, well within the five that the file has.
        while (MachineTime() < end && (pictures->count < 50 || sound->count < 50))
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        EXPECT_GE(pictures->count, 50);
        EXPECT_GE(sound->count, 50);
        EXPECT_TRUE(pictures->isInTime && sound->isInTime);
    }
}
