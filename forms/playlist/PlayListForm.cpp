#include "forms/playlist/PlayListForm.h"

#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "commands/ShortCut.h"
#include "core/texts/FontFamily.h"
#include "forms/playlist/EntryFiles.h"
#include "forms/playlist/PlayListCommands.h"
#include "playlist/Albums.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinSlider.h"
#include "skin/controls/SkinTabControl.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinFont.h"
#include "skin/package/SkinPackage.h"
#include "skin/package/SkinScale.h"
#include "widgets/Look.h"
#include "widgets/URLDragDrop.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QMenu>

namespace {

constexpr QSize frameSize(178, 111), standardSize(360, 453), leastSize(200, 150);

TSkinScale ScaleOf(const TPixels& frame) { return { { frame.Width(), frame.Height() }, frameSize }; }

TSkinPanel* PanelOn(QWidget& owner) { return new TSkinPanel(owner); }

QStringList Captions(QStringList albums)
{
    for (QString& name : albums)
        name = TAlbums::Caption(name);
    return albums;
}

} // namespace

struct TPlayListForm::TAlbumBox : QComboBox, TAligned {
    using QComboBox::QComboBox;
};

TListColors ListColorsOf(const TPixels& frame)
{
    if (frame.Width() <= 130 || frame.Height() <= 68)
        return {};
    const auto at = [&frame, scale = ScaleOf(frame)](int x, int y) {
        const QRect spot = scale(QRect(x, y, 1, 1));
        return QColor(frame.GetPixel(spot.x(), spot.y()));
    };
    return { at(30, 47), at(30, 68), at(130, 47), at(130, 68) };
}

void ShowAlbumTabs(TPlayer& player, TSkinLayout& layout, const TPixels& frame)
{
    const TListColors colors = ListColorsOf(frame);
    TAlbums& albums = *player.Albums;
    const QStringList names = albums.BoxNames();
    for (TSkinTabControl* tabs : layout.TabControls) {
        tabs->Scale = ScaleOf(frame);
        tabs->SetColors({ colors.Back, colors.Text, colors.PlayedText(), colors.SelBack });
        tabs->SetTabs(Captions(names), int(names.indexOf(albums.AlbumName())));
        if (!tabs->OnChange)
            tabs->OnChange = [&albums](int index) { albums.LoadAlbum(albums.BoxNames().value(index)); };
    }
}

TPlayListForm::TPlayListForm(TPlayer& player, TPlayListCommands& commands)
    : TSideWindow(player, Kind, player.Options<TPlayListOptions>().PLAlphaValue)
    , commands(commands)
    , listPanel(PanelOn(Area))
    , albumPanel(PanelOn(*listPanel))
    , albumBox(new TAlbumBox(albumPanel))
    , rows(new TPlayListBox(listPanel, *player.PlayList, player.Options<TPlayListOptions>()))
    , slider(new TSkinSlider(Area))
{
    WearLook();
    setWindowTitle(player.Window->windowTitle());
    connect(player.Window, &QWidget::windowTitleChanged, this, &QWidget::setWindowTitle);
    setFocusPolicy(Qt::ClickFocus);
    setFocusProxy(rows);
    Area.OnPaint = [this](TPixels& target, const QRect& clip) { PaintFrame(target, clip); };
    listPanel->setObjectName("PlayListPanel");
    albumPanel->setObjectName("AlbumPanel");
    albumPanel->Align = TAlign::Top;
    albumPanel->Place.Height = 28;
    AddButtons();

    albumBox->setObjectName("AlbumBox");
    albumBox->setFocusPolicy(Qt::NoFocus);
    connect(albumBox, &QComboBox::activated, this,
        [&albums = *player.Albums](int index) { albums.LoadAlbum(albums.BoxNames().value(index)); });

    slider->setObjectName("PL_ScrollSlider");
    slider->VertSlider = true;
    slider->Transparent = TDrawMode::AlphaOrColorKey;
    slider->OnChange = [this](TSkinSlider&) { FollowSlider(); };
    slider->OnMove = [this](TSkinSlider& moved, QPoint) { moved.IsDragged() ? FollowSlider() : void(); };
    rows->OnScroll = [this] { UpdateSlider(); };
    rows->OnPress = [&player] { player.Skin->HidePopups(); };
    player.Options<TPlayListOptions>().OnChange(this, [this](const TOptionRow&) { TakeFont(); });

    auto* target = new TURLDragDrop(*this);
    target->TakesText = [&player] { return bool(player.Options<TCommandOptions>().AdvancedDragDrop); };
    target->OnDrop = [this](const QStringList& names, Qt::KeyboardModifiers) {
        this->commands.AddDroppedFiles(rows->RowAt(rows->mapFromGlobal(QCursor::pos())), names);
    };

    LoadSkin();
    RestorePlace(standardSize);
}

