/*
 * Joins three copies of a film that have lost their index, and checks where the second and third
 * begin in the common time. Four seconds of a still picture are followed by four of noise, so the
 * data rate at the start says little about the length.
 */
#include "sources/avi/AVIMediaSource.h"

#include "platform/text/Files.h"
#include "tests/Media.h"

// Their lengths can't be guessed from their first bytes: a picture at rest takes fewer.
TEST(AVIMediaSource, JoinsFilesWithoutAnIndexWhereTheyEnd)
{
    const QByteArray film = *ReadFile(Media("uneven.avi",
        "-f lavfi -i color=s=320x240:r=25:d=4 -f lavfi -i 'color=s=320x240:r=25:d=4,noise=alls=90:allf=t' "
        "-f lavfi -i sine=d=8 -filter_complex '[0][1]concat' -c:v mpeg4 -q:v 2 -c:a libmp3lame"));
    TFilterContext context;
    for (const char* name : { "/part 1.avi", "/part 2.avi", "/part 3.avi" }) {
        context.JoinedParts += Folder() + name;
        // Cutting at the last idx1 drops the index and keeps the pictures and sound before it.
        ASSERT_TRUE(WriteFile(context.JoinedParts.back(), film.first(film.lastIndexOf("idx1"))));
    }
    TAVIMediaSource source(context);
    ASSERT_EQ(source.Load(context.JoinedParts[0]), S_OK);
    ASSERT_EQ(source.GetFileList(), context.JoinedParts);
    EXPECT_NEAR(double(source.GetFileStartTime(1)), 8 * second, 0.1 * second);
    EXPECT_NEAR(double(source.GetFileStartTime(2)), 16 * second, 0.2 * second);
}
