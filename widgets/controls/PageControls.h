// widgets/controls/PageControls.h
// Pages and tabs, in the look of the other controls.
#pragma once

#include <QStackedWidget>
#include <QTabBar>
#include <QTabWidget>

using TXPPageControl = QTabWidget;
using TXPTabControl = QTabBar;
using TPageControlEx = QStackedWidget; // its pages cover all of it: something else turns them
