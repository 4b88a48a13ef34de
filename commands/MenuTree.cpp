#include "commands/MenuTree.h"

#include "commands/Shortcuts.h"
#include "widgets/Look.h"
#include "widgets/Translator.h"

#include <QActionGroup>
#include <QMenu>

using TRow = TMenuTree::TRow;

QString CaptionOf(const QString& name, const QString& builtIn)
{
    if (name.isEmpty())
        return builtIn;
    return TTranslator::LanguageFile().ReadString(u"MainForm", QString(name + ".Caption"), builtIn);
}

QString CaptionOf(const TMenuNode& row) { return row.Text ? row.Text() : CaptionOf(row.Name, row.Caption); }

QString WithoutAccessMarks(const QString& caption)
{
    QString text;
    for (qsizetype i = 0; i < caption.size(); i++) {
        if (caption[i] == u'&' && i + 1 < caption.size())
            i++;
        text += caption[i];
    }
    return text;
}

TMenuTree::TMenuTree(TPlayer& player)
    : player(player)
{
}

TMenuTree::~TMenuTree() { delete shown; }

const TMenuNode& TMenuTree::Root()
{
    if (!root) {
        root = std::make_shared<TMenuNode>(); // all that a menu finds which asks while it is being made
        root = std::make_shared<TMenuNode>(MakeRoot());
        Index(*root);
    }
    return *root;
}

void TMenuTree::Index(const TMenuNode& menu)
{
    if (const QString name = menu.Name.toLower(); !name.isEmpty() && !fixedRows.contains(name))
        fixedRows.insert(name, &menu);
    for (const TMenuNode& row : menu.Items)
        Index(row);
}

// ---- finding --------------------------------------------------------------------------------------

static TRow MakeList(const TMenuNode& row) { return std::make_shared<TMenuNode>(Menu({}, {}, row.List())); }

static const TMenuNode* SearchFixed(const TMenuNode& menu, const TMenuTree::TTest& test)
{
    for (const TMenuNode& row : menu.Items) {
        if (!row.List && test(row))
            return &row;
        if (const TMenuNode* found = SearchFixed(row, test))
            return found;
    }
    return nullptr;
}

static TRow SearchLists(const TMenuNode& menu, const TMenuTree::TTest& test)
{
    for (const TMenuNode& row : menu.Items) {
        const TRow list = row.List && row.IsSearched ? MakeList(row) : nullptr;
        if (const TMenuNode* found = list ? SearchFixed(*list, test) : nullptr)
            return { list, found };
        if (TRow found = SearchLists(list ? *list : row, test))
            return found;
    }
    return nullptr;
}

TRow TMenuTree::FindFixed(const QString& name)
{
    Root();
    const TMenuNode* row = fixedRows.value(name.toLower());
    return row ? TRow(root, row) : nullptr;
}

TRow TMenuTree::Find(const QString& name)
{
    if (TRow row = FindFixed(name); row || name.isEmpty())
        return row;
    return SearchLists(Root(), [&](const TMenuNode& row) { return !row.Name.compare(name, Qt::CaseInsensitive); });
}

TRow TMenuTree::FindIf(const TTest& test)
{
    const TMenuNode* row = SearchFixed(Root(), test);
    return row ? TRow(root, row) : SearchLists(Root(), test);
}

QString TMenuTree::Caption(const QString& name)
{
    const TRow row = Find(name);
    return row ? WithoutAccessMarks(CaptionOf(*row)) : QString();
}

// ---- clicking -------------------------------------------------------------------------------------

bool TMenuTree::Click(const QString& name, QWidget* control)
{
    const TRow row = Find(name);
    return row && Click(*row, control);
}

bool TMenuTree::Click(const TMenuNode& row, QWidget* control)
{
    if (!row.IsEnabled())
        return false;
    if (row.IsMenu()) {
        PopupSubMenuAt(row, control);
    } else {
        row.Click();
        player.Listeners.Tell(&TPlayerListener::StatesChanged);
    }
    return true;
}

