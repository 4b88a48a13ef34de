// The albums, to play them or only to look into them.
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "engine/EngineHost.h"
#include "menus/PlayListMenus.h"
#include "menus/SpecialRows.h"
#include "playlist/Albums.h"
#include "skin/StatusDisplay.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessage openAlbumMsg { "OpenAlbumMsg", "저장한 목록을 열었습니다." };

void SayOpened(TPlayer& player, const QString& name)
{
    player.Host->ShowMessage(TAlbums::Caption(name) + '\r' + openAlbumMsg);
}

// In list mode a row only shows its album, and has no key.
TMenuNode::TRows BuildAlbumMenu(TPlayer& player, bool listMode)
{
    constexpr int withKeys = 10;
    TAlbums& albums = *player.Albums;
    QStringList names = listMode ? albums.BoxNames() : albums.MenuNames();
    names.removeOne(TAlbums::QueueName);
    TMenuNode::TRows rows;
    for (int i = 0; i < names.size(); i++) {
        const auto click = [&player, &albums, listMode, name = names[i]] {
            if (listMode) {
                albums.LoadAlbum(name);
            } else {
                albums.SelectAlbumAndPlay(name);
                albums.WhenLoaded([&player, name] { SayOpened(player, name); });
            }
        };
        const QString rowName = listMode ? QString() : "_AlbumMenu" + QString::number(i);
        rows.push_back(
            DataItem(rowName, Numbered(i, TAlbums::Caption(names[i])), click).Chosen(names[i] == albums.AlbumName()));
        if (!listMode && i < withKeys)
            rows.back().Keys = "Shift+" + QString::number((i + 1) % withKeys);
    }
    return rows;
}

} // namespace

bool PlayNeighbourAlbum(TPlayer& player, int step)
{
    return player.Albums->PlayNeighbour(step, [&player](const QString& name) { SayOpened(player, name); });
}

TMenuNode AlbumOpenMenu(TPlayer& player)
{
    player.Commands->AddLabel(LabelAlbumList, [&player](bool) { return TAlbums::Caption(player.Albums->AlbumName()); });
    player.Commands->Add(u"AlbumListCmd", { [&player] {
        player.Menus->PopupSubMenuAt(
            Menu("AlbumList", {}, BuildAlbumMenu(player, true)), player.Commands->Sender().Control);
    } });
    return Menu("AlbumOpenMenu", "저장한 목록 열기",
        {
            Item("N252", "이전 목록", "Ctrl+Up", [&player] { PlayNeighbourAlbum(player, -1); }),
            Item("N253", "다음 목록", "Ctrl+Down", [&player] { PlayNeighbourAlbum(player, 1); }),
            Line("N254"),
            Listed([&player] { return BuildAlbumMenu(player, false); }),
        })
        .VisibleIf([&player] { return !player.Albums->MenuNames().isEmpty(); });
}
