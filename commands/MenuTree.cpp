/*
 * Keeps the player's rows as one tree, finds and clicks them, and mirrors them into Qt menus. Root
 * makes the tree once and indexes its names; rows from lists are made anew for each search or
 * opening and live through the shared pointer that hands them out. A popup starts with a
 * placeholder, and its aboutToShow signal leads to Refill, which matches actions to rows and has
 * Refresh set text, state and click. Clicks from menus, names and numbers all end in Click.
 */
#include "commands/MenuTree.h"

#include "commands/Shortcuts.h"
#include "platform/text/Log.h"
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

// A mark takes the character after it along unread, so a doubled one leaves a single "&". One at
// the very end has nothing to mark and stays.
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
        // Without this, a call of Root from within MakeRoot would start making the tree again. A
        // reference taken meanwhile ends with this empty menu.
        root = std::make_shared<TMenuNode>(); // all that a menu finds which asks while it is being made
        root = std::make_shared<TMenuNode>(MakeRoot());
        Index(*root);
    }
    return *root;
}

// Parents come before their children, and the first row with a name keeps it. The index holds bare
// pointers into the tree, so the rows must not be moved or replaced afterwards.
void TMenuTree::Index(const TMenuNode& menu)
{
    if (const QString name = menu.Name.toLower(); !name.isEmpty() && !fixedRows.contains(name))
        fixedRows.insert(name, &menu);
    for (const TMenuNode& row : menu.Items)
        Index(row);
}

// ---- finding --------------------------------------------------------------------------------------

static TRow MakeList(const TMenuNode& row) { return std::make_shared<TMenuNode>(Menu({}, {}, row.List())); }

// Depth first, in menu order. The menu passed in is not tested itself, and neither is a row that
// stands for a list.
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
        // The result points to one row but shares ownership of the whole list, which would
        // otherwise end with this loop step.
        if (const TMenuNode* found = list ? SearchFixed(*list, test) : nullptr)
            return { list, found };
        // Goes on into the list just made, or into the fixed sub-menu, as either may hold further
        // lists.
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
    // An empty name stops here, or it would match the first listed row that has no name.
    if (TRow row = FindFixed(name); row || name.isEmpty())
        return row;
    return SearchLists(Root(), [&](const TMenuNode& row) { return !row.Name.compare(name, Qt::CaseInsensitive); });
}

// Fixed rows win over listed ones, even where the list stands higher in the menu.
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
    // Asked at the moment of the click, as the state may have changed since the menu was drawn. It
    // also makes sure that a row which is no menu has an action to call below.
    if (!row.IsEnabled())
        return false;
    if (row.IsMenu()) {
        PopupSubMenuAt(row, control);
    } else {
        Log("Does ", row.Name, ": ", [&] { return WithoutAccessMarks(CaptionOf(row)); });
        row.Click();
        player.Listeners.Tell(&TPlayerListener::StatesChanged);
    }
    return true;
}

bool TMenuTree::ClickMenuItemByTag(int number)
{
    // A row without a number never matches, not even for 0.
    const TRow row = FindIf([number](const TMenuNode& each) { return each.Number == number; });
    return row && Click(*row);
}

// ---- showing --------------------------------------------------------------------------------------

// With the rows of its lists in their places.
static void CollectShown(const TMenuNode::TRows& rows, const TRow& owner, bool isAhead, std::vector<TRow>& shown)
{
    for (const TMenuNode& each : rows) {
        if (!each.IsVisible() || (isAhead && each.IsForPerson))
            continue;
        if (each.List) {
            const TRow list = MakeList(each);
            // The list becomes the owner of its rows, so each row collected keeps its own list
            // alive after this call.
            CollectShown(list->Items, list, isAhead, shown);
        } else {
            shown.emplace_back(owner, &each);
        }
    }
}

QString TMenuTree::TextOf(const TMenuNode& row) const
{
    const QString keys = player.Shortcuts->KeysOf(row);
    // Qt's menus put what follows a tab in the column for keys. It is text only: the action gets
    // no shortcut from it.
    return keys.isEmpty() ? CaptionOf(row) : CaptionOf(row) + u'\t' + keys;
}

// Sets just what Refill compares and what stays the same while the action lives; Refresh does the
// rest. A null next adds at the end.
void TMenuTree::AddRow(QMenu& popup, QAction* next, const TRow& row)
{
    if (row->IsLine()) {
        popup.insertSeparator(next);
        return;
    }
    QAction* action = nullptr;
    if (row->IsMenu()) {
        auto* subMenu = new QMenu(&popup);
        FillOnOpening(*subMenu, row);
        action = popup.insertMenu(next, subMenu);
    } else {
        action = new QAction(&popup);
        popup.insertAction(next, action);
    }
    action->setObjectName(row->Name);
    action->setCheckable(bool(row->Checked));
    if (row->IsRadio) // only a group makes the mark round; the rows know which of them is chosen
        (new QActionGroup(action))->addAction(action);
}

