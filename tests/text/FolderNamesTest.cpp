#include "platform/text/FolderNames.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <unistd.h>

// Whoever looks at the entries of a folder waits for the mount that hangs among them.
TEST(FolderNames, AreFoundWithoutTouchingWhatTheyName)
{
    const QTemporaryDir place;
    const QString folder = place.path() + '/';
    ASSERT_TRUE(MakeFolders(folder + "b10") && WriteFile(folder + NameFromNative("B9\xE9"), ""));
    ASSERT_EQ(symlink("b10", NativeName(folder + "c")), 0);
    ASSERT_EQ(symlink("nowhere", NativeName(folder + "d")), 0);

    const auto names = NamesIn(place.path());
    ASSERT_EQ(names.size(), 4u);
    const struct {
        const char* Name;
        FolderName::TKind Kind;
        bool IsFolder;
    } expected[] = { { "B9\xE9", FolderName::File, false }, { "b10", FolderName::Folder, true },
        { "c", FolderName::Unknown, true }, { "d", FolderName::Unknown, false } };
    for (size_t i = 0; i < names.size(); i++) {
        EXPECT_EQ(names[i].Name, folder + NameFromNative(expected[i].Name));
        EXPECT_EQ(names[i].Kind, expected[i].Kind) << i;
        EXPECT_EQ(names[i].IsFolder(), expected[i].IsFolder) << i;
    }
    EXPECT_TRUE(NamesIn(folder + "missing").empty());
}
