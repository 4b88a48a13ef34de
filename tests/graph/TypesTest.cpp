#include "platform/graph/FilterTable.h"
#include "platform/graph/Formats.h"

#include <gtest/gtest.h>

TEST(Guid, TextBothWays)
{
    const QString text = "{6BC1CFFA-8FC1-4261-AC22-CFB4CC38DB50}";
    EXPECT_EQ(GuidFromText(text), "{6BC1CFFA-8FC1-4261-AC22-CFB4CC38DB50}"_guid);
    EXPECT_EQ(GuidText(*GuidFromText(text.toLower())), text);
    EXPECT_EQ(GuidFromText(u"{00000000-0000-0000-0000-000000000000}"), GUID_NULL);
    EXPECT_FALSE(GuidFromText(u"no identifier"));
    EXPECT_NE(NewGuid(), NewGuid());
}

TEST(Formats, ABlockThatIsTooShortIsNoBlock)
{
    MediaType type = TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, MEDIASUBTYPE_YV12);
    type.Edit<VideoInfoHeader2>()->bmiHeader.biWidth = 720;
    type.Edit<VideoInfoHeader2>()->bmiHeader.biHeight = -576;
    EXPECT_EQ(PictureSizeOf(type), QSize(720, 576));
    EXPECT_EQ(AspectOf(type), QSize(720, 576));
    EXPECT_FALSE(type.As<VideoInfoHeader>());
    type.format.chop(1);
    EXPECT_FALSE(BitmapOf(type));
    EXPECT_EQ(PictureSizeOf(type), QSize());
}

TEST(Formats, MoreThanTwoChannelsNeedTheLongBlock)
{
    const MediaType stereo = SoundType(2, 44100, 16, false);
    EXPECT_EQ(stereo.format.size(), 18);
    EXPECT_EQ(stereo.As<WaveFormat>()->nAvgBytesPerSec, 176400u);
    const MediaType surround = SoundType(6, 48000, 32, true, 0x3F);
    EXPECT_EQ(surround.format.size(), 40);
    EXPECT_EQ(surround.As<WaveFormat>()->wFormatTag, WAVE_FORMAT_EXTENSIBLE);
    EXPECT_EQ(WaveTagOf(surround), WAVE_FORMAT_IEEE_FLOAT);
    EXPECT_EQ(ChannelMaskOf(surround), 0x3Fu);
}

TEST(Formats, ColoursSurviveTheirFlags)
{
    MediaType type = TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, MEDIASUBTYPE_YV12);
    for (const bool isFull : { false, true }) {
        const Colour colour { Colour::Matrix::Bt2020, isFull, isFull ? Colour::Light::Hlg : Colour::Light::Pq };
        type.Edit<VideoInfoHeader2>()->dwControlFlags = ControlFlagsFor(colour);
        EXPECT_EQ(ColourOf(type), colour);
    }
}

TEST(FilterTable, BestMeritFirstAndExactTypesWinATie)
{
    FilterTable table;
    const auto add = [&](uint32_t number, uint32_t merit, TypePair type) {
        RegisteredFilter filter;
        filter.classId.a = number;
        filter.merit = merit;
        filter.pins.push_back({ false, { type } });
        table.Register(std::move(filter));
    };
    const TypePair mp3 { MEDIATYPE_Audio, SubtypeOf(0x55) };
    add(1, MERIT_NORMAL, { MEDIATYPE_Audio, GUID_NULL });
    add(2, MERIT_NORMAL, mp3);
    add(3, MERIT_PREFERRED, { MEDIATYPE_Audio, GUID_NULL });
    add(4, MERIT_DO_NOT_USE, mp3);
    add(5, MERIT_NORMAL, { MEDIATYPE_Video, GUID_NULL });
    std::vector<uint32_t> order;
    for (const auto* filter : table.Matching({ mp3 }))
        order.push_back(filter->classId.a);
    EXPECT_EQ(order, (std::vector<uint32_t> { 3, 2, 1 }));
    table.Alias(Guid { 99, 0, 0, {} }, Guid { 2, 0, 0, {} });
    EXPECT_EQ(table.Find(Guid { 99, 0, 0, {} }), table.Find(Guid { 2, 0, 0, {} }));
}
