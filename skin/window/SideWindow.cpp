#include "skin/window/SideWindow.h"

#include "commands/MenuTree.h"
#include "commands/Shortcuts.h"
#include "core/CommandNames.h"
#include "core/settings/StoredPlace.h"
#include "platform/window/BlackGround.h"
#include "platform/window/ManagerHabits.h"
#include "platform/window/Monitors.h"
#include "platform/window/SizeMove.h"
#include "platform/window/Snapping.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinButton.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinPackage.h"
#include "skin/window/FreePlace.h"
#include "widgets/FrontWindow.h"
#include "widgets/StickyWindow.h"
#include "widgets/Translator.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainterPath>
#include <QScreen>

constexpr Qt::WindowFlags floating = Qt::Tool | Qt::FramelessWindowHint;
constexpr int restsAfter = 300; // ms without a move
constexpr QLatin1String overlaps("Overlaps");

TSideWindow::TSideWindow(TPlayer& player, const TKind& kind, TOption<int>& alpha)
    : QWidget(player.Window, floating)
    , player(player)
    , Area(*new TSkinPanel(*this))
    , kind(kind)
    , alpha(alpha)
    , layout(std::make_unique<TSkinLayout>(Area, Area, *player.Skin))
    , asked(kind.LayoutName)
{
    setObjectName(kind.Name);
    setWindowRole(kind.Name); // by which a session's windows are told apart
    Area.setObjectName(kind.AreaName);
    if (!kind.IsSizable)
        layout->Mover.Sizable = {};
    MakeSticky();
    ReturnKeysTo(*this);
    ShowHintsBesideOurs(*this);
    LeaveKeysToOwner(*this);
    StayBelowDialogs(*this);

    layout->OnSkinChange = [this] {
        built.clear();
        LoadSkin(this->kind.LayoutName);
    };
    layout->OnMainChange = [this] { LoadSkin(); };
    layout->OnRecolour = [this] { LoadPictures(); };
    player.Skin->Add(*layout);
    player.Window->installEventFilter(this);

    resting.setSingleShot(true);
    resting.setInterval(restsAfter);
    connect(&resting, &QTimer::timeout, this, &TSideWindow::Rests);
    WatchMonitors(this, [this] {
        isToSettle = true; // what a window manager does now is nobody's choice
        resting.start();
    });

    setWindowOpacity(alpha / 255.0);
    for (TOptionGroup* group : player.Settings->Options().All()) {
        if (std::ranges::count(group->Rows(), &alpha) > 0)
            group->OnChange(this, [this](const TOptionRow&) { setWindowOpacity(this->alpha / 255.0); });
    }
}

TSideWindow::~TSideWindow()
{
    if (resting.isActive())
        StorePlace();
    player.Skin->Remove(*layout);
    Area.OnPaint = nullptr;
}

TSideWindow* TSideWindow::Around(QWidget* control)
{
    for (; control; control = control->parentWidget()) {
        if (auto* side = dynamic_cast<TSideWindow*>(control))
            return side;
    }
    return nullptr;
}

// ---------------------------------------------------------------- the skin

std::optional<TIniFile> LoadSideLayout(TSkinHost& skin, QString& name, bool hasVariants)
{
    const TSkinMode mode = skin.Mode();
    const char* word = mode == TSkinMode::Disc ? "DVD"
        : mode == TSkinMode::Television        ? "WDM"
        : mode == TSkinMode::Sound             ? "Audio"
                                               : "Video";
    if (auto variant = hasVariants ? skin.Package().LoadLayout(word + name, true) : std::nullopt) {
        name.prepend(word);
        return variant;
    }
    return skin.Package().LoadLayout(name, true);
}

TSkinButton& TSideWindow::AddButton(TSkinPanel& panel, const char* name, QStringView command, const TSkinPlace& place)
{
    auto* button = new TSkinButton(panel);
    buttons.push_back(button);
    button->setObjectName(name);
    button->Place = place;
    button->Transparent = TDrawMode::AlphaOrColorKey;
    button->Tag = CommandNumberByName(command);
    button->SetShownHint(player.Skin->HintFor(button->Tag, {}));
    button->OnClick = [this](TSkinButton& clicked) { player.Skin->RunCommand(clicked.Tag, { &clicked, {} }); };
    return *button;
}