void TPlayListForm::AddButtons()
{
    titleButtons = { &AddButton(Area, "PL_MenuButton", u"PlayListMenuButtonCmd", { 2, 2, 11, 11 }),
        &AddButton(Area, "PL_CloseButton", u"PlayListCloseButtonCmd", { -13, 2, 11, 11 }) };

    using TButton = std::pair<const char*, QStringView>;
    constexpr TButton below[] = {
        { "PL_FileAddButton", u"PlayListAddFileCmd" },
        { "PL_FolderAddButton", u"PlayListAddFolderCmd" },
        { "PL_ItemDelButton", u"PlayListItemDelCmd" },
        { "PL_ItemClearButton", u"PlayListClearAllCmd" },
        { "PL_ItemSortButton", u"PlayListSortCmd" },
        { "PL_ItemUpButton", u"PlayListUpItemCmd" },
        { "PL_ItemDownButton", u"PlayListDownItemCmd" },
        { "PL_ItemCheckButton", u"PlayListItemCheckCmd" },
        { "PL_SaveListButton", u"PlayListSaveListCmd" },
    };
    for (int i = 0; const auto& [name, command] : below)
        AddButton(Area, name, command, { 9 + 32 * i++, -35, 32, 32 });

    constexpr TButton besideAlbums[] = {
        { "PL_NewAlbumButton", u"PlayListNewAlbumCmd" },
        { "PL_RenAlbumButton", u"PlayListRenAlbumCmd" },
        { "PL_CopyAlbumButton", u"PlayListCopyAlbumCmd" },
        { "PL_DelAlbumButton", u"PlayListDelAlbumCmd" },
    };
    for (int i = 0; const auto& [name, command] : besideAlbums)
        AddButton(*albumPanel, name, command, { -95 + 24 * i++, 3, 21, 21 });
}

// ---- the skin -------------------------------------------------------------------------------------

void TPlayListForm::ShowDefaultLayout()
{
    rows->setParent(listPanel); // else it would go with the tabs that hold it
    for (QWidget* control : std::initializer_list<QWidget*> { listPanel, albumPanel, albumBox, rows, slider })
        control->show();
}

void TPlayListForm::SkinLoaded()
{
    TSkinPackage& package = player.Skin->Package();
    package.LoadDIB("PL_ScrollSlider_Ruler.Bmp", slider->BarImage, TSkinPackage::Optional);
    package.LoadDIB("PL_ScrollSlider_RulerSel.Bmp", slider->Bar2Image, TSkinPackage::Optional);
    package.LoadDIB("PL_ScrollSlider.Bmp", slider->ThumbImage, TSkinPackage::Optional);

    Scale = ScaleOf(Background);
    const TListColors colors = ListColorsOf(Background);
    rows->SetColors(colors);
    listPanel->Color = albumPanel->Color = colors.Back;
    for (TSkinTabControl* tabs : Layout().TabControls) {
        if (tabs->parentWidget() == listPanel && rows->parentWidget() == listPanel)
            tabs->SetPage(rows);
    }
    const QSize least(
        std::clamp(Layout().InfoInteger(u"MinWidth", leastSize.width()), 0, 4096), Scale(leastSize.height()));
    setMinimumSize(isWindow() ? least : QSize(0, 0));
    PlaceControls();
    TakeFont();
    if (isWindow())
        rows->setFocus();
    update();
}

void TPlayListForm::PlaceControls()
{
    const auto key = [this](QStringView name, int standard) {
        return std::clamp(Layout().InfoInteger(name, standard), 0, 4096);
    };
    listPanel->Place = { key(u"PlayListLeft", 13), key(u"PlayListTop", 20), -key(u"PlayListRight", 20),
        -key(u"PlayListBottom", 37) };
    listPanel->Align = listPanel->Place.IsSet() ? TAlign::None : TAlign::Client;
    slider->Place = { -key(u"PLScrollLeft", 15), key(u"PLScrollTop", 20),
        std::max({ slider->ThumbImage.Width() / 2, slider->BarImage.Width(), 1 }), -key(u"PLScrollBottom", 35) };
    const int margin = key(u"AlbumListMargin", 0);
    albumBox->Place = { 0, 2, margin > 0 ? -margin : -100, 23 };
    for (const TSkinPanel* panel : { &Area, listPanel, albumPanel })
        ArrangeChildren(*panel);
}

