/*
 * Pins down what callers of a text list rely on: when it reports a change, what happens beyond its
 * ends, where a text is cut into items, and how sorting and finding compare. The tests share no
 * state, since each builds its own list. Texts reads a list out through Get, so that a whole order
 * can be compared at once.
 */
#include "core/texts/TextList.h"

#include <gtest/gtest.h>

namespace {

QStringList Texts(const TTextList& list)
{
    QStringList texts;
    for (int i = 0; i < list.GetCount(); i++)
        texts += list.Get(i);
    return texts;
}

} // namespace

TEST(TextList, SaysWhenItChanges)
{
    TTextList list;
    int changes = 0;
    list.OnChange = [&] { changes++; };
    list.Add("a");
    list.AddWithData("b", 5);
    list.PutData(0, 1);
    // One report for three calls: not every way to add or alter an item calls OnChange.
    EXPECT_EQ(changes, 1);
    list.BeginUpdate();
    list.Assign(QStringList { "c", "d" });
    list.Delete(0);
    // Between BeginUpdate and EndUpdate nothing is reported; EndUpdate then makes one report of
    // both changes.
    EXPECT_EQ(changes, 1);
    list.EndUpdate();
    EXPECT_EQ(changes, 2);
    list.EndUpdate(); // one too many does no harm
    list.Clear();
    EXPECT_EQ(changes, 3);
}

TEST(TextList, OutsideTheListThereIsNothing)
{
    TTextList list;
    list.Put(0, "x");
    list.PutObject(-1, nullptr);
    list.Delete(3);
    EXPECT_EQ(list.Get(0), "");
    EXPECT_EQ(list.GetData(-1), 0);
    // Reading, putting and deleting outside pass silently, but inserting and exchanging throw.
    EXPECT_THROW(list.InsertWithData(1, "x", 0), std::out_of_range);
    EXPECT_THROW(list.Exchange(0, 1), std::out_of_range);
}

TEST(TextList, ItemsEndAtACarriageReturn)
{
    TTextList list;
    list.SetText(u"a\r\nb\r\rc\r");
    // Just \r ends an item: \n stays in the text, two \r enclose an empty item, and a final \r
    // opens no further one.
    EXPECT_EQ(Texts(list), QStringList({ "a", "\nb", "", "c" }));
    list.SetText(u"a\r\0b");
    // Nothing behind the zero character becomes an item.
    EXPECT_EQ(Texts(list), QStringList("a"));
    list.SetText(u"");
    EXPECT_EQ(list.GetCount(), 0);
}

TEST(TextList, SortsByEveryKeyAndKeepsEqualItemsInOrder)
{
    TTextList list;
    list.Assign(QStringList { "/b/10 y", "/a/2 X", "/c/2 x" });
    list.PutValue(0, "a");
    list.PutValue(1, "b2");
    list.PutValue(2, "b10");
    const struct {
        TTextList::TSortMode mode;
        QStringList texts;
    } cases[] = {
        { TTextList::ByFileName, { "/a/2 X", "/c/2 x", "/b/10 y" } },
        { TTextList::ByTextDown, { "/c/2 x", "/b/10 y", "/a/2 X" } },
        { TTextList::ByFileNameDown, { "/b/10 y", "/c/2 x", "/a/2 X" } },
        { TTextList::ByValue, { "/b/10 y", "/a/2 X", "/c/2 x" } },
        { TTextList::ByValueDown, { "/c/2 x", "/a/2 X", "/b/10 y" } },
        { TTextList::ByText, { "/a/2 X", "/b/10 y", "/c/2 x" } },
    };
    // The cases build on each other, as each sort starts from the order the last one left. "2 X"
    // and "2 x" are equal as file names, so /a stays ahead of /c at first, but behind it once
    // ByTextDown has turned them round. Digits count as numbers: 2 before 10, b2 before b10.
    for (const auto& each : cases) {
        list.Sort(each.mode);
        EXPECT_EQ(Texts(list), each.texts) << each.mode;
    }
}

TEST(TextList, FindsForeignNamesByTheirOwnText)
{
    TTextList list;
    list.Assign(QStringList { "ж", "Ä" });
    EXPECT_EQ(list.IndexOfText(u"ш"), -1);
    EXPECT_EQ(list.IndexOfText(u"ä"), 1);
    EXPECT_EQ(list.IndexOf(u"ä"), -1);
    // With true, a text already there is left out, whatever its case: "Ж" meets "ж", and "B" the
    // "b" added just before.
    list.AddTexts({ "Ж", "b", "B" }, true);
    EXPECT_EQ(Texts(list), QStringList({ "ж", "Ä", "b" }));
}