void TSideWindow::LoadSkin(const QString& layoutName)
{
    TSkinHost& skin = *player.Skin;
    if (!layoutName.isEmpty())
        asked = layoutName;
    QString name = asked;
    auto file = LoadSideLayout(skin, name, asked.compare(QLatin1String(kind.LayoutName), Qt::CaseInsensitive) == 0);
    if (name.compare(built, Qt::CaseInsensitive) == 0) {
        layout->Recolour();
        return;
    }
    built = name;

    // The built-in skin has only blanks for the own buttons. A skin that brings neither pictures for them nor a layout
    // would leave a window that can't even be closed.
    const auto isBlank = [&skin](const TSkinButton* button) {
        TPixels picture;
        skin.Package().LoadDIB(button->objectName() + ".Bmp", picture, TSkinPackage::Optional);
        return picture.Height() <= 1;
    };
    if (!file && std::ranges::all_of(buttons, isBlank))
        file = skin.Package().LoadBuiltInLayout(kind.LayoutName);

    for (TSkinButton* button : buttons)
        button->show();
    ShowDefaultLayout();
    layout->Build(file.value_or(TIniFile()), skin.Mode() == TSkinMode::Sound);
    LoadPictures();
    setCursor(skin.Cursor(Qt::ArrowCursor));
    UpdateRegion();
    SetActive(isActive);
    skin.SetTitleText(skin.TitleText());
    skin.UpdateStates();
}

void TSideWindow::LoadPictures()
{
    TSkinPackage& package = player.Skin->Package();
    package.LoadDIB(layout->InfoText(u"Background", kind.Background), Background, TSkinPackage::Optional);
    for (TSkinButton* button : buttons)
        package.LoadDIB(button->objectName() + ".Bmp", button->Image, TSkinPackage::Optional);
    const QSize before = size(), wanted = ChosenSize();
    SkinLoaded();
    if (isPlaced && isWindow()) {
        FitHeight(wanted);
        isToSettle |= size() != before;
    }
    ArrangeChildren(Area);
    Area.update();
}

void TSideWindow::UpdateRegion()
{
    if (const double radius = layout->Info.SkinRoundRect / 2.0; radius > 0 && isWindow()) {
        QPainterPath path;
        path.addRoundedRect(rect(), radius, radius);
        setMask(QRegion(path.toFillPolygon().toPolygon()));
    } else if (!mask().isEmpty()) {
        clearMask();
    }
}

void TSideWindow::SetActive(bool active)
{
    isActive = active;
    layout->SetWindowActive(active);
    ActiveChanged();
}

// ---------------------------------------------------------------- its place

void TSideWindow::MakeSticky()
{
    sticky = new TStickyWindow(*this);
    sticky->SetSlack(10);
    sticky->Follow(layout->Mover);
}

static bool FillsScreen(const QWidget& window) { return window.isMaximized() || window.isFullScreen(); }

// A glued window stands beside the main one, wherever that has gone and whatever their sizes are now.
QRect TSideWindow::PlaceAtHome() const
{
    const QWidget& main = *player.Window;
    const QRect before(home->Place, home->Size);
    QRect place(home->Place, size());
    if (!home->Corner)
        return place;
    if (home->Corner != Qt::TopRightCorner && home->Corner != Qt::BottomRightCorner
        && before.right() < home->CornerPlace.x())
        place.moveRight(before.right());
    if (home->Corner != Qt::BottomLeftCorner && home->Corner != Qt::BottomRightCorner
        && before.bottom() < home->CornerPlace.y())
        place.moveBottom(before.bottom());
    // Under a film that fills the screen it stays where it is. One that has stepped aside may have done so because the
    // film's window went to another monitor: its home went there, too.
    const bool isLarge = FillsScreen(main);
    if (const QRect normal = isLarge ? main.normalGeometry() : FrameOf(main);
        !isLarge || (standIn && normal != main.geometry()))
        place.translate(PointAt(normal, *home->Corner) - home->CornerPlace);
    return place;
}

