// Remembers where the main window stands, and puts it back there. The place is stored as soon as the window rests.
// While its monitor is away the window stands on another one.
#pragma once

#include <QObject>
#include <QTimer>

#include <optional>

class QWidget;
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
    void GoHome();
    TStoredPlace Stored() const;
    QPoint StoredCorner() const;

    QWidget& window;
    TSkinHost& skin;
    TWindowFrame& frame;
    TSettingsStore& settings;
    const TWindowOptions& options;
    QTimer rest;
    bool hasOtherMonitors = false; // since the last rest
    QPoint home;                   // the corner where a person left it
    std::optional<QPoint> standIn; // where it stands because it can't be seen at home
};
