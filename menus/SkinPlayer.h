// The player as a skin sees it.
#pragma once

#include "skin/SkinHost.h"

class TSkinPlayer : public ISkinPlayer {
public:
    explicit TSkinPlayer(TPlayer& player)
        : player(player)
    {
    }

    std::function<void(Qt::MouseButton, bool isDouble)> OnMouse;

    const TNowPlaying& Now() const override { return player.Now; }
    void RunCommand(int command, const TCommandSender& sender) override;
    TCommandState QueryCommand(int command) const override;
    std::optional<int> Level(int kind) const override;
    void SetLevel(int kind, int value) override;
    Time SeekTo(Time position, bool isDragged) override;
    bool SeeksQuickly() const override;
    bool IsFastest() const override;
    bool HasPictureControls() const override;
    void ShowMessage(const QString& text) override;
    QString LabelText(int kind, bool asNumber) const override;
    void LabelClicked(int kind, QWidget& label) override;
    void LinkClicked(const QString& target) override;
    void MouseClicked(Qt::MouseButton button, bool isDouble) override { OnMouse(button, isDouble); }

private:
    TPlayer& player;
};
