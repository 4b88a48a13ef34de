/*
 * Looks for the main form by its type among Qt's top-level widgets, anew on each call.
 */
#pragma once

#include "app/MainForm.h"

#include <QApplication>

inline TMainForm* MainWindow() // null: not made yet
{
    for (QWidget* each : QApplication::topLevelWidgets()) {
        if (auto* window = dynamic_cast<TMainForm*>(each))
            return window;
    }
    return nullptr;
}
