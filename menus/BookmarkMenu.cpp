// The marks and chapters of what plays, and the marks of other files.
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "core/AppPaths.h"
#include "core/texts/TimeTexts.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "forms/tools/BookmarkEditForm.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"
#include "platform/text/FileName.h"
#include "widgets/Captions.h"
#include "widgets/MessageForm.h"

#include <QGuiApplication>

namespace {

constexpr TMessage bookMarkDelMsg { "BookMarkDelMsg", "%s의 책갈피를 지웠습니다." };
constexpr TMessage bookMarkDelKeyMsg { "BookMarkDelKeyMsg", "%s의 위치를 지웠습니다." };
constexpr TMessage bookMarkSelMsg { "BookMarkSelMsg", "%s로 설정합니다." };
constexpr TMessage bookMarkDelAllMsg { "BookMarkDelAllMsg", "모든 책갈피를 지웠습니다." };
constexpr TMessage bookMarkDelAllQuestion { "BookMarkDelAllQuestion", "모든 책갈피를 지울까요?" };
constexpr TMessage bookMarkCheckFileMsg { "BookMarkCheckFileMsg", "없는 파일의 책갈피를 지웠습니다." };
constexpr TMessage bookMarkDelCmd { "BookMarkDelCmd", "이 파일의 책갈피 지우기" };
constexpr TMessage bookMarkAutoDelCmd { "BookMarkAutoDelCmd", "사용한 책갈피 자동으로 지우기" };

using TMarks = std::vector<TBookmark>;
enum TKind { Marks, Chapters };

QString TextOf(const TBookmark& mark)
{
    return '[' + mark.Key + ']' + (mark.Label.isEmpty() ? QString() : "  " + mark.Label);
}

// Chapters' times count in the whole file, so a part of it has none.
TMarks ChaptersOf(const TPlayer& player)
{
    TMarks chapters;
    const QString file = player.Bookmarks->CurrentFile();
    for (const Chapter& chapter : player.Playback->HasRange() ? std::vector<Chapter>() : player.Now.Chapters)
        chapters.push_back({ file, FormatSecondsText(chapter.start / second), chapter.start, chapter.name });
    return chapters;
}

// The index of the last one that the open item has reached; -1: none.
int Passed(const TPlayer& player, const TMarks& marks)
{
    const auto last = std::find_if(
        marks.rbegin(), marks.rend(), [&](const TBookmark& mark) { return player.Bookmarks->IsPassed(mark); });
    return int(marks.rend() - last) - 1;
}

void Use(TPlayer& player, const TBookmark& mark, TKind kind)
{
    if (kind == Marks && player.Playback->Options.BookMarkAutoDel)
        player.Bookmarks->Remove(mark);
    player.Bookmarks->GoToBookmark(mark);
    player.Host->ShowMessage(bookMarkSelMsg.With(TextOf(mark)));
}

void BookmarkItemClick(TPlayer& player, const TBookmark& mark, TKind kind)
{
    if (kind == Marks && QGuiApplication::keyboardModifiers() & Qt::ShiftModifier) {
        player.Bookmarks->Remove(mark);
        player.Host->ShowMessage(bookMarkDelKeyMsg.With(TextOf(mark)));
    } else {
        Use(player, mark, kind);
    }
}

// Through the marks; where there are none, through the chapters. Both ways lead round.
void BookmarkStepClick(TPlayer& player, bool isNext)
{
    TMarks marks = player.Bookmarks->MarksOf(player.Bookmarks->CurrentFile());
    if (marks.empty() && player.Now.IsDisc) { // it knows its chapters itself
        player.Menus->Click(isNext ? "ChapterN1" : "ChapterP1");
        return;
    }
    const TKind kind = marks.empty() ? Chapters : Marks;
    if (kind == Chapters)
        marks = ChaptersOf(player);
    if (marks.empty())
        return;
    const int count = int(marks.size()), passed = Passed(player, marks);
    Use(player, marks[size_t(isNext ? (passed + 1) % count : passed > 0 ? passed - 1 : count - 1)], kind);
}

TMenuNode::TRows MarkRows(TPlayer& player, const TMarks& marks, TKind kind, int checked)
{
    constexpr int digits = 10; // the letters go on as if they had begun with the first row
    TMenuNode::TRows rows { Line() };
    for (int i = 0; i < int(marks.size()); i++) {
        const TBookmark& mark = marks[size_t(i)];
        rows.push_back(DataItem({}, Numbered(i < digits ? i : i + digits, TextOf(mark)), [&player, mark, kind] {
            BookmarkItemClick(player, mark, kind);
        }).Chosen(i == checked));
    }
    return rows;
}

void DeleteFileBookmarks(TPlayer& player, const QString& file)
{
    DeleteBookmarksOf(player.Window, *player.Bookmarks, file,
        [&player, file] { player.Host->ShowMessage(bookMarkDelMsg.With(ReadableNames(file))); });
}

// The youngest, since a menu has no room for a collection. The editor lists all.
TMenuNode::TRows OtherFiles(TPlayer& player)
{
    constexpr qsizetype most = 20;
    TMenuNode::TRows rows { Line() };
    QStringList files = player.Bookmarks->Files();
    files.removeOne(player.Bookmarks->CurrentFile());
    for (const QString& file : files.last(std::min(files.size(), most))) {
        rows.push_back(DataMenu({}, Literal(DisplayNameOfPath(file)),
            {
                TextItem({}, bookMarkDelCmd, {}, [&player, file] { DeleteFileBookmarks(player, file); }),
                Listed([&player, file] { return MarkRows(player, player.Bookmarks->MarksOf(file), Marks, -1); }),
            }));
    }
    return rows;
}

void ToggleBookmarkEditor(TPlayer& player)
{
    if (auto* open = OpenForm<TBookmarkEditForm>(*player.Window))
        open->close();
    else
        ShowToolWindow<TBookmarkEditForm>(player);
}

} // namespace

