// app/WindowHost.h
// What the engine asks of the main window.
#pragma once

#include "engine/EngineHost.h"

#include <QString>

#include <functional>

class QWidget;
class TFilmView;
struct TPlayer;

class TWindowHost : public IEngineHost {
public:
    TWindowHost(TPlayer& player, QWidget& window)
        : player(player)
        , window(window)
    {
    }

    TFilmView* Film = nullptr; // set before anything is opened

    std::function<void()> Opens;    // the open dialog
    std::function<void()> Replaced; // the settings
    std::function<void()> Opened;   // an item
    std::function<void(const QString& fileName)> LoadedSubtitles;
    std::function<void()> Plays; // or not any more
    std::function<void(const QString& title)> Titled;

    void ShowTitle(const QString& title) override;
    void ShowMessage(const QString& text) override;
    void ShowProblem(const QString& text) override;
    void ShowReport(const TGraphReport& why) override;
    void ItemCloses() override;
    void ItemOpened() override;
    void SubtitlesLoaded(const QString& fileName) override { LoadedSubtitles(fileName); }
    void PictureChanged() override;
    void BecameIdle(bool restoreWindow) override;
    void StatesChanged() override;
    void SettingsReplaced() override;
    void ShowOpenDialog() override;
    void InstallSkinFile(const QString& fileName) override;
    void CloseProgram(bool powerOff) override;

private:
    TPlayer& player;
    QWidget& window;
};
