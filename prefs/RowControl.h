// The control of one row. It deals in values as the store has them, and knows nothing of options.
#pragma once

#include "prefs/PageRow.h"

#include <memory>

class QWidget;

class TRowControl {
public:
    static std::unique_ptr<TRowControl> Make(const TPageRow& row, TPlayer& player, QWidget& page);
    virtual ~TRowControl() = default;

    virtual void Show(const QVariant& value) = 0;                           // it may call `Changed`
    virtual QVariant Meaning(const QVariant& value) const { return value; } // what the player takes it for
    virtual void ListAgain() { }                                            // choices that the machine decides

    QWidget* Widget = nullptr; // the page's child
    std::function<void(const QVariant&)> Changed;
};
