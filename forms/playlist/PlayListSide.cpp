#include "forms/playlist/PlayListSide.h"

#include "forms/playlist/EntryFiles.h"
#include "forms/playlist/PlayListCommands.h"
#include "forms/playlist/PlayListForm.h"
#include "platform/threads/Post.h"
#include "playlist/Albums.h"
#include "skin/SkinHost.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinPackage.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowOptions.h"

#include <QEvent>

TPlayListSide::TPlayListSide(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , albums(std::make_unique<TAlbums>(*player.PlayList, *player.Settings))
{
    player.PlayListSide = this;
    player.Albums = albums.get();
    albums->AlbumsChanged = [this] { AlbumsChanged(); };
    albums->EntriesChanged = [this] {
        if (form)
            form->Rows().ListChanged();
    };
    albums->SaveFailed = ShowSaveError;

    TSkinLayout& main = player.Skin->Layout();
    main.OnClear = [this] { Undock(); };
    main.OnBuilt = [this] { MainLayoutBuilt(); };
    main.OnRecolour = [this] { ShowMainTabs(); };
    player.Skin->OnDockPlayList = [this](TSkinPanel& panel) { Dock(panel); };
}

TPlayListSide::~TPlayListSide()
{
    TSkinLayout& main = player.Skin->Layout();
    main.OnClear = main.OnBuilt = main.OnRecolour = nullptr;
    player.Skin->OnDockPlayList = nullptr;
    if (dock)
        dock->removeEventFilter(this);
    form.reset();
    player.PlayListSide = nullptr;
    player.Albums = nullptr;
}

TPlayListCommands& TPlayListSide::Commands()
{
    if (!commands)
        commands = std::make_unique<TPlayListCommands>(player);
    return *commands;
}

TPlayListForm& TPlayListSide::Form()
{
    if (form)
        return *form;
    form = std::make_unique<TPlayListForm>(player, Commands());
    form->OnClose = [this] { SetShown(false); };
    shownAlbum = albums->AlbumName();
    player.Skin->PlayListWindow = form.get();
    if (dock)
        form->DockIn(dock);
    return *form;
}

QWidget* TPlayListSide::Owner() const { return form && form->isVisible() ? form->window() : player.Window; }

// ---- seen or not ----------------------------------------------------------------------------------

bool TPlayListSide::IsShown() const { return dock ? dock->IsOpen : form && form->isVisible(); }

void TPlayListSide::SetShown(bool show)
{
    if (show == IsShown())
        return;
    QWidget& main = *player.Window;
    if (dock) {
        player.Skin->Layout().ChangePanel(dock);
        main.setFocus();
    } else if (show) {
        Form().Appear();
    } else {
        form->hide();
        if (!main.isVisible() && !main.isMinimized() && !player.Frame->Desktop().IsOn()) // nothing would be left
            player.Frame->ActivateByClick();
    }
    if (show)
        albums->RefreshAlbumList();
    Heartbeat(true);
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

// A skin's button opens and closes a panel without asking anybody.
void TPlayListSide::Heartbeat(bool isSlow)
{
    if (auto& stored = player.Options<TWindowOptions>().ViewPlayList; isSlow && stored != IsShown())
        stored.Set(IsShown());
}

// ---- the main window's layouts --------------------------------------------------------------------

void TPlayListSide::Dock(TSkinPanel& panel)
{
    if (dock)
        return;
    panel.IsToggled = true;
    panel.IsOpen = wasShown || IsShown();
    dock = &panel;
    panel.installEventFilter(this);
    player.Window->setFocusPolicy(Qt::ClickFocus); // a click beside the list takes the keys back
    if (form)
        form->DockIn(dock);
}

void TPlayListSide::Undock()
{
    wasShown = dock && dock->IsOpen;
    if (std::exchange(dock, nullptr) && form)
        form->DockIn(nullptr);
}

bool TPlayListSide::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == dock && event->type() == QEvent::Show && !form)
        Post(this, [this] { Form(); });
    return false;
}

void TPlayListSide::MainLayoutBuilt()
{
    if (std::exchange(wasShown, false) && !dock)
        Form().show();
    ShowMainTabs();
    if (std::exchange(skinName, player.Skin->SkinName()) != player.Skin->SkinName())
        Post(this, [this] { StandInForMain(); });
}

// There are skins that have their whole face in the playlist.
void TPlayListSide::StandInForMain()
{
    QString name = TPlayListForm::Kind.LayoutName;
    const auto file = dock ? std::nullopt : LoadSideLayout(*player.Skin, name, true);
    const auto wantsIt = [&](const QString& section) {
        return file->ReadString(section, u"Type").trimmed().compare(u"INFO", Qt::CaseInsensitive) == 0
            && file->ReadInteger(section, u"InVisibleMain", 0) != 0;
    };
    if (!file || std::ranges::none_of(file->ReadSections(), wantsIt))
        return;
    SetShown(true);
    player.Window->hide();
}

// ---- albums ---------------------------------------------------------------------------------------

void TPlayListSide::AlbumsChanged()
{
    ShowMainTabs();
    if (!form)
        return;
    form->ShowAlbums();
    if (std::exchange(shownAlbum, albums->AlbumName()) != albums->AlbumName())
        form->Rows().SetTopIndex(0);
}

void TPlayListSide::ShowMainTabs()
{
    TSkinLayout& main = player.Skin->Layout();
    if (main.TabControls.empty())
        return;
    TPixels frame;
    player.Skin->Package().LoadDIB(TPlayListForm::Kind.Background, frame, TSkinPackage::Optional);
    ShowAlbumTabs(player, main, frame);
}