static QList<QRect> SideWindowsBut(const TSideWindow* one)
{
    QList<QRect> places;
    for (const QWidget* other : QApplication::topLevelWidgets()) {
        if (other != one && other->isVisible() && dynamic_cast<const TSideWindow*>(other))
            places += FrameOf(*other);
    }
    return places;
}

// Where no person has left it so, as in a larger skin.
bool TSideWindow::HidesAnother(const QRect& place) const
{
    return !home->Overlaps && std::ranges::any_of(QApplication::topLevelWidgets(), [&](const QWidget* window) {
        const auto* other = dynamic_cast<const TSideWindow*>(window);
        if (!other || other == this || !other->isVisible() || (other->home && other->home->Overlaps))
            return false;
        const bool goesHome = other->isToSettle && other->home;
        return (goesHome ? other->PlaceAtHome() : FrameOf(*other)).intersects(place);
    });
}

// Though another monitor is free.
static bool HidesFilm(const QRect& place, const QWidget& main)
{
    const QRect film = main.screen()->geometry();
    return main.isFullScreen() && place.intersects(film)
        && std::ranges::any_of(
            QGuiApplication::screens(), [&film](const QScreen* each) { return !each->geometry().intersects(film); });
}

QPoint TSideWindow::PlaceBesideMain() const
{
    QList<QRect> workAreas;
    for (const QScreen* monitor : QGuiApplication::screens()) {
        if (!HidesFilm(monitor->geometry(), *player.Window))
            workAreas += monitor->availableGeometry();
    }
    const QWidget& stage = player.Skin->MainPanel();
    return FreePlace(size(), FrameOf(*player.Window), { stage.mapToGlobal(QPoint()), stage.size() },
        SideWindowsBut(this), workAreas);
}

static int VisiblePixels(const QRect& place)
{
    int pixels = 0;
    for (const QScreen* monitor : QGuiApplication::screens()) {
        const QRect shown = monitor->availableGeometry() & place;
        pixels += shown.width() * shown.height();
    }
    return pixels;
}

// How much of a window a person has left in sight. What is now out of reach was whole on a monitor that is away.
static int LeftInSight(const QRect& home)
{
    return IntoWorkArea(home) == home ? VisiblePixels(home) : home.width() * home.height();
}

// Pushes a window into its monitor, if a part of it is seen there.
static QRect PushedIntoSight(const QRect& place, const QScreen& usual)
{
    const QScreen* monitor = QGuiApplication::screenAt(place.center());
    const QRect area = (monitor ? *monitor : usual).availableGeometry();
    return area.intersects(place) ? PushedInto(area, place) : place;
}

// It stands at home, if as much of it can be seen there as a person has left in sight, and no film has to be seen
// there. Else it steps aside until there is room again: along the main window's edge, if that is enough.
void TSideWindow::Settle()
{
    if (!isWindow())
        return;
    const QWidget& main = *player.Window;
    QRect place = home ? PlaceAtHome() : QRect();
    wouldHideFilm = HidesFilm(place, main);
    const bool isSeen = home && IntoWorkArea(place) == place && (home->IsOnFilm || !wouldHideFilm)
        && VisiblePixels(place) >= LeftInSight({ home->Place, size() }) && !HidesAnother(place);
    if (!isSeen) {
        const QList<QRect> neighbours = SideWindowsBut(this) + QList { FrameOf(main) };
        const auto isFree = [&](const QRect& there) {
            return home && IntoWorkArea(there) == there
                && std::ranges::none_of(neighbours, [&](const QRect& each) { return each.intersects(there); });
        };
        const QRect pushed = PushedIntoSight(place, *main.screen());
        const bool stays = wouldHideFilm && isFree(geometry());
        place = stays ? geometry() : isFree(pushed) ? pushed : QRect(PlaceBesideMain(), size());
    }
    const bool isAside = !isSeen && (home || place.intersects(FrameOf(main)) || HidesFilm(main.geometry(), main));
    standIn = isAside ? std::optional(place.topLeft()) : std::nullopt; // else it is at home there now
    move(place.topLeft());
}

