#include "platform/graph/Sample.h"

#include <gtest/gtest.h>

#include <cstring>
#include <thread>

namespace {

struct Bytes : SampleSource {
    std::vector<std::byte> all;
};

// Two planes: 3 x 2 bytes in rows of 5, and 2 x 1 bytes.
SamplePlanes TwoPlanes()
{
    auto bytes = std::make_shared<Bytes>();
    for (const char c : std::string_view("abc..def..xy"))
        bytes->all.push_back(std::byte(c));
    SamplePlanes planes;
    planes.plane[0] = { bytes->all.data(), 5, 3, 2 };
    planes.plane[1] = { bytes->all.data() + 10, 2, 2, 1 };
    planes.source = std::move(bytes);
    return planes;
}

} // namespace

TEST(Sample, BytesThatLieElsewhereAreGatheredWhenAskedFor)
{
    const auto pool = std::make_shared<Allocator>(1, 0);
    pool->Open();
    SampleRef sample = pool->Get();
    std::weak_ptr<const SampleSource> source;
    {
        auto planes = TwoPlanes();
        source = planes.source;
        sample->SetPlanes(std::move(planes));
    }
    EXPECT_EQ(sample->Length(), 8u);
    EXPECT_TRUE(sample->Planes());
    EXPECT_EQ(std::memcmp(sample->Data().data(), "abcdefxy", 8), 0);
    EXPECT_FALSE(sample->Planes()); // from now on it is one's own to write in
    EXPECT_TRUE(source.expired());

    // The next user finds nothing of it.
    sample->start = 5;
    sample.reset();
    sample = pool->Get(100);
    EXPECT_EQ(sample->Length(), 0u);
    EXPECT_FALSE(sample->start);
    EXPECT_GE(sample->Buffer().size(), 100u);
}

TEST(Allocator, WaitsForABufferUntilItIsClosed)
{
    const auto pool = std::make_shared<Allocator>(2, 16);
    EXPECT_FALSE(pool->Get()); // not open yet
    pool->Open();
    SampleRef first = pool->Get();
    const SampleRef second = pool->Get();
    std::atomic<int> got { 0 };
    std::thread waiting([&] {
        got += pool->Get() != nullptr; // gets the first one back
        got += pool->Get() != nullptr;
        const SampleRef kept = pool->Get();
        const SampleRef beyond = pool->Get(); // both are taken: waits for the close
        got += beyond == nullptr;
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(got, 0);
    first.reset();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(got, 2);
    pool->Close();
    waiting.join();
    EXPECT_EQ(got, 3);
}

TEST(Allocator, AWishStandsUntilItIsMet)
{
    const auto pool = std::make_shared<Allocator>(1, 0);
    MediaType wished;
    wished.sampleSize = 7;
    pool->Want(std::make_shared<const MediaType>(wished));
    pool->Sent({});
    ASSERT_TRUE(pool->Wanted());
    EXPECT_EQ(*pool->Wanted(), wished);
    pool->Sent(wished);
    EXPECT_FALSE(pool->Wanted());
}
