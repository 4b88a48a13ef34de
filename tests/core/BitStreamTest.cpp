#include "core/streams/BitStream.h"

#include <gtest/gtest.h>

TEST(BitStream, ReadsAndPeeksAcrossBytes)
{
    TBitStream bits(QByteArrayView("\xA5\xF0\x12\x34\x56\x78\x9A\xBC\xDE\xF1\x80"));
    EXPECT_EQ(bits.ReadBits(4), 0xAu);
    EXPECT_EQ(bits.GetBits(8, true), 0x5Fu);
    EXPECT_EQ(bits.ReadBits(8), 0x5Fu);
    EXPECT_EQ(bits.BytePosition(), 2);
    EXPECT_EQ(bits.ReadBits(64), 0x0123456789ABCDEFu);
    bits.ByteAlign();
    EXPECT_EQ(bits.ReadBits(8), 0x80u);
    EXPECT_FALSE(bits.IsShort());
}

TEST(BitStream, GivesZerosPastItsEndAndSaysSo)
{
    TBitStream bits(QByteArrayView("\xFF\xFF", 1));
    EXPECT_EQ(bits.GetBits(12, true), 0xFF0u);
    EXPECT_FALSE(bits.IsShort());
    EXPECT_EQ(bits.ReadBits(12), 0xFF0u);
    EXPECT_TRUE(bits.IsShort());
    EXPECT_EQ(bits.ReadExpGolomb(), 0u);
}

TEST(BitStream, ReadsExpGolombCodes)
{
    TBitStream bits(QByteArrayView("\xA7\x21\x40")); // 1 010 011 1 00100 00101
    for (const uint32_t value : { 0, 1, 2, 0 })
        EXPECT_EQ(bits.ReadExpGolomb(), value);
    EXPECT_EQ(bits.ReadSignedExpGolomb(), 2);
    EXPECT_EQ(bits.ReadSignedExpGolomb(), -2);
}