TMenuNode BookmarkMenu(TPlayer& player)
{
    TBookmarks& bookmarks = *player.Bookmarks;
    const auto isIdle = [&player] { return !player.Playback->Graph(); };
    const auto canMark = [&player] { return player.Playback->GetMediaDuration() > 0; };
    const auto only = [](TMenuNode::TQuestion when, TMenuNode row) {
        return std::move(row).VisibleIf(when).EnabledIf(when);
    };
    const auto listOf = [&](TKind kind) {
        const auto rows = [&player, &bookmarks, kind] {
            const TMarks marks = kind == Marks ? bookmarks.MarksOf(bookmarks.CurrentFile()) : ChaptersOf(player);
            return MarkRows(player, marks, kind, Passed(player, marks));
        };
        return Listed(rows).OnlyShown().VisibleIf(canMark);
    };
    const auto removeAll = [&player] {
        WideAsk(player.Window, bookMarkDelAllQuestion, [&player] {
            player.Bookmarks->RemoveAll();
            player.Host->ShowMessage(bookMarkDelAllMsg);
        });
    };
    const auto removeMissing = [&] {
        bookmarks.RemoveMissing([&player] { player.Host->ShowMessage(bookMarkCheckFileMsg); });
    };
    const auto removeOwn = [&] { DeleteFileBookmarks(player, bookmarks.CurrentFile()); };
    const auto step = [&](bool isNext) { return [&player, isNext] { BookmarkStepClick(player, isNext); }; };

    player.Commands->AddRow(u"BookmarkAddCmd", "_BookmarkAddMenu");
    return Menu("BookmarkMenu", "책갈피",
        {
            only(isIdle,
                TextItem("_BookmarkAllDelMenu", TMessage("BookMarkDelAllCmd", "모든 책갈피 지우기"), {}, removeAll)),
            only(isIdle,
                TextItem("_BookmarkCheckMenu", TMessage("BookMarkCheckFileCmd", "없는 파일의 책갈피 지우기"), {},
                    removeMissing)),
            Toggle(player, "_BookmarkAutoDelMenu", {}, {}, player.Playback->Options.BookMarkAutoDel,
                TMessageArray("BookMarkAutoDelMsg", "사용한 책갈피를 남겨 둡니다.", "사용한 책갈피를 지웁니다."))
                .Titled([] { return bookMarkAutoDelCmd.Text(); }),
            only(canMark,
                TextItem("_BookmarkAddMenu", TMessage("BookMarkAddCmd", "현재 위치를 책갈피에 추가"), "P",
                    [&] { bookmarks.AddBookmark(); })),
            only(canMark, TextItem("_BookmarkDelMenu", bookMarkDelCmd, {}, removeOwn)),
            Line(),
            only(canMark,
                TextItem("_BookmarkPrevChapter", TMessage("PrevChapter", "이전 책갈피"), "Alt+PgUp", step(false))),
            only(canMark,
                TextItem("_BookmarkNextChapter", TMessage("NextChapter", "다음 책갈피"), "Alt+PgDn", step(true))),
            listOf(Marks),
            listOf(Chapters),
            Listed([&player] { return OtherFiles(player); }).OnlyShown(),
            Line(),
            TextItem("_BookmarkEditMenu", TMessage("BookMarkEditCmd", "책갈피 편집..."), {},
                [&player] { ToggleBookmarkEditor(player); }),
        })
        .VisibleIf([&bookmarks, isIdle, canMark] { return isIdle() ? !bookmarks.Files().isEmpty() : canMark(); });
}
