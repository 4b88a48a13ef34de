#include "skin/window/SideWindow.h"

#include "commands/MenuTree.h"
#include "commands/Shortcuts.h"
#include "core/CommandNames.h"
#include "platform/window/BlackGround.h"
#include "platform/window/ManagerHabits.h"
#include "platform/window/SizeMove.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinButton.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinPackage.h"
#include "widgets/FrontWindow.h"
#include "widgets/Translator.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainterPath>

constexpr Qt::WindowFlags floating = Qt::Tool | Qt::FramelessWindowHint;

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

    setWindowOpacity(alpha / 255.0);
    for (TOptionGroup* group : player.Settings->Options().All()) {
        if (std::ranges::count(group->Rows(), &alpha) > 0)
            group->OnChange(this, [this](const TOptionRow&) { setWindowOpacity(this->alpha / 255.0); });
    }
}

TSideWindow::~TSideWindow()
{
    if (place)
        place->Chosen();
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
    if (place)
        place->Chosen(); // before the skin has a say
    SkinLoaded();
    if (place)
        place->Stand();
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

void TSideWindow::RestorePlace(QSize size)
{
    usual = size;
    place = std::make_unique<TSidePlace>(*this, layout->Mover, player, kind.Prefix, usual, Scale);
}

void TSideWindow::Appear()
{
    if (place)
        place->Open();
    ShowWindow(*this, QApplication::activeWindow());
}

void TSideWindow::DockIn(QWidget* panel)
{
    if (!panel && isWindow())
        return;
    parentWidget()->removeEventFilter(this);
    player.Window->installEventFilter(this);
    if (panel) {
        place->Chosen();
        place.reset();
        setParent(panel, Qt::Widget);
        panel->installEventFilter(this);
        SkinLoaded();
        setGeometry(panel->rect());
        show();
    } else {
        setParent(player.Window, floating);
        SkinLoaded();
        RestorePlace(usual);
        place->Stand();
    }
    UpdateRegion();
}

bool TSideWindow::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize && !isWindow() && watched == parent())
        setGeometry(parentWidget()->rect());
    if (watched == player.Window && (event->type() == QEvent::Show || event->type() == QEvent::Close))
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
        break;
    case QEvent::Show:
        if (isWindow() && !event->spontaneous())
            StayBesideOwner(*this);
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
