/*
 * Checks how a subtitle track handles captions that are pictures, where a line's Text is the key
 * under which Packed finds the picture's bytes. Adding a picture also settles when an earlier open
 * one ends. The picture data is limited in size, while the lines that refer to it stay.
 */
#include "platform/filters/SubtitleDecoder.h"
#include "tests/subtitles/Document.h"

namespace {

QByteArray Packed(int size, int number)
{
    QImage image(size, size, QImage::Format_Indexed8);
    image.setColorTable({ 0, 0xFFFFFFFF });
    for (int y = 0; y < size; y++) {
        for (int x = 0; x < size; x++)
            image.setPixel(x, y, uint(x * y + number) % 7 % 2);
    }
    return PackPictures({ 0, {}, {}, { 1920, 1080 }, { { { 10, 20, size, size }, image, true } } });
}

} // namespace

TEST(PictureLines, EachLastsUntilTheNextOneOrASeek)
{
    TDocument document;
    TSubtitleTrack& track = document.Track;
    track.InitPictureTrack("eng");
    // Tells pictures apart by their packed bytes: 0 for none, 1 for the pattern of Packed(20, 1),
    // 2 for anything else.
    const auto numberAt = [&](int ms) {
        const QByteArray packed = track.Packed->Find(track.GetCaptionsAt(ms * int64_t(millisecond)).Text);
        return packed.isEmpty() ? 0 : packed == Packed(20, 1) ? 1 : 2;
    };
    track.AddPictures(Packed(20, 1), 10'000, -1);
    EXPECT_EQ(numberAt(100'000), 1);
    track.AddPictures(Packed(20, 2), 30'000, 32'000);
    track.AddPictures(Packed(20, 1), 10'000, -1); // again, as after a seek
    EXPECT_EQ(numberAt(29'000), 1);
    EXPECT_EQ(numberAt(31'000), 2);
    EXPECT_EQ(numberAt(33'000), 0);

    track.EndOpenPicture();
    // The picture from 10'000 is cut about ten seconds after its start.
    EXPECT_EQ(numberAt(19'000), 1);
    EXPECT_EQ(numberAt(21'000), 0) << "nobody has seen how long it lasts";
    // Empty data ends the open picture at 14'000 and adds no line of its own.
    track.AddPictures({}, 14'000, -1);
    EXPECT_EQ(numberAt(15'000), 0);
    EXPECT_EQ(track.Classes[0].Lines.size(), 2u);
}

TEST(PictureLines, OfALongFilmOnlyTheLatestAreKept)
{
    TDocument document;
    TSubtitleTrack& track = document.Track;
    track.InitPictureTrack("eng");
    const QByteArray one = Packed(200, 0);
    // Enough pictures for about 10 MiB, so the middle one must already have been dropped.
    const int count = int((10 << 20) / one.size());
    for (int i = 0; i < count; i++)
        track.AddPictures(one, i * 1000, -1);
    const auto& lines = track.Classes[0].Lines;
    ASSERT_EQ(std::ssize(lines), count);
    EXPECT_TRUE(track.Packed->Find(lines[size_t(count / 2)].Text).isEmpty());
    track.AddPictures(one, 0, 500); // as after a seek back
    EXPECT_EQ(track.Packed->Find(lines.front().Text), one);
    const ShownSubtitle last = UnpackPictures(track.Packed->Find(lines.back().Text));
    ASSERT_EQ(last.pictures.size(), 1u);
    EXPECT_EQ(last.pictures[0].place, QRect(10, 20, 200, 200));
    EXPECT_TRUE(last.pictures[0].isForced);
}
