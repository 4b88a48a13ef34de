#include "filterbase/graph/OutputQueue.h"

#include "filterbase/graph/ThreadedSource.h"
#include "platform/graph/FilterGraph.h"

#include <gtest/gtest.h>

namespace {

MediaType SomeType()
{
    MediaType type;
    type.major = "{6BC1CFFA-8FC1-4261-AC22-CFB4CC38DB50}"_guid;
    return type;
}

class TPlainOutput : public OutputPin {
public:
    using OutputPin::OutputPin;
    std::vector<MediaType> Types() const override { return { SomeType() }; }
};

// Writes down what arrives, and may keep a sample waiting.
class TNotingInput : public InputPin {
public:
    using InputPin::InputPin;
    bool Accepts(const MediaType&) const override { return true; }
    Result Receive(SampleRef sample) override
    {
        std::unique_lock hold(lock);
        notes += std::to_string(sample->Length()) + " ";
        isIn = true;
        changed.notify_all();
        changed.wait(hold, [this] { return !isClosed; });
        isIn = false;
        return IsFlushing() ? S_FALSE : answer;
    }
    Result EndOfStream() override
    {
        notes += "end ";
        return S_OK;
    }
    void NewSegment(Time start, Time stop, double) override
    {
        notes += "[" + std::to_string(start) + "," + std::to_string(stop) + "] ";
    }
    void BeginFlush() override
    {
        InputPin::BeginFlush();
        SetClosed(false);
    }
    void SetClosed(bool value)
    {
        std::lock_guard hold(lock);
        isClosed = value;
        changed.notify_all();
    }
    void WaitForSample()
    {
        std::unique_lock hold(lock);
        changed.wait(hold, [this] { return isIn; });
    }

    std::string notes;
    Result answer = S_OK;

private:
    std::mutex lock;
    std::condition_variable changed;
    bool isClosed = false, isIn = false;
};

template <class Kind> struct TOnePin : Filter {
    Kind pin { *this, "Pin" };
    std::vector<Pin*> Pins() override { return { &pin }; }
};

class OutputQueue : public testing::Test {
protected:
    OutputQueue()
    {
        (void)graph.Add(above, "Above");
        (void)graph.Add(below, "Below");
        EXPECT_EQ(graph.ConnectDirect(above->pin, below->pin), S_OK);
        EXPECT_EQ(above->pin.Activate(), S_OK);
        queue.emplace(above->pin);
    }

    Result Send(size_t length)
    {
        SampleRef sample = above->pin.GetBuffer();
        sample->SetLength(length);
        return queue->Receive(std::move(sample));
    }

    // Hangs when the queue has kept a sample.
    void ExpectAllBuffersFree()
    {
        std::vector<SampleRef> samples;
        for (int i = 0; i < above->pin.Pool()->Count(); i++)
            samples.push_back(above->pin.GetBuffer());
    }

    FilterGraph graph;
    std::shared_ptr<TOnePin<TPlainOutput>> above = std::make_shared<TOnePin<TPlainOutput>>();
    std::shared_ptr<TOnePin<TNotingInput>> below = std::make_shared<TOnePin<TNotingInput>>();
    std::optional<TOutputQueue> queue;
};

} // namespace

TEST_F(OutputQueue, KeepsTheOrder)
{
    below->pin.SetClosed(true);
    EXPECT_EQ(Send(1), S_OK);
    EXPECT_EQ(Send(2), S_OK);
    EXPECT_EQ(queue->NewSegment(7, 8, 1), S_OK);
    EXPECT_EQ(Send(3), S_OK);
    EXPECT_EQ(queue->EOS(), S_OK);
    EXPECT_FALSE(queue->IsIdle());
    below->pin.SetClosed(false);
    queue->WaitUntilIdle();
    EXPECT_EQ(below->pin.notes, "1 2 [7,8] 3 end ");
}

TEST_F(OutputQueue, KeepsTheFirstRefusal)
{
    below->pin.answer = E_FAIL;
    EXPECT_EQ(Send(1), S_OK);
    queue->WaitUntilIdle();
    EXPECT_EQ(Send(2), E_FAIL);
    EXPECT_EQ(queue->NewSegment(7, 8, 1), E_FAIL);
    EXPECT_EQ(queue->EOS(), E_FAIL);
    below->pin.answer = S_OK;
    queue->EndFlush(); // no flush has begun
    EXPECT_EQ(Send(3), E_FAIL);
    queue->Reset();
    EXPECT_EQ(Send(4), S_OK);
    queue->WaitUntilIdle();
    EXPECT_EQ(below->pin.notes, "1 4 ");
}

TEST_F(OutputQueue, FlushesWhatWaits)
{
    below->pin.SetClosed(true);
    for (const size_t length : { 1, 2, 3 })
        EXPECT_EQ(Send(length), S_OK);
    below->pin.WaitForSample();
    queue->BeginFlush();
    EXPECT_EQ(Send(4), S_FALSE);
    queue->EndFlush();
    ExpectAllBuffersFree();
    EXPECT_EQ(Send(5), S_OK);
    queue->WaitUntilIdle();
    EXPECT_EQ(below->pin.notes, "1 5 ");
}

TEST_F(OutputQueue, GoesWithSamplesWaiting)
{
    below->pin.SetClosed(true);
    for (const size_t length : { 1, 2, 3 })
        EXPECT_EQ(Send(length), S_OK);
    below->pin.WaitForSample();
    below->pin.answer = S_FALSE; // as one that was stopped
    below->pin.SetClosed(false);
    queue.reset();
    ExpectAllBuffersFree();
    EXPECT_EQ(below->pin.notes, "1 ");
}
