// The window of preferences: the tree of pages, the page, and the profile that it changes. Pages are made when they are
// first shown, and follow what keys and menus do meanwhile.
#pragma once

#include "engine/Listeners.h"
#include "prefs/PageRow.h"
#include "widgets/Dialog.h"

#include <QTimer>

class QStackedWidget;
class QTreeWidget;
class QTreeWidgetItem;
class TBaseConfigForm;

class TConfigForm : public TDialog, TPlayerListener {
public:
    explicit TConfigForm(TPlayer& player);

    TBaseConfigForm& ShowPage(const QString& name); // an unknown name gives the first
    QString PageName() const;                       // empty: none is shown yet
    void FillOptionProfileCombo();

private:
    QWidget* MakeTree();
    QLayout* MakeHead();
    QWidget* MakeNotice();
    QLayout* MakeButtons();
    void TurnTo(size_t index);
    void AskToRestore();
    void ItemCloses() override;
    void StatesChanged() override { refreshing.start(0); } // pages tell how what they set up is getting on

    struct TPageHere {
        QTreeWidgetItem* Item = nullptr;
        QWidget* Frame = nullptr; // null, like the next one, until it is first shown
        TBaseConfigForm* Form = nullptr;
    };

    TPlayer& player;
    const double letters;         // see Look::LettersScale
    std::vector<TPageHere> pages; // as in the tree of pages
    TBaseConfigForm* current = nullptr;
    QTreeWidget* TreeView4;
    QLabel* title;
    QComboBox* profiles;
    QStackedWidget* stack;
    QWidget* notice;
    QTimer refreshing; // many changes are shown in one go
};
