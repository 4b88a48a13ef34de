#include "forms/playlist/PlayListCommands.h"

#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "core/AppPaths.h"
#include "core/archives/ArchiveEntry.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "forms/information/Information.h"
#include "forms/playlist/DeleteConfirmForm.h"
#include "forms/playlist/EntryFiles.h"
#include "forms/playlist/PlayListEditForm.h"
#include "forms/playlist/PlayListSide.h"
#include "platform/text/FileName.h"
#include "playlist/Albums.h"
#include "playlist/ClipboardList.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"
#include "plugins/PlugIns.h"
#include "plugins/input/InputPlugIns.h"
#include "skin/window/SideWindow.h"
#include "widgets/Dialog.h"
#include "widgets/MessageForm.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

namespace {

constexpr TMessage modifyTitleCaption { "ModifyTitleCaption", "제목 수정" };
constexpr TMessage findTitleCaption { "FindTitleCaption", "찾기" };
constexpr TMessage findTitleName { "FindTitleName", "제목이나 파일 이름:" };
constexpr TMessage notFoundMsg { "NotFoundMsg", "찾을 수 없습니다." };
constexpr TMessage keepMarkedQuestion { "QueryKeepMarkedMsg", "저장한 이 목록에서 선택하지 않은 항목 %d개를 뺄까요?" };

template <class Test> std::vector<int> RowsWhere(const TPlayList& list, Test test)
{
    std::vector<int> rows;
    for (int i = 0; i < list.Count(); i++) {
        if (test(i))
            rows.push_back(i);
    }
    return rows;
}

// While none is selected, the focused row is drawn as if it were.
std::vector<int> ChosenRows(TPlayList& list)
{
    if (list.Selected().empty() && list.Focused() >= 0)
        list.Select({ list.Focused() });
    return list.Selected();
}

std::vector<int> UnselectedRows(const TPlayList& list)
{
    return RowsWhere(list, [&](int row) { return !list.Entries().IsSelected(row); });
}

// A row that has lost its mark, beside others that have one, isn't seen to be meant.
void FocusChosen(TPlayList& list)
{
    const std::vector<int> rows = list.Selected();
    if (!rows.empty() && !list.Entries().IsSelected(list.Focused()))
        list.Focus(rows.front());
}

void RemoveRows(TPlayList& list, const std::vector<int>& rows)
{
    if (rows.empty())
        return;
    const TPlayList::TUpdate update(list);
    list.RemoveEntries(rows);
    if (!list.Selected().empty())
        return;
    const int row = std::min(rows.front(), list.Count() - 1);
    list.Focus(row); // nobody has chosen it
    list.Select({ row });
}

void KeepChosen(TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    ChosenRows(list);
    std::vector<TChosenEntry> others; // the marks may go along with what plays meanwhile
    for (const int row : UnselectedRows(list))
        others.emplace_back(list, row);
    const auto remove = [&list, others] {
        std::vector<int> rows;
        for (const TChosenEntry& entry : others)
            rows.push_back(entry.RowIn(list));
        std::erase(rows, -1);
        RemoveRows(list, rows);
    };
    if (!others.empty())
        AskWhereStored(player, keepMarkedQuestion.With(int(others.size())), remove, NoButton);
}

void QueueChosen(TPlayList& list)
{
    const TPlayList::TUpdate update(list);
    for (const int row : ChosenRows(list))
        list.QueueEntry(row);
}

void MoveBehindPlaying(TPlayList& list)
{
    const int playing = list.GetCurrentIndex(), row = list.Focused();
    if (playing >= 0 && row != playing)
        list.MoveEntry(row, row < playing ? playing : playing + 1);
}

void Paste(TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    const int position = player.Options<TPlayListOptions>().PlayListAddLast ? -1 : list.Focused() + 1;
    const QMimeData* copied = QGuiApplication::clipboard()->mimeData();
    if (copied && copied->hasUrls()) { // in a file manager
        QStringList names;
        for (const QUrl& address : copied->urls())
            names += NameFromElsewhere(QString::fromUtf8(address.toEncoded()), "/");
        AddNames(player, names, position, TAdding::Dropped);
        return;
    }
    list.AddEntries(EntriesOfClipboard(QGuiApplication::clipboard()->text()), position);
}

void EditTitle(TPlayer& player)
{
    const TPlayList& list = *player.PlayList;
    InputQueryWide(player.PlayListSide->Owner(), modifyTitleCaption, Texts::ModifyTitleName,
        list.GetEntryTitle(list.Focused()), [&player, entry = TChosenEntry(list)](const QString& title) {
            player.PlayList->RetitleEntry(entry.RowIn(*player.PlayList), title);
        });
}

// There a person may have changed the file's tags.
void ShowPlugInsFileInfo(TPlayer& player)
{
    const TChosenEntry entry(*player.PlayList);
    player.PlugIns->Input->ShowWinampFileInfoBox(FileOfEntry(entry.FileName), WinampMainWindow);
    player.PlayList->ReadEntryTag(entry.RowIn(*player.PlayList));
}

void DeleteFiles(TPlayer& player, bool asks)
{
    QStringList names;
    for (const int row : ChosenRows(*player.PlayList))
        names += player.PlayList->GetEntryFileName(row);
    names.removeIf([](const QString& name) { return !IsWholeFile(name); }); // what stays on the disk stays listed
    if (names.isEmpty())
        return;
    (asks ? AskToDelete : MoveToTrash)(player, names, player.PlayListSide->Owner());
}

const TMenuNode* FindRow(const TMenuNode& menu, const std::function<bool(const TMenuNode&)>& test)
{
    for (const TMenuNode& row : menu.Items) {
        if (const TMenuNode* found = test(row) ? &row : FindRow(row, test))
            return found;
    }
    return nullptr;
}

TMenuNode AlbumRows(TPlayer& player)
{
    TAlbums& albums = *player.Albums;
    const auto showsAlbum = [&player] { return !player.PlayList->IsPlayQueueShown(); };
    const auto mode = [&](const char* name, int value, const char* caption) {
        return Item(name, caption, {}, [&albums, value] { albums.SetPlayMode(value); }).ChosenIf([&player, value] {
            return player.PlayList->AlbumPlayMode == value;
        });
    };
    return Menu("N14", "저장한 목록",
        {
            Item("N15", "새 목록 만들기...", {}, [&player] { AskForNewAlbum(player); }),
            Item("N16", "목록 이름 바꾸기...", {}, [&player] { AskToRenameAlbum(player); }).EnabledIf(showsAlbum),
            Item("N18", "새 목록으로 복사...", {}, [&player] { AskToCopyAlbum(player, false); }).EnabledIf(showsAlbum),
            Item("N24", "목록 지우기...", {}, [&player] { AskToDeleteAlbum(player); }).EnabledIf([showsAlbum, &albums] {
                return showsAlbum() && !albums.Album().IsDefault();
            }),
            Line(),
            mode("N61", 0, "플레이어의 설정대로 재생"),
            mode("N62", 1, "무작위 재생"),
            mode("N63", 2, "순차 재생"),
        });
}

TMenuNode ImportRows(TPlayer& player)
{
    TAlbums& albums = *player.Albums;
    return Menu("N10", "가져오기",
        {
            Item("AddFileMenu", "목록에 파일 추가(&F)...", "A", [&player] { AskForFilesToAdd(player); }),
            Item("AddFolderMenu", "목록에 폴더 추가(&L)...", "F", [&player] { AskForFolderToAdd(player); }),
            Item("PL_URLAddMenu", "이름이나 주소로 추가(&N)...", "U", [&player] { AskForNameToAdd(player); }),
            Line(),
            Item(
                "MLPlaylist1", "새 목록과 미디어 라이브러리의 목록 찾기", {}, [&albums] { albums.RefreshAlbumList(); }),
            Item("N47", "새 목록을 찾고 이 목록 다시 읽기", {},
                [&albums] { albums.RefreshAlbumList([&albums] { albums.ReloadAlbum(); }); }),
            Line(),
            Item("N53", "클립보드에서 붙여넣기", "Ctrl+V", [&player] { Paste(player); }),
        });
}

TMenuNode ExportRows(TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    const auto hasRows = [&list] { return list.Count() > 0; };
    const auto hasChoice = [&list] { return list.Focused() >= 0 || !list.Selected().empty(); };
    const auto ofChosen = [&player](void (*deed)(TPlayer&, bool)) {
        return [&player, deed] { deed(player, !ChosenRows(*player.PlayList).empty()); };
    };
    return Menu("N12", "내보내기",
        {
            Item("SavePlayListMenu", "전체 목록을 파일로 저장(&S)...", "Ctrl+S",
                [&player] { SavePlayList(player, false); })
                .EnabledIf(hasRows),
            Item("N25", "선택한 항목을 파일로 저장(&A)...", "Ctrl+E", ofChosen(SavePlayList)).EnabledIf(hasChoice),
            Line(),
            Item("N29", "전체 목록으로 새 목록 만들기...", "Ctrl+N", [&player] { AskToCopyAlbum(player, false); })
                .EnabledIf([&list] { return !list.IsPlayQueueShown(); }),
            Item("N30", "선택한 항목으로 새 목록 만들기...", {}, ofChosen(AskToCopyAlbum))
                .EnabledIf([&list, hasChoice] { return !list.IsPlayQueueShown() && hasChoice(); }),
            Line(),
            Item("N51", "클립보드로 복사", "Ctrl+C",
                [&list] { QGuiApplication::clipboard()->setText(ClipboardText(list.Entries())); })
                .EnabledIf(hasChoice),
        });
}

TMenuNode ChangeRows(TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    const auto hasRows = [&list] { return list.Count() > 0; };
    const auto hasFocus = [&list] { return list.Focused() >= 0; };
    const auto hasChoice = [&list] { return list.Focused() >= 0 || !list.Selected().empty(); };
    const auto readAllTags = [&list] {
        for (int i = 0; i < list.Count(); i++)
            list.ReadEntryTag(i);
    };
    const auto hasFile = [&list] {
        const auto isFile = [&list](int row) { return IsWholeFile(list.GetEntryFileName(row)); };
        const std::vector<int> rows = list.Selected();
        return rows.empty() ? isFile(list.Focused()) : std::ranges::any_of(rows, isFile);
    };
    const auto removePlayed = [&list] {
        RemoveRows(list, RowsWhere(list, [&](int row) { return list.At(row).Played; }));
    };
    return Menu("ag1", "바꾸기/태그 읽기/삭제",
        {
            Item("ModifyFileMenu", "파일 바꾸기(&R)...", "Ctrl+R", [&player] { AskForOtherFile(player); })
                .EnabledIf(hasFocus),
            Item("N19", "이름이나 주소 바꾸기(&M)...", "Ctrl+M", [&player] { AskForOtherName(player); })
                .EnabledIf(hasFocus),
            Line(),
            Item("N9", "현재 파일의 태그 읽기(&T)", "Alt+T", [&list] { list.ReadEntryTag(list.Focused()); })
                .EnabledIf(hasFocus),
            Item("N8", "모든 파일의 태그 읽기(&G)", "Ctrl+G", readAllTags).EnabledIf(hasRows),
            Line(),
            Item("N17", "목록에서 모두 삭제(&E)", "Alt+Del", [&player] { ClearPlayList(player); }).EnabledIf(hasRows),
            Item("N31", "선택한 것만 남기고 목록에서 삭제(&L)", "Ctrl+Del", [&player] { KeepChosen(player); })
                .EnabledIf(hasChoice),
            Item("P2", "재생한 파일을 목록에서 삭제(&P)", "Shift+Alt+Del", removePlayed).EnabledIf(hasRows),
            Line(),
            Item("N35", "디스크에서 파일 삭제...", "Shift+Del", [&player] { DeleteFiles(player, true); })
                .EnabledIf(hasFile),
            Item("N46", "파일을 휴지통으로 보내기", "Shift+Ctrl+Del", [&player] { DeleteFiles(player, false); })
                .OncePerPress()
                .EnabledIf(hasFile),
            Line(),
            Item("N56", "파일 이름 바꾸기...", "Alt+R", [&player] { AskToRenameFile(player); }).EnabledIf([&list] {
                return IsWholeFile(list.GetEntryFileName(list.Focused()));
            }),
        });
}

} // namespace

