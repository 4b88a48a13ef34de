// Pages and tabs, in the look of the other controls.
#pragma once

#include <QScrollArea>
#include <QScrollBar>
#include <QStackedWidget>
#include <QTabBar>
#include <QTabWidget>

using TXPPageControl = QTabWidget;
using TXPTabControl = QTabBar;
using TPageControlEx = QStackedWidget; // its pages cover all of it: something else turns them

// A page that scrolls where the window is too low for it.
class TScrolledPage : public QScrollArea {
public:
    explicit TScrolledPage(QWidget* page)
    {
        setFrameShape(QFrame::NoFrame);
        setFocusPolicy(Qt::NoFocus);
        setWidgetResizable(true);
        setWidget(page);
    }
    QSize sizeHint() const override { return widget()->sizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0); }
};
