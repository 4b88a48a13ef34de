#include "core/EqualizerBands.h"

#include <gtest/gtest.h>

TEST(EqualizerBands, ANewRevisionComesWithItsTables)
{
    const unsigned before = EqualizerRevision();
    ApplyEqualizerBands({ 100, -50 });
    const TEqualizerTables tables = CurrentEqualizer();
    EXPECT_NE(tables.Revision, before);
    EXPECT_EQ(tables.Revision, EqualizerRevision());
    EXPECT_FLOAT_EQ(tables.DmoGain[0], 10);
    EXPECT_FLOAT_EQ(tables.FftGain[1], -30);
    EXPECT_FLOAT_EQ(tables.FftGain[9], 0);
}
