#include "engine/Bookmarks.h"

#include "core/settings/MemWideIniFile.h"
#include "core/texts/MessageTable.h"
#include "core/texts/TimeTexts.h"
#include "engine/EngineHost.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/Playback.h"
#include "engine/UrlHistory.h"
#include "platform/text/Files.h"
#include "playlist/PlayList.h"

namespace {

constexpr auto fileName = "BookMark.ini";
constexpr TMessage cannotSave { "CannotSaveBookmarks", "책갈피를 저장할 수 없습니다." };

// The oldest files make room. A list that has grown too long elsewhere shrinks a little with each new mark.
void Trim(TMemWideIniFile& marks, const QString& spared)
{
    constexpr qsizetype keptFiles = 20, mostAtOnce = 11;
    QStringList files = marks.ReadSections();
    const qsizetype surplus = std::clamp<qsizetype>(files.size() - keptFiles, 0, mostAtOnce);
    files.removeIf([&](const QString& each) { return each.compare(spared, Qt::CaseInsensitive) == 0; });
    for (const QString& oldest : files.first(surplus))
        marks.EraseSection(oldest);
}

} // namespace

// Changes on their way to the disk. Whichever worker comes first makes all of them, in their order.
struct TBookmarks::TUnwritten {
    std::mutex writing; // taken before `lock`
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
        TMemWideIniFile stored(folder + fileName, true);
        if (stored.IsEmpty() && !stored.LoadValues()) // what can't be read isn't replaced
            return false;
        for (const TChange& change : taken)
            change(stored);
        return MakeFolders(folder) && stored.UpdateFile();
    }
};

TBookmarks::TBookmarks(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , unwritten(std::make_shared<TUnwritten>())
{
}

TBookmarks::~TBookmarks() = default;

TMemWideIniFile& TBookmarks::BookmarkFile()
{
    if (!file)
        file = std::make_unique<TMemWideIniFile>(UserFolder() + fileName, true);
    return *file;
}

// A part of a file counts its time from its own start, so its marks are kept apart from the file's.
QString TBookmarks::CurrentFile() const
{
    const bool isPart = !player.Now.FileName.isEmpty() && player.Playback->HasRange();
    return AddressWithoutPassword(isPart ? player.PlayList->LastPlayedFile() : player.Now.FileName);
}

QStringList TBookmarks::Files() { return BookmarkFile().ReadSections(); }

std::vector<TBookmark> TBookmarks::MarksOf(const QString& name)
{
    QStringList keys = BookmarkFile().ReadSection(name);
    keys.removeAll(QString());
    keys.removeDuplicates();
    keys.sort();
    std::vector<TBookmark> marks;
    for (const QString& key : keys) {
        const QString value = file->ReadString(name, key);
        const int seconds = std::max(value.section(u'*', 0, 0).toInt(), 0);
        marks.push_back({ name, key, seconds * second, value.section(u'*', 1) });
    }
    return marks;
}

// ---- changes --------------------------------------------------------------------------------------

void TBookmarks::Change(const TChange& change, const QString& addedKey)
{
    change(BookmarkFile());
    {
        const std::lock_guard hold(unwritten->lock);
        unwritten->changes.push_back(change);
    }
    const auto isWritten = std::make_shared<bool>();
    player.PlayList->InBackground(
        [isWritten, waiting = unwritten, folder = UserFolder()] { *isWritten = waiting->Write(folder); },
        [this, isWritten] {
            if (!*isWritten)
                player.Host->ShowMessage(cannotSave);
        });
    ShowMarks();
    if (Changed)
        Changed(addedKey);
}

void TBookmarks::AddBookmark()
{
    const QString name = CurrentFile();
    if (name.isEmpty() || player.Playback->GetMediaDuration() <= 0)
        return;
    const int seconds = int(player.Playback->GetMediaPosition() / second);
    const QString key = FormatSecondsText(seconds);
    player.Host->ShowMessage(Texts::BookmarkAddMsg.With(key));
    Change(
        [name, key, seconds](TMemWideIniFile& marks) {
            Trim(marks, name);
            if (!marks.ValueExists(name, key)) // else it keeps its label
                marks.WriteInteger(name, key, seconds);
        },
        key);
}

void TBookmarks::SetLabel(const TBookmark& mark, const QString& label)
{
    const QString value = QString::number(mark.Position / second) + (label.isEmpty() ? QString() : '*' + label);
    Change([mark, value](TMemWideIniFile& marks) { marks.WriteString(mark.File, mark.Key, value); });
}

void TBookmarks::Remove(const TBookmark& mark)
{
    Change([mark](TMemWideIniFile& marks) {
        marks.DeleteKey(mark.File, mark.Key);
        if (!marks.SectionExists(mark.File))
            marks.EraseSection(mark.File);
    });
}

void TBookmarks::DeleteFileBookmarks(const QString& name)
{
    Change([name](TMemWideIniFile& marks) { marks.EraseSection(name); });
}

void TBookmarks::RemoveAll()
{
    Change([](TMemWideIniFile& marks) { marks.Clear(); });
}

void TBookmarks::RemoveMissing(std::function<void()> then)
{
    FindMissing(player, Files(), [this, then](const QStringList& missing) {
        Change([missing](TMemWideIniFile& marks) {
            for (const QString& name : missing)
                marks.EraseSection(name);
        });
        then();
    });
}

// ---- the open item --------------------------------------------------------------------------------

void TBookmarks::GoToBookmark(const QString& name, Time position)
{
    if (name == CurrentFile() && !player.Now.IsOpening)
        player.Playback->SeekTo(position, { true, false });
    else // a start of 0 would mean: where it was left
        player.Queue->Open({ .Names = { name }, .Start = std::max<Time>(position, 1) });
}

void TBookmarks::StatesChanged()
{
    if (CurrentFile() != shownFile || player.Now.BookMarks.empty())
        ShowMarks();
}

void TBookmarks::ShowMarks()
{
    shownFile = CurrentFile();
    player.Now.BookMarks.clear();
    if (shownFile.isEmpty())
        return;
    for (const TBookmark& mark : MarksOf(shownFile))
        player.Now.BookMarks.push_back(mark.Position);
}
