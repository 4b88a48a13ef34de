// The playlist as the main menu has it, and the commands of its window.
#include "commands/Dispatcher.h"
#include "engine/JoinedParts.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "forms/playlist/DeleteConfirmForm.h"
#include "forms/playlist/EntryFiles.h"
#include "forms/playlist/PlayListCommands.h"
#include "forms/playlist/PlayListEditForm.h"
#include "forms/playlist/PlayListForm.h"
#include "forms/playlist/PlayListSide.h"
#include "menus/GeneralMenus.h"
#include "menus/PlayListMenus.h"
#include "menus/SpecialRows.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"
#include "widgets/Captions.h"

namespace {

// Those around the one that plays, however long the list is.
TMenuNode::TRows Entries(TPlayList& list)
{
    constexpr int mostShown = 50;
    TMenuNode::TRows rows { Line() };
    const int current = list.GetCurrentIndex();
    const int first = std::clamp(current - mostShown / 2, 0, std::max(list.Count() - mostShown, 0));
    for (int i = first; i < std::min(first + mostShown, list.Count()); i++) {
        const auto play = [&list, i, name = list.GetEntryFileName(i)] {
            const int row = list.Entries().Find(name, i); // the list may have changed under the open menu
            if (row < 0)
                return;
            list.SelectRow(row);
            list.PlaySelected();
        };
        rows.push_back(
            DataItem("_PlayListMenu" + QString::number(i), Literal(list.GetEntryTitle(i)), play).Chosen(i == current));
    }
    return rows;
}

// What songs of the list are parts of. One that a CUE sheet lets play from start to end mostly has a file of its own,
// but where the sheet has a wrong time, that is the whole album. Only the others tell, and not while another list is
// shown.
bool MayHoldOtherSongs(const TPlayer& player)
{
    const QString& entry = player.Opening->EntryName();
    const QString file = player.Now.Parts.empty() ? FileOfEntry(entry) : PlayingFile(player), whole = "<0,0>" + file;
    const TPlayList& list = *player.PlayList;
    for (const TEntryList* entries : { &list.AlbumEntries(), &list.PlayQueue() }) {
        for (int i = 0; i < entries->Count(); i++) {
            const QString& name = entries->At(i).FileName;
            if (name.startsWith(u'<') && name != whole && FileOfEntry(name).compare(file, Qt::CaseInsensitive) == 0)
                return true;
        }
    }
    const size_t songs = list.AlbumEntries().FindAll(whole).size();
    return songs > 1 || (songs == 0 && entry.startsWith(u'<'));
}

// A menu means the file that played when it opened, a key the one that plays now. With a song of an album all of
// them would go.
TMenuNode DeleteRow(TPlayer& player, const char* name, const char* caption, const char* keys,
    void (*discard)(TPlayer&, const QStringList&, QWidget*))
{
    const auto playing = [&player, &now = player.Now] {
        const bool isFile = IsWholeFile(now.FileName) && !player.Playback->HasRange() && !now.IsOpening && !now.IsDisc
            && !now.IsTelevision && !MayHoldOtherSongs(player);
        return isFile ? PlayingFile(player) : QString();
    };
    const auto clickNow = [&player, playing, discard] {
        return [&player, discard, file = playing()] { discard(player, { file }, player.Window); };
    };
    TMenuNode row =
        Item(name, caption, keys, [clickNow] { clickNow()(); }).EnabledIf([playing] { return !playing().isEmpty(); });
    row.ClickInMenu = clickNow;
    return row;
}

void AddWindowCommands(TPlayer& player)
{
    constexpr std::pair<QStringView, const char*> rowsOfList[] = {
        { u"PlayListAddUrlCmd", "PL_URLAddMenu" },
        { u"PlayListItemDelCmd", "MenuItem5" },
        { u"PlayListUpItemCmd", "N21" },
        { u"PlayListDownItemCmd", "N23" },
        { u"PlayListItemCheckCmd", "N37" },
        { u"PlayListSaveListCmd", "SavePlayListMenu" },
        { u"PlayListNewAlbumCmd", "N15" },
        { u"PlayListRenAlbumCmd", "N16" },
        { u"PlayListCopyAlbumCmd", "N18" },
        { u"PlayListDelAlbumCmd", "N24" },
    };
    TDispatcher& commands = *player.Commands;
    TPlayListSide& side = *player.PlayListSide;
    for (const auto& [command, row] : rowsOfList)
        commands.Add(command, { [&side, row = row] { side.Commands().Click(row); } });
    commands.Add(u"PlayListMenuButtonCmd", { [&] { side.Form().PopupSystemMenu(commands.Sender().Control); } });
    commands.Add(u"PlayListCloseButtonCmd", { [&] { side.SetShown(false); } });
    commands.Add(u"PlayListSkinChangeCmd", { [&] { side.Form().LoadSkin(commands.Sender().Argument); } });
}

} // namespace

TMenuNode PlayListMenu(TPlayer& player)
{
    AddWindowCommands(player);
    TPlayListSide& side = *player.PlayListSide;
    return Item("PlayListMenu", "재생 목록 창", "Alt+E", [&side] { side.SetShown(!side.IsShown()); })
        .OncePerPress()
        .CheckedIf([&side] { return side.IsShown(); });
}

TMenuNode PlaylistPopupMenu(TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    const auto hasEntries = [&list] { return list.Count() > 0; };
    player.Commands->AddRow(u"PlayListAddFileCmd", "PlaylistAddFileMenu");
    player.Commands->AddRow(u"PlayListAddFolderCmd", "PlaylistAddFolderMenu");
    player.Commands->AddRow(u"PlayListClearAllCmd", "PlaylistClearMenu");
    player.Commands->AddRow(u"PlayListSortCmd", "PlaylistSortMenu");
    return Menu("PlaylistPopupMenu", "재생 목록",
        {
            Item("PlaylistAddFileMenu", "파일 추가...", {}, [&player] { AskForFilesToAdd(player); }),
            Item("PlaylistAddFolderMenu", "폴더 추가...", {}, [&player] { AskForFolderToAdd(player); }),
            Item("PlaylistClearMenu", "목록 비우기", {}, [&player] { ClearPlayList(player); }).EnabledIf(hasEntries),
            Menu("PlaylistSortMenu", "재생 목록 정렬",
                SortRows(list,
                    { "N521", "SortByPathDownMenu", "SortByTitleMenu", "SortByTitleDownMenu", "SortByNameMenu",
                        "SortByNameDownMenu", "ShuffleMenu" }))
                .EnabledIf(hasEntries),
            Line(),
            AlbumPlayModeRow(player, "N292", "목록 반복", TPlayback::RepeatAlbum),
            DirPlayModeRow(player, "N293", "무작위 재생", TPlayback::PlayRandom),
            Line(),
            DeleteRow(player, "N297", "재생 중인 파일 삭제...", "Shift+Del", AskToDelete),
            DeleteRow(player, "N399", "재생 중인 파일을 휴지통으로 보내기", "Ctrl+Shift+Del", MoveToTrash)
                .OncePerPress(), // the next file may play by then
            Listed([&list] { return Entries(list); }),
        });
}
