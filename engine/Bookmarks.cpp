#include "engine/Bookmarks.h"

#include "core/texts/MessageTable.h"
#include "core/texts/TimeTexts.h"
#include "engine/BookmarkFile.h"
#include "engine/EngineHost.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/UrlHistory.h"
#include "engine/discs/DvdOpening.h"
#include "platform/disc/DvdNavigator.h"
#include "platform/text/Files.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"

#include <QRegularExpression>

namespace {

constexpr auto fileName = "BookMark.ini";
constexpr TMessage bookmarkAddMsg { "BookmarkAddMsg", "%s의 위치를 책갈피에 넣었습니다." };
constexpr TMessage cannotSave { "CannotSaveBookmarks", "책갈피를 저장할 수 없습니다." };

// The title stands in the key, where earlier versions show it too. What it is called is the same in the disc's menu.
QString KeyOf(int title, int seconds)
{
    return (title > 0 ? QStringLiteral("Title %1, ").arg(title) : QString()) + FormatSecondsText(seconds);
}

int TitleIn(const QString& key)
{
    static const QRegularExpression title(QStringLiteral("^Title (\\d+),"));
    return title.match(key).captured(1).toInt();
}

} // namespace

// Changes on their way to the disk. Whichever worker comes first makes all of them, in their order.
struct TBookmarks::TUnwritten {
    std::mutex writing;        // taken before `lock`
    bool hasCleanedUp = false; // guarded by writing
    std::mutex lock;
    std::vector<TChange> changes; // guarded by lock

    bool Write(const QString& folder)
    {
        const std::lock_guard inTurn(writing);
        const std::vector<TChange> taken = [&] {
            const std::lock_guard hold(lock);
            return std::exchange(changes, {});
        }();
        if (taken.empty())
            return true;
        if (!std::exchange(hasCleanedUp, true))
            RemoveUnfinished(folder + fileName);
        TBookmarkFile stored;
        const bool isRead = stored.Load(folder + fileName); // what can't be read isn't replaced
        for (const TChange& change : taken)
            change(stored);
        if (isRead && MakeFolders(folder) && stored.Save(folder + fileName))
            return true;
        const std::lock_guard hold(lock); // the disk may have room again when the next one is made
        changes.insert(changes.begin(), taken.begin(), taken.end());
        return false;
    }

    bool IsEmpty()
    {
        const std::lock_guard hold(lock);
        return changes.empty();
    }
};

