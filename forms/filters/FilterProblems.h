// What all windows do that make filters only to show them.
#pragma once

#include "platform/graph/Filter.h"

#include <functional>

class QWidget;

// Why a module was of no use since the program started. Empty: nothing is known.
QString ModuleProblem(const QString& fileName);

// `text`, and what is known of a module that failed.
void ShowModuleProblem(const QString& text, const QString& fileName);

// `use` says whether the module could do it; else the person hears why. One that the program has died of is used only
// if he wants it all the same.
void UseModule(const QString& fileName, const QString& failure, std::function<bool()> use);

// The settings of a filter that plays nothing, or why there are none. It goes with the window that shows them.
void ShowSettingsOfNew(const std::shared_ptr<Filter>& filter, const QString& name, QWidget* owner);
