#include "skin/window/SideWindow.h"

#include "commands/MenuTree.h"
#include "commands/Shortcuts.h"
#include "core/CommandNames.h"
#include "platform/window/BlackGround.h"
#include "platform/window/SizeMove.h"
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
    Area.setObjectName(kind.AreaName);
    if (!kind.IsSizable)
        layout->Mover.Sizable = {};
    MakeSticky();
    ReturnKeysTo(*this);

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
    connect(&resting, &QTimer::timeout, this, &TSideWindow::StorePlace);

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

std::optional<TMemWideIniFile> LoadSideLayout(TSkinHost& skin, QString& name, bool hasVariants)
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
        TFastDIB picture;
        skin.Package().LoadDIB(button->objectName() + ".Bmp", picture, TSkinPackage::Optional);
        return picture.Height() <= 1;
    };
    if (!file && std::ranges::all_of(buttons, isBlank))
        file = skin.Package().LoadBuiltInLayout(kind.LayoutName);

    for (TSkinButton* button : buttons)
        button->show();
    ShowDefaultLayout();
    layout->Build(file.value_or(TMemWideIniFile()), skin.Mode() == TSkinMode::Sound);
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
    SkinLoaded();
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

QPoint TSideWindow::PlaceBesideMain(QSize size) const
{
    QList<QRect> others, workAreas;
    for (const QWidget* other : QApplication::topLevelWidgets()) {
        if (other != this && other->isVisible() && dynamic_cast<const TSideWindow*>(other))
            others += other->frameGeometry();
    }
    for (const QScreen* monitor : player.Window->screen()->virtualSiblings())
        workAreas += monitor->availableGeometry();
    return FreePlace(size, player.Window->frameGeometry(), others, workAreas);
}

void TSideWindow::RestorePlace(QSize standardSize)
{
    const TSettingsKey area = player.Settings->OpenArea();
    const auto read = [&](const char* name, int standard) {
        constexpr int farthest = 32'000;
        return std::clamp(area.ReadOptionInteger(QString(kind.Prefix) + name, standard), -farthest, farthest);
    };
    QSize size = standardSize;
    if (kind.IsSizable)
        size = { read("WidthLen", size.width()), read("HeightLen", size.height()) };
    size = size.boundedTo(player.Window->screen()->virtualSize()).expandedTo(minimumSize());
    const QPoint free = PlaceBesideMain(size);
    setGeometry({ { read("LeftPos", free.x()), read("TopPos", free.y()) }, size });
    KeepOnScreen();
    isPlaced = true;
}

void TSideWindow::StorePlace()
{
    resting.stop();
    if (!isWindow())
        return;
    const TSettingsKey area = player.Settings->OpenArea();
    const QString prefix = kind.Prefix;
    area.WriteInteger(prefix + "LeftPos", x());
    area.WriteInteger(prefix + "TopPos", y());
    if (kind.IsSizable) {
        area.WriteInteger(prefix + "WidthLen", width());
        area.WriteInteger(prefix + "HeightLen", height());
    }
}

void TSideWindow::Appear()
{
    KeepOnScreen();
    const bool takesKeys = QApplication::activeWindow();
    setAttribute(Qt::WA_ShowWithoutActivating, !takesKeys); // window managers give them to whatever appears
    show();
    if (takesKeys)
        activateWindow();
}

void TSideWindow::KeepOnScreen()
{
    constexpr int reachable = 60;
    if (!isWindow())
        return;
    const QScreen* monitor = QGuiApplication::screenAt(geometry().center());
    const QRect work = (monitor ? monitor : screen())->availableGeometry();
    move(std::min(std::max(x(), work.x() - width() + reachable), work.x() + work.width() - reachable),
        std::min(std::max(y(), work.y() - height() + reachable), work.y() + work.height() - reachable));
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
        RestorePlace(size());
    }
    UpdateRegion();
}

bool TSideWindow::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize && !isWindow() && watched == parent())
        setGeometry(parentWidget()->rect());
    if (watched == player.Window && (event->type() == QEvent::Close || event->type() == QEvent::Show))
        isMainClosed = event->type() == QEvent::Close;
    return false;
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
        if (isPlaced && isWindow() && isVisible())
            resting.start();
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
            { Item("N2", "닫기", "Alt+F4", closeIt), Line(), AlphaLevels("AlphaMenu", "투명도", "Alpha", alpha) }));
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