TBookmarks::TBookmarks(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , unwritten(std::make_shared<TUnwritten>())
{
}

TBookmarks::~TBookmarks() = default;

TBookmarkFile& TBookmarks::BookmarkFile()
{
    if (!file) {
        file = std::make_unique<TBookmarkFile>();
        file->Load(UserFolder() + fileName);
    }
    return *file;
}

// A part of a file counts its time from its own start, so its marks are kept apart from the file's.
QString TBookmarks::CurrentFile() const
{
    const bool isPart = !player.Now.FileName.isEmpty() && player.Playback->HasRange();
    return AddressWithoutPassword(isPart ? player.PlayList->LastPlayedFile() : player.Now.FileName);
}

QStringList TBookmarks::Files() { return BookmarkFile().Files(); }

std::vector<TBookmark> TBookmarks::MarksOf(const QString& name)
{
    std::vector<TBookmark> marks;
    for (const auto& [key, value] : BookmarkFile().LinesOf(name)) {
        const int seconds = std::max(value.section(u'*', 0, 0).toInt(), 0);
        marks.push_back({ name, key, seconds * second, value.section(u'*', 1), TitleIn(key) });
    }
    const int playing = name == CurrentFile() ? PlayingTitle(player) : 0;
    std::ranges::stable_sort(marks, {}, [playing](const TBookmark& mark) { return PlaceOf(mark, playing); });
    return marks;
}

std::pair<int, Time> TBookmarks::PlaceOf(const TBookmark& mark, int playing)
{
    return { mark.Title > 0 ? mark.Title : playing, mark.Position };
}

bool TBookmarks::IsPassed(const TBookmark& mark) const
{
    const int playing = PlayingTitle(player);
    return PlaceOf(mark, playing) <= std::pair(playing, player.Playback->GetMediaPosition() + millisecond);
}

// ---- changes --------------------------------------------------------------------------------------

void TBookmarks::Change(const TChange& change, const QString& addedKey)
{
    change(BookmarkFile());
    {
        const std::lock_guard hold(unwritten->lock);
        unwritten->changes.push_back(change);
    }
    WriteChanges([this] { player.Host->ShowLoss(cannotSave); });
    ShowMarks();
    if (Changed)
        Changed(addedKey);
}

void TBookmarks::WriteChanges(std::function<void()> failed)
{
    const auto isWritten = std::make_shared<bool>();
    player.PlayList->InBackground(
        [isWritten, waiting = unwritten, folder = UserFolder()] { *isWritten = waiting->Write(folder); },
        [isWritten, failed = std::move(failed)] {
            if (!*isWritten)
                failed();
        });
}

void TBookmarks::ItemCloses()
{
    if (!unwritten->IsEmpty()) // it was said when they were made
        WriteChanges([] {});
}

void TBookmarks::AddBookmark()
{
    const QString name = CurrentFile();
    if (name.isEmpty() || player.Playback->GetMediaDuration() <= 0)
        return;
    const int seconds = int(player.Playback->GetMediaPosition() / second);
    const QString key = KeyOf(PlayingTitle(player), seconds);
    player.Host->ShowMessage(bookmarkAddMsg.With(key));
    Change(
        [name, key, seconds](TBookmarkFile& marks) {
            marks.Section(name).try_emplace(key, QString::number(seconds)); // one that is there keeps its label
            marks.MakeYoungest(name);
        },
        key);
    if (Added)
        Added(name);
}

void TBookmarks::SetLabel(const TBookmark& mark, const QString& label)
{
    const QString value = QString::number(mark.Position / second) + (label.isEmpty() ? QString() : '*' + label);
    Change([mark, value](TBookmarkFile& marks) { marks.Section(mark.File)[mark.Key] = value; });
}

void TBookmarks::Remove(const TBookmark& mark)
{
    Change([mark](TBookmarkFile& marks) { marks.Erase(mark.File, mark.Key); });
}

void TBookmarks::DeleteFileBookmarks(const QString& name)
{
    Change([name](TBookmarkFile& marks) { marks.Erase(name); });
}

void TBookmarks::FileWasRenamed(const QString& from, const QString& to)
{
    if (BookmarkFile().LinesOf(from).empty())
        return;
    Change([from, to](TBookmarkFile& marks) {
        const TBookmarkFile::TLines lines = marks.LinesOf(from);
        marks.Erase(from);
        if (!lines.empty()) // another window may have removed them
            marks.Section(to) = lines;
    });
}

void TBookmarks::RemoveAll()
{
    Change([](TBookmarkFile& marks) { marks.Clear(); });
}

void TBookmarks::RemoveMissing(std::function<void()> then)
{
    FindMissing(player, Files(), [this, then](const QStringList& missing) {
        Change([missing](TBookmarkFile& marks) {
            for (const QString& name : missing)
                marks.Erase(name);
        });
        then();
    });
}

// ---- the open item --------------------------------------------------------------------------------

void TBookmarks::GoToBookmark(const TBookmark& mark)
{
    if (mark.File != CurrentFile() || player.Now.IsOpening) {
        wanted = mark;
        const Time start = std::max<Time>(mark.Position, 1); // 0: where it was left
        const bool isPart = FileThatHolds(FileOfEntry(mark.File)) != mark.File;
        if (isPart && player.PlayList->IndexOfFile(mark.File) >= 0) // the rest of its album stays there, too
            player.Opening->PlayEntry(mark.File, start);
        else
            player.Queue->Open({ .Names = { mark.File }, .Start = start });
    } else if (const auto disc = FindDvd(player); disc && mark.Title > 0 && mark.Title != PlayingTitle(player)) {
        disc->PlayTitleFrom(mark.Title, mark.Position);
    } else {
        player.Playback->SeekTo(mark.Position, { true, false });
    }
}

// A disc begins with its longest title where no menu is to be shown.
void TBookmarks::ItemOpened()
{
    if (const TBookmark mark = std::exchange(wanted, {}); mark.Title > 0 && mark.File == CurrentFile())
        GoToBookmark(mark);
}

void TBookmarks::BecameIdle(bool)
{
    wanted = {};
    ShowMarks();
}

void TBookmarks::StatesChanged()
{
    if (CurrentFile() != shownFile || player.Now.BookMarks.empty())
        ShowMarks();
}

void TBookmarks::Heartbeat(bool)
{
    if (player.Now.IsDisc && PlayingTitle(player) != shownTitle)
        ShowMarks();
}

void TBookmarks::ShowMarks()
{
    shownFile = CurrentFile();
    shownTitle = PlayingTitle(player);
    player.Now.BookMarks.clear();
    if (shownFile.isEmpty())
        return;
    for (const TBookmark& mark : MarksOf(shownFile)) {
        if (mark.Title == 0 || mark.Title == shownTitle)
            player.Now.BookMarks.push_back(mark.Position);
    }
}
