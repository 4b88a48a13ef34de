/*
 * Loads a Matroska file with four tracks of the same sound and checks that the splitter's Info
 * gives them names a menu can show.
 */
#include "demux/splitter/MultiSplitter.h"

#include "filterbase/BuiltInFilters.h"
#include "tests/demux/BoxedMedia.h"

namespace {

// A menu has nothing else to tell them apart.
TEST(TrackNames, TellTracksOfTheSameKindApart)
{
    const auto splitter = std::make_shared<TMultiSplitter>(CLSID_MatroskaParser);
    // Each "-map 0" adds the same sine again: the first two tracks differ in nothing, the third in
    // its language, the fourth in its title.
    const QString sounds =
        "-map 0 -map 0 -map 0 -map 0 -c:a ac3 -metadata:s:a:2 language=kor -metadata:s:a:3 title=Talk";
    ASSERT_EQ(splitter->Load(Media("alike.mka", "-f lavfi -i sine=d=1 " + sounds)), S_OK);
    QStringList names;
    for (int i = 0; i < splitter->Count(); i++) {
        IAMStreamSelect::Stream stream;
        (void)splitter->Info(i, stream);
        names += stream.name;
    }
    ASSERT_EQ(names.size(), 4);
    EXPECT_EQ(names[1], names[0] + " 2");
    EXPECT_EQ(names[2], names[0]); // which its language follows
    EXPECT_EQ(names[3], "Audio/Talk");
}

} // namespace
