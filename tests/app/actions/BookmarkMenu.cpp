#include "core/settings/IniFile.h"
#include "tests/app/actions/Steps.h"

#include <QLineEdit>
#include <QTreeWidget>

namespace {

// At 10, 20 and 30 seconds, and one in a file that is gone.
void HasMarks(TTrial& t)
{
    for (const int seconds : { 10, 30, 20 }) {
        t.Player.Playback->SeekTo(seconds * second, { true, false });
        t.Fire("BookmarkAddCmd");
    }
    t.Player.Bookmarks->SetLabel({ "/gone.avi", "00:00:01", second }, {});
}

TPreparation HasMarksAnd(const QString& names)
{
    return [names](TTrial& t) {
        HasMarks(t);
        t.Fire(names);
    };
}

TDemand StoresFiles(int count)
{
    return [count](TTrial& t) -> TCheck {
        const auto stored = [] { return TIniFile(UserFolder() + "BookMark.ini").ReadSections().size(); };
        Until([&] { return stored() == t.Player.Bookmarks->Files().size(); });
        return [stored, count] { return stored() == count; };
    };
}

// Its chapters begin at 0, 12.6 and 40.2 seconds; it rests in the second.
void HasChapters(TTrial& t)
{
    QString chapters = ";FFMETADATA1\n";
    for (const auto& [start, end] : { std::pair(0, 12'600), std::pair(12'600, 40'200), std::pair(40'200, 60'000) })
        chapters += QStringLiteral("[CHAPTER]\nTIMEBASE=1/1000\nSTART=%1\nEND=%2\ntitle=From%1\n").arg(start).arg(end);
    WriteFile(Folder() + "/chapters.txt", chapters.toUtf8());
    t.Open(Media("chapters/film.mkv",
        "-f lavfi -i testsrc=s=64x48:r=5:d=60 -i " + Folder() + "/chapters.txt -map 0 -map_chapters 1 -c:v mpeg4"));
    t.Player.Playback->PausePlayback();
    t.Fire("_BookmarkNextChapter");
}

void NamesSecondMark(TTrial& t)
{
    auto& tree = ControlOf<QTreeWidget>(t, "Tree");
    tree.setCurrentItem(tree.topLevelItem(0)->child(1));
    Press(t, "RenameButton");
    ControlOf<QLineEdit>(t, "TntEdit1").setText("The chase");
    Press(t, "Button1");
}

} // namespace

static const TActions actions("BookmarkMenu", [] {
    const auto isNamed = [](TTrial& t) {
        return t.Player.Bookmarks->MarksOf(t.Player.Now.FileName)[1].Label == "The chase";
    };
    const auto usesMark = [](TTrial& t) -> TCheck {
        return [&t, asked = 0]() mutable {
            if (asked++ == 1)
                t.Fire("_BookmarkNextChapter");
            return t.Player.Now.BookMarks.size() == 2;
        };
    };
    return TActions::TTable {
        { "_BookmarkAddMenu", Film, StoresFiles(1) },
        { "_BookmarkDelMenu", Film, Then(Agree, StoresFiles(1)), HasMarks },
        { "_BookmarkAllDelMenu", Film, Then(Agree, StoresFiles(0)), HasMarksAnd("CloseMenu") },
        { "_BookmarkCheckMenu", Film, StoresFiles(1), HasMarksAnd("CloseMenu") },
        { "_BookmarkAutoDelMenu", Film, usesMark, HasMarks },
        { "_BookmarkPrevChapter BookmarkMenu/00:00:10", Film, IsAt(10), HasMarks },
        { "_BookmarkNextChapter", Film, IsAt(10), HasMarksAnd("_BookmarkNextChapter") }, // round, from the last
        { "_BookmarkNextChapter BookmarkMenu/From40200", Idle, IsAt(40.2), HasChapters },
        { "_BookmarkPrevChapter", Idle, IsAt(0), HasChapters },
        { "_BookmarkEditMenu", Film, Then(NamesSecondMark, Becomes(isNamed)), HasMarks },
    };
});
