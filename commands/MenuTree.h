// All rows of the player, as one tree: finds them, clicks them, and shows them as popup menus. It is made when it is
// first needed.
#pragma once

#include "commands/MenuNode.h"

#include <QHash>
#include <QPointer>

#include <memory>

class QAction;
class QMenu;

class TMenuTree {
public:
    using TRow = std::shared_ptr<const TMenuNode>; // a listed row lives as long as somebody holds it
    using TTest = std::function<bool(const TMenuNode&)>;

    explicit TMenuTree(TPlayer& player);
    ~TMenuTree();

    std::function<TMenuNode()> MakeRoot;                  // "MainMenu"; called once
    std::function<void(QMenu&, QWidget* control)> PopsUp; // told before a popup menu is shown
    const TMenuNode& Root();

    // Names ignore case. Null: there is none. The rows that always stand there come first, then those of lists.
    TRow Find(const QString& name);
    TRow FindFixed(const QString& name); // makes no list
    TRow FindIf(const TTest& test);      // in the order of the menu

    // Does what a row does, hidden or not; a sub-menu pops up. False: it isn't there, or is disabled.
    bool Click(const QString& name, QWidget* control = nullptr);
    bool Click(const TMenuNode& row, QWidget* control = nullptr);
    bool ClickMenuItemByTag(int number); // for other programs

    QString Caption(const QString& name); // for a message: in the person's language, without its access mark

    // Below a control. The window's own menus, and any without a control: at the mouse. None is shown without rows.
    void PopupSubMenuAt(const TMenuNode& menu, QWidget* control = nullptr);
    void Fill(QMenu& popup, const TMenuNode& menu); // anew whenever it opens

    void FillAhead(QMenu& popup, int levels = 3); // for a desktop that shows it by itself, and as it finds it
    bool IsMenuOpen() const;

private:
    void Index(const TMenuNode& menu);
    QString TextOf(const TMenuNode& row) const; // with its keys
    void AddRow(QMenu& popup, QAction* next, const TRow& row);
    void Refresh(QAction& action, const TRow& row);
    void Refill(QMenu& popup, const TRow& menu);
    void AskOnOpening(QMenu& popup, const TRow& menu);
    void FillOnOpening(QMenu& popup, const TRow& menu);

    TPlayer& player;
    TRow root;
    QHash<QString, const TMenuNode*> fixedRows; // by their names in small letters
    QPointer<QMenu> shown;
    bool isAhead = false; // rows are made that no person has asked for
};

bool HasVisibleRows(const TMenuNode::TRows& rows); // other than lines

QString CaptionOf(const TMenuNode& row);                        // as a menu shows it
QString CaptionOf(const QString& name, const QString& builtIn); // the language file's, if it has one
QString WithoutAccessMarks(const QString& caption);             // "&Open" is "Open", "a && b" is "a & b"
