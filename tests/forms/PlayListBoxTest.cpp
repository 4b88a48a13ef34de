#include "forms/playlist/PlayListBox.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"
#include "tests/FreshMachine.h"

#include <QDialog>

#include <gtest/gtest.h>

// The mark goes along with what plays, unless a person has marked something else.
TEST(PlayListBox, IsInUseOnceSomethingElseThanWhatPlaysIsMarked)
{
    TPlayList list;
    TPlayListOptions options;
    TPlayListBox box(nullptr, list, options);
    box.resize(200, 200);
    box.show();
    box.activateWindow();
    box.setFocus();
    ASSERT_TRUE(Until([&] { return box.hasFocus(); }));
    for (const char* name : { "/0", "/1", "/2" })
        list.AddEntry({ name });
    list.RememberPlayedFile("/1");
    list.SelectRow(1);
    EXPECT_FALSE(list.IsInUse());
    list.Select({ 1, 2 });
    EXPECT_TRUE(list.IsInUse());
    list.SelectRow(0);
    EXPECT_TRUE(list.IsInUse());

    list.SelectRow(1);
    QDialog renaming(&box);
    renaming.open();
    ASSERT_TRUE(Until([&] { return !box.hasFocus(); }));
    EXPECT_TRUE(list.IsInUse());
    renaming.close();
    QWidget film;
    QDialog settings(&film);
    settings.open();
    EXPECT_FALSE(list.IsInUse());
}

// Of rows that are only drawn, a screen reader knows nothing but what the box is called.
TEST(PlayListBox, IsCalledLikeTheRowWithTheMark)
{
    TPlayList list;
    TPlayListOptions options;
    TPlayListBox box(nullptr, list, options);
    for (const char* name : { "/one.mp3", "/two.mp3" })
        list.AddEntry({ name });
    list.SelectRow(1);
    box.ListChanged();
    EXPECT_EQ(box.accessibleName(), "2. two.mp3");
}
