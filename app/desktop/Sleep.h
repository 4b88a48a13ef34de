// Pauses what plays when the machine goes to sleep.
#pragma once

#include "engine/Player.h"

#include <QObject>

#include <memory>

class QAction;

class TSleepWatch : QObject, TPlayerListener {
public:
    explicit TSleepWatch(TPlayer& player);

private:
    void ItemOpened() override;

    TPlayer& player;
    std::shared_ptr<QAction> sleeps; // from the first item on
};
