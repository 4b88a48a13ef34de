// widgets/controls/PageControls.h
// Pages and tabs, in the look of the other controls.
#pragma once

#include <QTabBar>
#include <QTabWidget>

using TXPPageControl = QTabWidget;
using TXPTabControl = QTabBar;

// Its pages cover all of it: something else turns them.
class TPageControlEx : public QTabWidget {
public:
    explicit TPageControlEx(QWidget* parent)
        : QTabWidget(parent)
    {
        setDocumentMode(true);
        tabBar()->hide();
    }
};