void TSideWindow::RestorePlace(QSize size)
{
    standard = size;
    const TSettingsKey area = player.Settings->OpenArea();
    const TStoredPlace stored(area, kind.Prefix, TStoredPlace::ofTheSkin);
    QSize chosenSize = kind.IsSizable ? stored.Size(standard) : standard;
    if (!area.ValueExists(kind.Prefix + overlaps)) { // an earlier version stored what the skin had made of it
        if (TSkinScale::IsOfAny(chosenSize.width(), standard.width()))
            chosenSize.setWidth(standard.width());
        if (TSkinScale::IsOfAny(chosenSize.height(), standard.height()))
            chosenSize.setHeight(standard.height());
    }
    TakeSize(chosenSize);
    if (stored.HasCorner()) {
        const QString glued = kind.Prefix + QStringLiteral("Corner");
        const TStoredPlace there(area, glued);
        home = THome { stored.Corner(), there.Size(this->size()), {}, there.Corner(),
            area.ReadOptionBool(kind.Prefix + overlaps, true) };
        if (const int corner = area.ReadOptionInteger(glued, -1);
            corner >= Qt::TopLeftCorner && corner <= Qt::BottomRightCorner)
            home->Corner = sticky->LastCorner = Qt::Corner(corner);
    }
    Settle();
    isPlaced = true;
}

void TSideWindow::StorePlace()
{
    resting.stop();
    CorrectPlace(*this);
    if (!isWindow() || !IsAtHome() || (home && home->Place == pos() && FillsScreen(*player.Window)))
        return;
    standIn.reset();
    const auto others = SideWindowsBut(this);
    const auto isCovered = [this](const QRect& other) { return other.intersects(FrameOf(*this)); };
    const bool isWhereItWas = home && home->Place == pos();
    const bool isOnFilm = HidesFilm(geometry(), *player.Window) || (isWhereItWas && home->IsOnFilm); // by a hand
    home = THome { pos(), size(), sticky->HeldCorner(), {}, std::ranges::any_of(others, isCovered), isOnFilm };
    if (home->Corner)
        home->CornerPlace = PointAt(FrameOf(*player.Window), *home->Corner);
    const TSettingsKey area = player.Settings->OpenArea();
    const TStoredPlace stored(area, kind.Prefix, TStoredPlace::ofTheSkin);
    stored.StoreCorner(pos());
    const QString glued = kind.Prefix + QStringLiteral("Corner");
    area.WriteInteger(glued, home->Corner ? int(*home->Corner) : -1);
    const TStoredPlace there(area, glued);
    there.StoreCorner(home->CornerPlace);
    there.StoreSize(home->Size);
    area.WriteBool(kind.Prefix + overlaps, home->Overlaps);
    if (kind.IsSizable)
        stored.StoreSize(ChosenSize());
}

// Its buttons lie at the bottom, so it is never higher than the room that the monitor has there.
void TSideWindow::FitHeight(QSize wanted)
{
    const QScreen* monitor = QGuiApplication::screenAt({ geometry().center().x(), std::max(y(), 0) });
    if (!kind.IsSizable || !isWindow() || !monitor)
        return;
    const QRect area = monitor->availableGeometry();
    const int room = area.bottom() + 1 - std::max(y(), area.top());
    TakeSize(wanted, room);
}

// A side that nobody has chosen, and so is the standard one, follows the skin.
void TSideWindow::TakeSize(QSize wanted, std::optional<int> room)
{
    const auto here = [this](int length, int standard) {
        return kind.IsSizable && length == standard ? Scale(standard) : length;
    };
    const QSize most = player.Window->screen()->virtualSize();
    chosen = wanted;
    given = QSize(here(wanted.width(), standard.width()), here(wanted.height(), standard.height()))
                .boundedTo({ most.width(), room.value_or(most.height()) })
                .expandedTo(minimumSize());
    if (given != size())
        resize(given);
}

QSize TSideWindow::ChosenSize() const
{
    return { width() == given.width() ? chosen.width() : width(),
        height() == given.height() ? chosen.height() : height() };
}