// Listed rows are new ones each time.
void TMenuTree::Refresh(QAction& action, const TRow& row)
{
    if (row->IsLine())
        return;
    action.setText(TextOf(*row));
    action.setEnabled(row->IsEnabled());
    action.setChecked(row->Checked && row->Checked());
    if (row->IsMenu()) {
        // A listed sub-menu is a new node each time, so the menu that stays must ask the new one
        // when it opens.
        AskOnOpening(*action.menu(), row);
        return;
    }
    TRow clicked = row;
    if (row->ClickInMenu)
        clicked = std::make_shared<TMenuNode>(Item(row->Name, row->Caption, {}, row->ClickInMenu()));
    // The action may have served an earlier opening; without this, one click would run the earlier
    // connections as well.
    QObject::disconnect(&action, &QAction::triggered, &action, nullptr);
    QObject::connect(&action, &QAction::triggered, &action, [this, row, clicked, &action] {
        if (row->IsRadio && row->Checked()) { // some desktops have taken its mark off, and only hear of changes
            action.setChecked(false);
            action.setChecked(true);
        }
        Click(*clicked);
    });
}

// Rows that stay keep their actions: a desktop may show the menu meanwhile, and some make all of it anew for each row
// that comes or goes, which takes them seconds.
void TMenuTree::Refill(QMenu& popup, const TRow& menu)
{
    std::vector<TRow> rows;
    CollectShown(menu->Items, menu, isAhead, rows);
    // Text and state are left out, because Refresh sets them anyway.
    const auto fits = [](const QAction* action, const TRow& row) {
        if (action->isSeparator() || row->IsLine())
            return action->isSeparator() && row->IsLine();
        return action->objectName() == row->Name && bool(action->menu()) == row->IsMenu()
            && action->isCheckable() == bool(row->Checked);
    };
    // A copy of the list, so next stays valid while actions come and go in the popup.
    const QList<QAction*> old = popup.actions();
    auto next = old.begin();
    const auto removeUntil = [&](auto end) {
        for (; next != end; ++next) {
            // Deleted later, as one of them may still be delivering its signal. The action of a
            // sub-menu belongs to that menu and goes with it.
            popup.removeAction(*next);
            (*next)->menu() ? (*next)->menu()->deleteLater() : (*next)->deleteLater();
        }
    };
    // One pass over both lists. With actions A, B, C and rows A, C, D: A stays, C is found further
    // on and B is removed, D fits nothing and is added at the end. A row that moved up costs those
    // it passes their actions, and they are made anew.
    for (const TRow& row : rows) {
        const auto end = row->IsLine() && next != old.end() ? next + 1 : old.end(); // any other line would fit, too
        const auto found = std::find_if(next, end, [&](const QAction* action) { return fits(action, row); });
        if (found == end) {
            AddRow(popup, next == old.end() ? nullptr : *next, row);
        } else {
            removeUntil(found);
            ++next;
        }
    }
    removeUntil(old.end());
    // Every row now has exactly one action, in the same order, so one index serves both lists.
    const QList<QAction*> actions = popup.actions();
    for (size_t i = 0; i < rows.size(); i++)
        Refresh(*actions[qsizetype(i)], rows[i]);
}

void TMenuTree::AskOnOpening(QMenu& popup, const TRow& menu)
{
    QObject::disconnect(&popup, &QMenu::aboutToShow, &popup, nullptr);
    QObject::connect(&popup, &QMenu::aboutToShow, &popup, [this, &popup, menu] { Refill(popup, menu); });
}

void TMenuTree::FillOnOpening(QMenu& popup, const TRow& menu)
{
    popup.setObjectName(menu->Name);
    popup.addAction("..."); // a desktop that shows the tray's menu by itself never opens an empty one
    AskOnOpening(popup, menu);
}

// Sending the signal by hand runs Refill at once, so the flag covers just this popup; the calls
// for sub-menus set it again. With 3 levels, the popup, its sub-menus and theirs are filled, and
// anything deeper keeps its placeholder.
void TMenuTree::FillAhead(QMenu& popup, int levels)
{
    isAhead = true;
    Q_EMIT popup.aboutToShow();
    isAhead = false;
    for (QAction* row : popup.actions()) {
        if (row->menu() && levels > 1)
            FillAhead(*row->menu(), levels - 1);
    }
}

void TMenuTree::Fill(QMenu& popup, const TMenuNode& menu)
{
    const TRow fixed = FindFixed(menu.Name);
    // A row of the tree is shared. Any other is copied, since its owner may let it go before the
    // popup opens; comparing addresses tells it from a fixed row of the same name.
    FillOnOpening(popup, fixed.get() == &menu ? fixed : std::make_shared<TMenuNode>(menu));
}

// Makes the rows of lists only to look at them, so a list that comes out empty counts as nothing.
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
    // The popup holds only its placeholder at this point; the real rows come with aboutToShow,
    // when it is shown below.
    if (PopsUp)
        PopsUp(*shown, control);
    if (control) // its rows may use that window; a skin's buttons come and go with each item
        QObject::connect(control->window(), &QObject::destroyed, shown, &QMenu::close);
    const bool isWindowMenu = menu.Name == u"MainMenu" || menu.Name == u"SystemMenu";
    shown->popup(control && !isWindowMenu ? control->mapToGlobal(QPoint(0, control->height())) : QCursor::pos());
}

bool TMenuTree::IsMenuOpen() const { return shown && shown->isVisible(); }
