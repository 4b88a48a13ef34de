// What the subtitle windows share.
#pragma once

#include "core/texts/MessageTable.h"

#include <QSize>

#include <functional>

class QBoxLayout;
class QToolButton;
class QWidget;
class TSettingsKey;
struct TPlayer;

// For language files, and to be found again.
template <class Control> Control* Named(Control* control, const QString& name)
{
    control->setObjectName(name);
    return control;
}

// A control that is known by its hint. The hint is looked up when it is shown, so it follows the language.
void SetHint(QWidget& control, TMessage hint);
template <class Control> Control* Hinted(Control* control, TMessage hint)
{
    SetHint(*control, hint);
    return control;
}

// A small button of a letter or two. It has the name of its hint.
constexpr int BarGap = 2, GroupGap = 6;
QToolButton& AddBarButton(QBoxLayout& bar, const QString& caption, TMessage hint, std::function<void()> click);

// A tool window stands where it was left, within reach, and snaps to others. The settings are `prefix` and "Left",
// "Top", "Width", "Height".
void RestorePlace(QWidget& window, const TSettingsKey& key, const QString& prefix, QSize standard);
void StorePlace(const QWidget& window, const TSettingsKey& key, const QString& prefix);

// Subtitles count from the start of the file, also where only a range of it plays.
int64_t FilePositionMs(const TPlayer& player);