TMenuNode::TRows SortRows(TPlayList& list, const std::array<const char*, 7>& names)
{
    constexpr const char* captions[] = { "폴더와 파일 이름순", "폴더와 파일 이름 역순", "제목순", "제목 역순",
        "파일 이름순", "파일 이름 역순", "무작위로 섞기" };
    TMenuNode::TRows rows;
    for (size_t mode = 0; mode < names.size(); mode++) {
        const auto sort = [&list, mode] { list.Sort(TTextList::TSortMode(mode)); };
        rows.push_back(Item(names[mode], captions[mode], {}, sort));
    }
    return rows;
}

TPlayListCommands::TPlayListCommands(TPlayer& player)
    : player(player)
    , menu(OwnRow("PlayListForm", ::Menu("RightPopupMenu", {}, MakeRows())))
{
}

TMenuNode::TRows TPlayListCommands::MakeRows()
{
    TPlayList& list = *player.PlayList;
    const auto hasRows = [&list] { return list.Count() > 0; };
    const auto hasFocus = [&list] { return list.Focused() >= 0; };
    const auto move = [&list](int delta) {
        return [&list, delta] {
            ChosenRows(list);
            list.MoveSelection(delta);
        };
    };
    const auto focused = [&list] { return FileOfEntry(list.GetEntryFileName(list.Focused())); };
    return {
        Item("N13", "메인 창 보이기/감추기", {}, [this] { player.Commands->Run(u"MainWindowVisible"); })
            .EnabledIf([this] { return !player.PlayListSide->IsDocked(); }),
        Line(),
        Item("P1", "재생(&P)", "P", [&list] { list.PlaySelected(); }).EnabledIf(hasRows),
        Line(),
        AlbumRows(player),
        ImportRows(player),
        ExportRows(player),
        ::Menu("N57", "재생 대기열",
            {
                Item("N58", "대기열에 추가", "Q", [&list] { QueueChosen(list); }).EnabledIf([&list] {
                    return list.Focused() >= 0 || !list.Selected().empty();
                }),
                Item("N59", "대기열 비우기", {}, [&list] { list.ClearPlayQueue(); }).EnabledIf([&list] {
                    return list.PlayQueue().Count() > 0;
                }),
            }),
        Line(),
        Item("N4", "모두 선택(&A)", "Ctrl+A", [&list] { list.Select(RowsWhere(list, [](int) { return true; })); })
            .EnabledIf(hasRows),
        Item("N6", "선택 반전(&I)", "Ctrl+I", [&list] { list.Select(UnselectedRows(list)); }).EnabledIf(hasRows),
        Item("N32", "선택 해제(&E)", "Ctrl+U", [&list] { list.Select({}); }).EnabledIf(hasRows),
        Line(),
        Item("N21", "위로(&U)", "Ctrl+Up", move(-1)).EnabledIf(hasRows),
        Item("N23", "아래로(&W)", "Ctrl+Down", move(1)).EnabledIf(hasRows),
        Item("N38", "재생 중인 파일 다음으로 이동(&G)", {}, [&list] { MoveBehindPlaying(list); }).EnabledIf([&list] {
            return list.Focused() >= 0 && list.GetCurrentIndex() >= 0;
        }),
        Item("N48", "목록에서 찾기(&F)...", "Ctrl+F", [this] { Find(false); }).EnabledIf(hasRows),
        Item("N49", "다음 찾기", "F3", [this] { Find(true); }).EnabledIf(hasRows),
        Line(),
        ChangeRows(player),
        ::Menu(
            "PlayListSortMenu", "재생 목록 정렬", SortRows(list, { "N33", "N40", "N41", "N42", "N43", "N44", "N45" }))
            .EnabledIf(hasRows),
        Item("N7", "제목 바꾸기(&T)...", "Ctrl+T", [this] { EditTitle(player); }).EnabledIf(hasFocus),
        Item("MenuItem5", "목록에서 삭제(&D)", "Del", [&list] { RemoveRows(list, ChosenRows(list)); })
            .EnabledIf(hasRows),
        Item("N37", "없는 파일을 목록에서 삭제(&R)", {}, [this] { RemoveMissingEntries(player); }).EnabledIf(hasRows),
        Line(),
        Item("O2", "폴더 열기/파일 찾기(&O)...", {}, [focused] { ShowInFolder(focused()); }).EnabledIf([focused] {
            return focused().startsWith(u'/') || IsInArchive(focused());
        }),
        Item("N36", "플러그인의 파일 정보...(&N)", {}, [this] { ShowPlugInsFileInfo(player); })
            .EnabledIf([this, focused] { return player.PlugIns && player.PlugIns->Input->HasInfoBox(focused()); }),
        Item("N34", "파일 정보(&B)...", {}, [this, &list] { player.Information->ToggleFileInfo(list.Focused()); }),
    };
}

