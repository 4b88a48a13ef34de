// Stores the main window's place as soon as the window rests, and puts it back there at the start. While its monitor is
// away the window stands on another one.
#pragma once

#include <QObject>
#include <QTimer>

class QWidget;
class TPlaceMemory;
class TSkinHost;
class TSettingsStore;
class TStoredPlace;
class TWindowFrame;
struct TWindowOptions;

class TWindowPlace : public QObject {
public:
    TWindowPlace(
        QWidget& window, TSkinHost& skin, TWindowFrame& frame, TSettingsStore& settings, const TWindowOptions& options);

    // Before the first show, when the skin is on.
    void Restore();

    void Store(); // now

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void Rests();
    void GoTo(QPoint home);
    TStoredPlace Stored() const;
    QPoint StoredCorner() const;

    QWidget& window;
    TSkinHost& skin;
    TWindowFrame& frame;
    TPlaceMemory& memory;
    TSettingsStore& settings;
    const TWindowOptions& options;
    QTimer rest;
    bool hasOtherMonitors = false; // since the last rest
};