static const TMenuNode* FindByTag(const TMenuNode& menu, int tag)
{
    for (const TMenuNode& row : menu.Items) {
        if (row.Click && row.Tag == tag)
            return &row;
    }
    for (const TMenuNode& row : menu.Items) {
        if (const TMenuNode* found = FindByTag(row, tag))
            return found;
    }
    return nullptr;
}

bool TMenuTree::ClickMenuItemByTag(const QString& menuName, int tag)
{
    const TRow menu = FindFixed(menuName);
    const TMenuNode* row = menu ? FindByTag(*menu, tag) : nullptr;
    return row && Click(*row);
}

// ---- showing --------------------------------------------------------------------------------------

void TMenuTree::AddRows(QMenu& popup, const TMenuNode::TRows& rows, const TRow& owner)
{
    for (const TMenuNode& each : rows) {
        if (!each.IsVisible())
            continue;
        if (each.List) {
            const TRow list = MakeList(each);
            AddRows(popup, list->Items, list);
            continue;
        }
        if (each.IsLine()) {
            popup.addSeparator();
            continue;
        }
        const TRow row(owner, &each);
        const QString keys = player.Shortcuts->KeysOf(each);
        const QString text = keys.isEmpty() ? CaptionOf(each) : CaptionOf(each) + u'\t' + keys;
        QAction* action = nullptr;
        if (each.Items.empty()) {
            action = popup.addAction(text, &popup, [this, row] { Click(*row); });
        } else {
            QMenu* subMenu = popup.addMenu(text);
            FillOnOpening(*subMenu, row);
            action = subMenu->menuAction();
        }
        action->setObjectName(each.Name);
        action->setEnabled(each.IsEnabled());
        action->setCheckable(bool(each.Checked));
        action->setChecked(each.Checked && each.Checked());
        if (each.IsRadio) // only a group makes the mark round; the rows know which of them is chosen
            (new QActionGroup(action))->addAction(action);
    }
}

void TMenuTree::FillOnOpening(QMenu& popup, const TRow& menu)
{
    popup.setObjectName(menu->Name);
    popup.addAction("..."); // a desktop that shows the tray's menu by itself never opens an empty one
    QObject::connect(&popup, &QMenu::aboutToShow, &popup, [this, &popup, menu] {
        for (QMenu* old : popup.findChildren<QMenu*>(Qt::FindDirectChildrenOnly))
            old->deleteLater();
        popup.clear();
        AddRows(popup, menu->Items, menu);
    });
}

void TMenuTree::Fill(QMenu& popup, const TMenuNode& menu)
{
    const TRow fixed = FindFixed(menu.Name);
    FillOnOpening(popup, fixed.get() == &menu ? fixed : std::make_shared<TMenuNode>(menu));
}

bool HasVisibleRows(const TMenuNode::TRows& rows)
{
    return std::ranges::any_of(rows, [](const TMenuNode& row) {
        return row.IsVisible() && (row.List ? HasVisibleRows(row.List()) : !row.IsLine());
    });
}

void TMenuTree::PopupSubMenuAt(const TMenuNode& menu, QWidget* control)
{
    if (IsMenuOpen() || !HasVisibleRows(menu.Items))
        return;
    WearLook();
    if (shown)
        shown->deleteLater(); // one of its rows may be at work
    shown = new QMenu(player.Window);
    Fill(*shown, menu);
    if (PopsUp)
        PopsUp(*shown, control);
    const bool isWindowMenu = menu.Name == u"MainMenu" || menu.Name == u"SystemMenu";
    shown->popup(control && !isWindowMenu ? control->mapToGlobal(QPoint(0, control->height())) : QCursor::pos());
}

bool TMenuTree::IsMenuOpen() const { return shown && shown->isVisible(); }