void TSideWindow::Rests()
{
    // Where the main window is still in a hand, or was just now, glued ones may yet be put back beside it.
    const bool isHeld = player.Skin->Layout().Mover.IsActive();
    if (std::exchange(wasMainHeld, isHeld) || isHeld)
        return resting.start();
    QWidget& main = *player.Window;
    // What has only left a film in full screen comes back to a maximised one.
    const bool comesBack = wouldHideFilm && !main.isFullScreen();
    const bool staysOverFilm = standIn && !comesBack && FillsScreen(main) && IntoWorkArea(geometry()) == geometry()
        && !HidesFilm(geometry(), main);
    if (main.isVisible() && std::exchange(isToSettle, false) && !staysOverFilm) {
        CorrectPlace(main);
        Settle();
    }
    FitHeight(ChosenSize());
    if (!resting.isActive()) // else once the window manager has answered
        StorePlace();
}

std::optional<QRect> TSideWindow::ChosenPlace() const
{
    if (dueWhenRestored && isMinimized())
        return *dueWhenRestored;
    if (!isWindow() || !isVisible() || !(home || IsAtHome()))
        return {};
    return QRect(IsAtHome() ? pos() : PlaceAtHome().topLeft(), ChosenSize());
}

void TSideWindow::GoTo(const std::optional<QRect>& place)
{
    dueWhenRestored.reset();
    if (!isWindow() || !isVisible())
        return;
    if (isMinimized()) { // the toolkit would bring it back for that, without the main window
        dueWhenRestored.emplace(place);
        return;
    }
    if (place)
        TakeSize(place->size());
    const bool isThere = place && home && PlaceAtHome().topLeft() == place->topLeft();
    if (place && !isThere && HidesFilm(*place, *player.Window)) { // it goes there when the film leaves full screen
        home = THome { place->topLeft(), size(), {}, {}, home && home->Overlaps };
    } else if (place && !isThere) {
        move(place->topLeft());
        isToSettle = false;
        standIn.reset();
        StorePlace();
    }
    Settle();
}

void TSideWindow::Appear()
{
    Settle();
    ShowWindow(*this, QApplication::activeWindow());
}

void TSideWindow::DockIn(QWidget* panel)
{
    if (!panel && isWindow())
        return;
    if (resting.isActive())
        StorePlace();
    parentWidget()->removeEventFilter(this);
    player.Window->installEventFilter(this);
    if (panel) {
        SizeMove& mover = layout->Mover;
        mover.OnBegin = mover.OnEnd = nullptr;
        mover.OnSnap = nullptr;
        delete std::exchange(sticky, nullptr);
        setParent(panel, Qt::Widget);
        panel->installEventFilter(this);
        SkinLoaded();
        setGeometry(panel->rect());
        show();
    } else {
        setParent(player.Window, floating);
        MakeSticky();
        SkinLoaded();
        RestorePlace(standard);
    }
    UpdateRegion();
}

bool TSideWindow::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize && !isWindow() && watched == parent())
        setGeometry(parentWidget()->rect());
    if (watched == player.Window)
        MainChanges(*event);
    return false;
}

void TSideWindow::MainChanges(const QEvent& event)
{
    const SizeMove& mover = player.Skin->Layout().Mover;
    switch (event.type()) {
    case QEvent::Resize:
    case QEvent::Move: // unless a hand does it, a glued window may be taken beyond the screen
        wasMainHeld = wasMainHeld || mover.IsActive() || (event.spontaneous() && IsMouseButtonDown());
        isToSettle |= event.type() == QEvent::Resize ? !mover.IsSizing()
                                                     : !mover.IsActive() && !(event.spontaneous() && wasMainHeld);
        if (isWindow() && isVisible())
            resting.start();
        break;
    case QEvent::WindowStateChange: { // a maximised window may fill its screen with the size that it has
        const Qt::WindowStates before = static_cast<const QWindowStateChangeEvent&>(event).oldState();
        if ((before ^ player.Window->windowState()) & Qt::WindowFullScreen) {
            isToSettle = true;
            if (isVisible())
                resting.start();
        }
        break;
    }
    case QEvent::Show:
        isMainClosed = false;
        if (isToSettle && isVisible())
            resting.start();
        break;
    case QEvent::Hide: // the film is on the desktop, or all goes to the tray
        isToSettle |= !player.Window->isVisible();
        break;
    case QEvent::Close:
        isMainClosed = true;
        if (isVisible())
            StorePlace();
        break;
    default:
        break;
    }
}