// Until a person chooses a font, the layout may name one.
void TPlayListForm::TakeFont()
{
    const auto& options = player.Options<TPlayListOptions>();
    const auto isChosen = [](const TOptionRow& option) { return option.Value() != option.Standard(); };
    const int size = Layout().InfoInteger(u"FontSize", 0);
    QFont font(AvailableFamily(options.PlayListFontName), std::max<int>(options.PlayListFontSize, 1));
    if (size > 0 && !isChosen(options.PlayListFontName) && !isChosen(options.PlayListFontSize))
        font = SkinFont(Layout().InfoText(u"FontName", options.PlayListFontName), std::min(size, 100), false);
    rows->setFont(font);
    rows->SetTopIndex(rows->TopIndex());
    for (TSkinTabControl* tabs : Layout().TabControls)
        tabs->setFont(font);
    ShowAlbums();
}

void TPlayListForm::PaintFrame(TPixels& target, const QRect& clip) const
{
    target.FillRectColor(clip.x(), clip.y(), clip.width(), clip.height(), listPanel->Color.rgba());
    const auto piece = [&](const QRect& part, int x, int y) {
        const QRect from = Scale(part);
        DrawPixels(clip, target, x, y, from.width(), from.height(), Background, from.x(), from.y(), TDrawMode::Opaque);
    };
    const int title = IsActive() ? 0 : 21;
    const int right = width() - Scale(25), bottom = height() - Scale(37), middle = (width() - Scale(100)) / 2;
    for (int y = 0; y < height(); y += Scale(29)) {
        piece({ 0, 42, 25, 29 }, 0, y);
        piece({ 153, 42, 25, 29 }, right, y);
    }
    for (int x = 0; x < width(); x += Scale(25)) {
        piece({ 127, title, 25, 20 }, x, 0);
        piece({ 127, 73, 25, 37 }, x, bottom);
    }
    piece({ 0, title, 25, 20 }, 0, 0);
    piece({ 153, title, 25, 20 }, right, 0);
    piece({ 26, title, 100, 20 }, middle, 0);
    piece({ 0, 73, 25, 38 }, 0, bottom);
    piece({ 153, 73, 25, 37 }, right, bottom);
    piece({ 26, 73, 100, 37 }, middle, bottom);
}

void TPlayListForm::ActiveChanged()
{
    for (TSkinButton* button : titleButtons)
        button->setEnabled(IsActive() || !Layout().Info.UseInactiveMode);
    Area.update(0, 0, width(), Scale(20));
}

// ---- albums and rows ------------------------------------------------------------------------------

void TPlayListForm::ShowAlbums()
{
    const QStringList names = player.Albums->BoxNames();
    albumBox->clear();
    albumBox->addItems(Captions(names));
    albumBox->setCurrentIndex(int(names.indexOf(player.Albums->AlbumName())));
    ShowAlbumTabs(player, Layout(), Background);
}

// An upright slider grows upwards, so it counts the rows below zero.
void TPlayListForm::UpdateSlider()
{
    slider->SetRange(std::min(rows->VisibleRows() - player.PlayList->Count(), 0), 0);
    slider->SetPosition(-rows->TopIndex());
}

void TPlayListForm::FollowSlider()
{
    TPlayList& list = *player.PlayList;
    const int before = rows->TopIndex();
    rows->SetTopIndex(-slider->Position());
    if (rows->TopIndex() != before && list.Selected().empty())
        list.Focus(std::min(rows->TopIndex() + rows->VisibleRows() / 2, list.Count() - 1));
}

void TPlayListForm::showEvent(QShowEvent* event)
{
    if (!event->spontaneous())
        player.PlayList->ResetSearchStart();
}

TMenuNode::TRows TPlayListForm::OwnRows() { return { commands.Menu() }; }

void TPlayListForm::keyPressEvent(QKeyEvent* event)
{
    if (!commands.Press(ShortCutOf(*event)))
        TSideWindow::keyPressEvent(event);
}

// A song that starts while the menu is open selects its own row. What the menu does is meant for those chosen now.
void TPlayListForm::contextMenuEvent(QContextMenuEvent*)
{
    TPlayList& list = *player.PlayList;
    std::vector<TChosenEntry> chosen;
    for (const int row : list.Selected())
        chosen.emplace_back(list, row);
    player.Menus->PopupSubMenuAt(commands.Menu());
    const auto chooseAgain = [&list, chosen, focused = TChosenEntry(list)] {
        std::vector<int> rows;
        for (const TChosenEntry& entry : chosen)
            rows.push_back(entry.RowIn(list));
        const TPlayList::TUpdate update(list);
        list.Select(rows);
        list.Focus(focused.RowIn(list));
    };
    if (const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget()))
        connect(menu, &QMenu::aboutToHide, this, chooseAgain); // before its row is clicked
}
