// skin/window/WindowPlace.h
// Remembers where the main window stands, and puts it back there. The place is stored as soon as the window rests.
#pragma once

#include "skin/window/WindowOptions.h"

#include <QObject>
#include <QTimer>

class QWidget;
class TSkinHost;
class TWindowFrame;

class TWindowPlace : public QObject {
public:
    TWindowPlace(
        QWidget& window, TSkinHost& skin, TWindowFrame& frame, TTntRegistry& settings, const TWindowOptions& options);

    // Before the first show, when the skin is on.
    void Restore();

    void Store(); // now

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    QSize StoredStage() const;
    QPoint StoredCorner() const;

    QWidget& window;
    TSkinHost& skin;
    TWindowFrame& frame;
    TTntRegistry& settings;
    const TWindowOptions& options;
    QTimer rest;
};