bool TSideWindow::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::WinIdChange:
        if (isWindow())
            GiveBlackGround(*this);
        break;
    case QEvent::Resize:
        Area.setGeometry(rect());
        UpdateRegion();
        [[fallthrough]];
    case QEvent::Move:
        if (isPlaced && isWindow() && isVisible()) {
            if (layout->Mover.IsActive()) { // a person places it
                isToSettle = false;
                standIn.reset();
            } else if (standIn && !event->spontaneous()) {
                standIn = pos(); // it goes with the main window
            }
            resting.start();
        }
        break;
    case QEvent::Show:
        if (isWindow() && !event->spontaneous())
            StayBesideOwner(*this);
        isToSettle = true; // some window managers have places of their own for whatever appears
        resting.start();
        break;
    case QEvent::Hide:
        if (resting.isActive())
            StorePlace();
        break;
    case QEvent::WindowStateChange:
        if (dueWhenRestored && !isMinimized())
            GoTo(*std::exchange(dueWhenRestored, {}));
        break;
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
        SetActive(event->type() == QEvent::WindowActivate);
        break;
    case QEvent::Close:
        if (OnClose && !isMainClosed)
            OnClose();
        break;
    default:
        break;
    }
    return QWidget::event(event);
}

// ---------------------------------------------------------------- keys and menus

// Within the main window Esc is the main window's.
void TSideWindow::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape && isWindow())
        close();
    else
        player.Shortcuts->Press(ShortCutOf(*event));
}

TMenuNode OwnRow(const char* form, TMenuNode row)
{
    if (row.IsLine())
        return row;
    for (TMenuNode& each : row.Items)
        each = OwnRow(form, std::move(each));
    if (!row.Text) {
        row.Text = [form, key = QString(row.Name + ".Caption"), builtIn = row.Caption] {
            return TTranslator::LanguageFile().ReadString(QString(form), key, builtIn);
        };
    }
    row.Name.prepend(u'*'); // the main menu has rows of the same names
    return row;
}

TMenuNode TSideWindow::SystemMenu()
{
    const auto closeIt = [this] { OnClose ? OnClose() : hide(); };
    return OwnRow(kind.Name,
        Menu("SysPopupMenu", {},
            { Item("N2", "닫기", "Alt+F4", closeIt), Line(), AlphaLevels("AlphaMenu", "불투명도", "Alpha", alpha) }));
}

void TSideWindow::PopupSystemMenu(QWidget* control) { player.Menus->PopupSubMenuAt(SystemMenu(), control); }

static const TMenuNode* FindRow(const TMenuNode::TRows& rows, const QString& name)
{
    for (const TMenuNode& row : rows) {
        if (row.Name.compare(name, Qt::CaseInsensitive) == 0)
            return &row;
        if (const TMenuNode* found = FindRow(row.Items, name))
            return found;
    }
    return nullptr;
}

std::optional<TMenuNode> TSideWindow::FindOwnRow(const QString& name)
{
    TMenuNode::TRows rows = OwnRows();
    rows.push_back(SystemMenu());
    const TMenuNode* row = FindRow(rows, name);
    return row ? std::optional(*row) : std::nullopt;
}

TMenuNode AlphaLevels(const QString& name, const QString& caption, const QString& prefix, TOption<int>& alpha)
{
    TMenuNode::TRows rows;
    for (int tenths = 10; tenths > 0; tenths--) {
        const int level = tenths * 2550 / 100;
        rows.push_back(Item(prefix + QString::number(tenths), {}, {}, [&alpha, level] {
            alpha.Set(level);
        }).Titled([tenths] {
              return QString::number(tenths * 10) + '%';
          }).ChosenIf([&alpha, level] { return alpha == level; }));
    }
    return Menu(name, caption, std::move(rows));
}