void TPlayListCommands::Click(const QString& name)
{
    if (const TMenuNode* row = FindRow(menu, [&](const TMenuNode& each) { return each.Name == u'*' + name; }))
        player.Menus->Click(*row);
}

// A row that is grey keeps its keys: in the main window some of them delete the file that plays.
bool TPlayListCommands::Press(TShortCut keys)
{
    const bool isOwnKey = keys == EnterKey || keys == TextToShortCut(u"Ins");
    const TMenuNode* row =
        FindRow(menu, [keys](const TMenuNode& each) { return keys && TextToShortCut(each.Keys) == keys; });
    if (isOwnKey || row)
        FocusChosen(*player.PlayList);
    if (isOwnKey)
        Click(keys == EnterKey ? "P1" : "AddFileMenu");
    else if (row && !(row->IsOncePerPress && IsKeyHeld()))
        player.Menus->Click(*row);
    return isOwnKey || row;
}

void TPlayListCommands::AddDroppedFiles(int position, const QStringList& names)
{
    AddNames(player, names, player.Options<TPlayListOptions>().PlayListAddLast ? -1 : position, TAdding::Dropped);
}

void TPlayListCommands::Find(bool next)
{
    const auto search = [this, next](const QString& text) {
        findText = text;
        TPlayList& list = *player.PlayList;
        if (text.isEmpty())
            return;
        const QString key = SearchKey(text);
        for (int i = 0, start = next ? list.Focused() + 1 : 0; i < list.Count(); i++) {
            const int row = (start + i) % list.Count();
            const TPlayListEntry& entry = list.At(row);
            if (SearchKey(ReadableNames(entry.FileName + u'\n' + entry.Title)).contains(key)) {
                list.SelectRow(row); // alone: the next key means it, and others may be out of sight
                return;
            }
        }
        WideShowMessage(notFoundMsg);
    };
    if (next && !findText.isEmpty())
        search(QString(findText));
    else
        InputQueryWide(player.PlayListSide->Owner(), findTitleCaption, findTitleName, findText, search);
}
