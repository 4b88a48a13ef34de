// skin/window/WindowPlace.h
// Remembers where the main window stands, and puts it back there. The place is stored as soon as the window rests.
#pragma once

#include "skin/window/WindowOptions.h"

#include <QObject>
#include <QTimer>

class QWidget;
class TSkinHost;
struct TNowPlaying;

class TWindowPlace : public QObject {
public:
    TWindowPlace(QWidget& window, TSkinHost& skin, TTntRegistry& settings, const TWindowOptions& options);

    // Before the first show, when the skin is on.
    void Restore();

    void ApplyPlayScreenSize(const TNowPlaying& film); // when an item has opened
    void Store();                                      // now

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    QSize StoredStage() const;
    QPoint StoredCorner() const;
    void UseFirstUserPlace();
    QSize StageSizeFor(const TNowPlaying& film) const; // empty: as it is
    void FitAfterRestore();
    void Centre();

    QWidget& window;
    TSkinHost& skin;
    TTntRegistry& settings;
    const TWindowOptions& options;
    QTimer rest;
    QSize stageWhenRestored;
};
