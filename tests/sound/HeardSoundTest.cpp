#include "platform/sound/HeardSound.h"

#include <gtest/gtest.h>

namespace {

constexpr int rate = 48000, pieceFrames = rate / 10;
constexpr Time piece = 100 * millisecond;

void Put(HeardSoundStore& store, float value, Time heardAt)
{
    store.Put(std::vector<float>(size_t(pieceFrames) * 2, value), rate, heardAt);
}

} // namespace

TEST(HeardSound, GivesWhatIsHeardAtATime)
{
    HeardSoundStore store;
    EXPECT_TRUE(store.At(5 * second, 100).Samples.empty());
    for (int i = 0; i < 30; ++i) // more than is kept, read by a clock that isn't exact
        Put(store, float(i), 5 * second + i * piece + i % 3 * millisecond);

    const HeardSound heard = store.At(5 * second + 27 * piece + piece / 2, pieceFrames);
    EXPECT_EQ(heard.Rate, rate);
    ASSERT_EQ(heard.Samples.size(), size_t(pieceFrames) * 2);
    EXPECT_EQ(heard.Samples.front(), 27);
    EXPECT_EQ(heard.Samples.back(), 28);

    // Past the end: the latest, for a moment.
    EXPECT_EQ(store.At(5 * second + 30 * piece + 10 * millisecond, 100).Samples.front(), 29);
    EXPECT_TRUE(store.At(6 * second + 30 * piece, 100).Samples.empty());
}

TEST(HeardSound, IsReplacedByWhatIsMixedAnew)
{
    HeardSoundStore store;
    for (int i = 0; i < 5; ++i)
        Put(store, 1, i * piece);
    Put(store, 2, 2 * piece);
    EXPECT_EQ(store.At(piece + piece / 2, 10).Samples.front(), 1);
    EXPECT_EQ(store.At(2 * piece + piece / 2, 10).Samples.front(), 2);
    EXPECT_TRUE(store.At(4 * piece + piece / 2, 10).Samples.empty());
}
