#include "RisingSource.h"

#include "filterbase/graph/GraphTools.h"
#include "filterbase/graph/OutputQueue.h"
#include "platform/filters/SoundRenderer.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

namespace {

// Notes what it is told to change.
class TNotingPin : public TRisingPin {
public:
    using TRisingPin::TRisingPin;
    std::string changes;

protected:
    Result ChangeStart() override
    {
        changes += "start ";
        return S_OK;
    }
    Result ChangeStop() override
    {
        changes += "stop ";
        return S_FALSE;
    }
};

// The same sound by way of a queue.
class TQueuedPin : public TRisingPin {
public:
    using TRisingPin::TRisingPin;
    Result Connected() override
    {
        queue.emplace(*this);
        return S_OK;
    }
    void Disconnected() override { queue.reset(); }
    void Deactivate() override
    {
        TRisingPin::Deactivate();
        queue->Reset();
    }
    Result Deliver(SampleRef sample) override { return queue->Receive(std::move(sample)); }
    Result DeliverEndOfStream() override { return queue->EOS(); }
    void DeliverNewSegment(Time start, Time stop, double rate) override { (void)queue->NewSegment(start, stop, rate); }
    void DeliverBeginFlush() override { queue->BeginFlush(); }
    void DeliverEndFlush() override { queue->EndFlush(); }

private:
    std::optional<TOutputQueue> queue;
};

} // namespace

TEST(SeekingPin, TakesPositionsByTheirFlags)
{
    const auto source = std::make_shared<TRisingSource<TNotingPin>>();
    TNotingPin& pin = *source->Output;
    constexpr uint32_t absolute = AM_SEEKING_AbsolutePositioning, relative = AM_SEEKING_RelativePositioning,
                       incremental = AM_SEEKING_IncrementalPositioning;
    const struct {
        Time current;
        uint32_t currentFlags;
        Time stop;
        uint32_t stopFlags;
        Result result;
        const char* changes;
        Time newStart, newStop; // one after the other, from 0 and 5
    } steps[] = {
        { 2, absolute, 9, 0, S_OK, "start ", 2, 5 },
        { 9, 0, 4, absolute, S_FALSE, "stop ", 2, 4 },
        { 20, absolute | AM_SEEKING_SeekToKeyFrame, 30, absolute, S_OK, "stop start ", 20, 30 },
        { -5, relative, 10, incremental, S_OK, "stop start ", 15, 25 },
        { 9, 0, -3, relative, S_FALSE, "stop ", 15, 22 },
        { 1, absolute, 1, absolute | AM_SEEKING_ReturnTime, E_INVALIDARG, "", 15, 22 },
        { 1, incremental, 1, absolute, E_INVALIDARG, "", 15, 22 },
        { 1, AM_SEEKING_SeekToKeyFrame, 1, 0, E_INVALIDARG, "", 15, 22 },
        { 1, 0, 1, 0, S_OK, "", 15, 22 },
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(&step - steps);
        Time current = step.current, stop = step.stop;
        pin.changes.clear();
        EXPECT_EQ(pin.SetPositions(&current, step.currentFlags, &stop, step.stopFlags), step.result);
        EXPECT_EQ(pin.changes, step.changes);
        EXPECT_EQ(current, step.current);
        EXPECT_EQ(pin.GetPositions(current, stop), S_OK);
        EXPECT_EQ(current, step.newStart);
        EXPECT_EQ(stop == risingLength ? 5 : stop, step.newStop);
    }
    EXPECT_EQ(pin.SetPositions(nullptr, absolute, nullptr, 0), E_POINTER);
    EXPECT_EQ(pin.SetRate(0), E_INVALIDARG);
}

// Plays into a file, on a clock that the test turns.
template <class Kind> class SourceInGraph : public testing::Test {
protected:
    SourceInGraph()
    {
        SetTestTime(origin);
        renderer->SetDevice(device);
        (void)graph->Add(source, "Rising");
        (void)graph->Add(renderer, "Sound");
        EXPECT_TRUE(ConnectFiltersDirect(*graph, *source, *renderer));
    }
    ~SourceInGraph() override
    {
        graph.reset();
        CloseSoundDevice(device);
        EndTestTime();
    }

    void PlayUntil(double seconds)
    {
        EXPECT_TRUE(graph->Settle());
        for (; now < seconds - 0.001; now += 0.05) {
            SetTestTime(origin + Time((now + 0.05) * second));
            SettleSound();
        }
    }

    // Which moment of the source was heard then.
    double HeardAt(double seconds)
    {
        constexpr qint64 headerBytes = 44;
        QFile file(folder.filePath("heard.wav"));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        file.seek(headerBytes + qint64(std::lround(seconds * risingRate)) * 8);
        const QByteArray bytes = file.read(4);
        float value = -1;
        if (bytes.size() == sizeof value)
            std::memcpy(&value, bytes.constData(), sizeof value);
        return value / risePerSecond;
    }

    static constexpr Time origin = 1000 * second;
    static constexpr double lead = 0.06; // from the command to the first sound
    QTemporaryDir folder;
    const QString device = "file:" + folder.filePath("heard.wav");
    const std::shared_ptr<TRisingSource<Kind>> source = std::make_shared<TRisingSource<Kind>>();
    const std::shared_ptr<SoundRenderer> renderer = std::make_shared<SoundRenderer>();
    std::unique_ptr<FilterGraph> graph = std::make_unique<FilterGraph>();
    double now = 0;
};
using PinKinds = testing::Types<TRisingPin, TQueuedPin>;
TYPED_TEST_SUITE(SourceInGraph, PinKinds);

TYPED_TEST(SourceInGraph, PlaysSeeksStopsAndEnds)
{
    (void)this->graph->Run();
    this->PlayUntil(1);
    (void)this->graph->Seek(3 * second);
    this->PlayUntil(2);
    (void)this->graph->Stop();
    this->PlayUntil(2.5);
    (void)this->graph->Run(); // goes on where it was, at 3.94
    this->PlayUntil(3);
    EXPECT_FALSE(this->graph->NextEvent());
    this->PlayUntil(4);
    std::optional<GraphEvent> event;
    for (int i = 0; i < 1000 && (!event || event->code == EC_SOUND_ENDING); i++) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        event = this->graph->NextEvent();
    }
    ASSERT_TRUE(event);
    EXPECT_EQ(event->code, EC_COMPLETE);
    EXPECT_EQ(this->graph->Position(), risingLength);

    constexpr double nearly = 0.002;
    EXPECT_NEAR(this->HeardAt(0.5), 0.5 - this->lead, nearly);
    EXPECT_NEAR(this->HeardAt(1.1), 3.1 - this->lead, nearly);
    EXPECT_NEAR(this->HeardAt(1.9), 3.9 - this->lead, nearly);
    EXPECT_NEAR(this->HeardAt(2.3), 0, nearly);
    EXPECT_NEAR(this->HeardAt(2.7), 4.2 - 2 * this->lead, nearly);
    EXPECT_NEAR(this->HeardAt(3.5), 5.0 - 2 * this->lead, nearly);
    EXPECT_NEAR(this->HeardAt(3.7), 0, nearly);
}

TYPED_TEST(SourceInGraph, BeginsAnewWhenSentToBeforeItsStart)
{
    (void)this->graph->Run();
    this->PlayUntil(1);
    (void)this->graph->Seek(-30 * second);
    ASSERT_TRUE(this->graph->Settle(5 * second));
    const Time position = this->graph->Position();
    EXPECT_TRUE(position >= 0 && position < second) << position;
}
