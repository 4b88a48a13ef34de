// What the engine asks of the main window.
#pragma once

#include "engine/EngineHost.h"

#include <QString>

#include <functional>

class QWidget;
struct TPlayer;

class TWindowHost : public IEngineHost {
public:
    TWindowHost(TPlayer& player, QWidget& window)
        : player(player)
        , window(window)
    {
    }

    std::function<void()> ComesToFront;
    std::function<void()> Opens; // the open dialog
    std::function<bool()> AsksForNextDisc;
    std::function<void(const QString& title)> Titled;

    void ShowTitle(const QString& title) override;
    void ShowMessage(const QString& text) override;
    void ShowState(const QString& text) override;
    void ShowProblem(const QString& text) override;
    void ShowLoss(const QString& text) override;
    void ShowReport(const TGraphReport& why) override;
    void ShowWindow() override { ComesToFront(); }
    bool IsFullScreen() const override;
    void ShowOpenDialog() override;
    void InstallSkinFile(const QString& fileName) override;
    bool AskForNextDisc() override { return AsksForNextDisc(); }
    bool PlayNextAlbum() override;
    void CloseProgram(bool powerOff) override;

private:
    bool SaysOverPicture(const QString& text) const;

    TPlayer& player;
    QWidget& window;
};
