// Folders and files that a person has stored. A folder's menu lists it when it opens, and so on downwards.
#include "core/texts/SharedTexts.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "forms/tools/DirectGoForm.h"
#include "forms/tools/OpenDialog.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"
#include "platform/text/FileName.h"
#include "widgets/Captions.h"

namespace {

constexpr size_t mostListed = 100; // a menu with more can't be surveyed; the dialog shows them all
// The number is what was left out: a folder with 250 entries shows 100 and says 150 here.
constexpr TMessage moreFiles { "FolderMenuMore", "나머지 %d개..." };

// Opens the key in which the names of the values are the stored paths or addresses themselves.
TSettingsKey Stored(const TPlayer& player) { return player.Settings->OpenIdentity().Open("OpenList"); }

// Declared ahead because the two functions call each other: a folder's rows contain menus of its
// subfolders.
TMenuNode FolderMenu(TPlayer& player, const QString& name, const QString& caption, const QString& folder);

// Making a submenu here reads nothing from the disk; it only prepares the handlers that list that
// folder later. That is what keeps the mutual calls from running through the whole tree.
TMenuNode::TRows FillFolderMenu(TPlayer& player, const QString& folder, const std::vector<FileEntry>& entries)
{
    TMenuNode::TRows rows;
    // `first` must not be asked for more than the span holds, hence the `min`.
    for (const FileEntry& entry : std::span(entries).first(std::min(entries.size(), mostListed))) {
        const QString caption = Literal(NameInFolder(entry.Name));
        rows.push_back(entry.IsFolder
                ? FolderMenu(player, "_FolderMenu" + entry.Name, caption, entry.Name)
                : DataItem({}, caption, [&player, name = entry.Name] { player.Queue->Open({ { name } }); }));
    }
    // The last row stands for all entries beyond the limit and opens the dialog in the same
    // folder.
    if (entries.size() > mostListed)
        rows.push_back(DataItem({}, moreFiles.With(int(entries.size() - mostListed)),
            [&player, folder] { ShowOpenDialog(player, folder); }));
    return rows;
}

TMenuNode FolderMenu(TPlayer& player, const QString& name, const QString& caption, const QString& folder)
{
    // Makes a click handler for one of the four ways to open the whole folder. The handler copies
    // the folder's name, since `folder` is a reference that may be gone by the time of the click.
    const auto open = [&](bool withSubfolders, TFolderUse use) {
        return [&player, folder, withSubfolders, use] { OpenFolder(player, folder, withSubfolders, use); };
    };
    // Shared by the row that looks for the entries and the one that lists them. Both handlers hold
    // the pointer, so the vector lives as long as either of them; until it is filled, the list is
    // empty.
    const auto entries = std::make_shared<std::vector<FileEntry>>();
    // Works in two steps: the outer function reads the file mask from the player, the inner one
    // lists the folder with nothing but its own copies. Keep the player out of the inner one, so
    // that it can run apart from the player's state.
    const auto listing = [&player, folder] {
        return [folder, mask = player.Opening->FileTypes.GetMediaFileMask()] { return ListForBrowsing(folder, mask); };
    };
    return DataMenu(name, caption,
        {
            TextItem({}, Texts::OpenDlgAllFileMsg, {}, open(false, TFolderUse::PlayFirst)),
            TextItem({}, Texts::OpenDlgAllFileWithFolderMsg, {}, open(true, TFolderUse::PlayFirst)),
            TextItem(
                {}, TMessage("EnqueueAllFile", "폴더 전체를 재생 목록에 추가"), {}, open(false, TFolderUse::Enqueue)),
            TextItem({}, TMessage("EnqueueAllFileWithDir", "하위 폴더까지 재생 목록에 추가"), {},
                open(true, TFolderUse::Enqueue)),
            TextItem({}, TMessage("OpenByFileOpenDlg", "이 폴더에서 파일 열기..."), {},
                [&player, folder] { ShowOpenDialog(player, folder); }),
            Line(),
            Sought(player, name, entries, listing),
            Listed([&player, folder, entries] { return FillFolderMenu(player, folder, *entries); }).OnlyShown(),
        });
}

// A key may come before the menu was ever shown, when nobody knows yet what the name stands for.
void DirectGoMenuClick(TPlayer& player, const QString& path)
{
    RunInBackground(
        player.Window, [path] { return path.startsWith(u'/') && FolderExists(path); },
        [&player, path](bool isFolder) {
            if (isFolder)
                ShowOpenDialog(player, path);
            else
                player.Queue->Open({ { path } });
        });
}

// `folders` holds those stored paths that are known to be folders. A path that isn't in it gets a
// plain row, whose click finds out for itself what the path is.
TMenuNode::TRows StoredRows(TPlayer& player, const QStringList& folders)
{
    TMenuNode::TRows rows;
    const TSettingsKey stored = Stored(player);
    const QStringList paths = stored.GetValueNames();
    for (int i = 0; i < paths.size(); i++) {
        // The number is the position among the stored values, not among the visible rows. If the
        // second of three has no caption, the names end in 0 and 2, and the others keep their
        // numbers.
        const QString name = "_Direct1GoMenu" + QString::number(i), text = DirectGoCaption(stored, paths[i]);
        if (text.isEmpty())
            continue;
        rows.push_back(folders.contains(paths[i])
                ? FolderMenu(player, name, Numbered(i, text), paths[i])
                : DataItem(name, Numbered(i, text), [&player, path = paths[i]] { DirectGoMenuClick(player, path); }));
    }
    return rows;
}

} // namespace

TMenuNode DirectGoMenu(TPlayer& player)
{
    // A reference to the player's own string, so that the handlers below see the file that plays
    // when they are asked, not the one at the time the menu was built.
    const QString& playing = player.Now.FileName;
    const auto folders = std::make_shared<QStringList>();
    // The outer function reads the stored paths, the inner one tests its copy of them. Removing
    // happens on a second copy, because what a lambda captures is constant inside it.
    const auto whichAreFolders = [&player] {
        return [paths = Stored(player).GetValueNames()] {
            QStringList found = paths;
            found.removeIf([](const QString& path) { return !path.startsWith(u'/') || !FolderExists(path); });
            return found;
        };
    };
    return Menu("DirectGoMenu", "바로 가기",
        {
            Item("N267", "현재 파일/URL 추가", {},
                [&] { StoreDirectGo(Stored(player), AddressWithoutPassword(playing)); })
                .EnabledIf([&] { return !playing.isEmpty(); }),
            Item("N313", "현재 폴더 추가", {}, [&] { StoreDirectGo(Stored(player), FolderOfFile(playing)); })
                .EnabledIf([&] { return playing.startsWith(u'/') && !playing.startsWith(u"//"); }),
            Item("N314", "바로 가기 설정...", {}, [&] { (new TDirectGoForm(Stored(player), player.Window))->Show(); }),
            Line("N315"),
            Sought(player, "DirectGoMenu", folders, whichAreFolders),
            Listed([&player, folders] { return StoredRows(player, *folders); }),
        });
}
