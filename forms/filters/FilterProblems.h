// forms/filters/FilterProblems.h
// What all windows do that make filters only to show them.
#pragma once

#include "platform/graph/Filter.h"

class QWidget;

// `text`, and what is known of a module that failed.
void ShowModuleProblem(const QString& text, const QString& fileName);

// The settings of a filter that plays nothing, or why there are none. It goes when the window does.
void ShowSettingsOfNew(const std::shared_ptr<Filter>& filter, const QString& name, QWidget* owner);
