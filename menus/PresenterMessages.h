// Messages as a layer of the item's presenter, where they are as sharp as the monitor and part of every picture.
#pragma once

#include "commands/ScreenMessages.h"

class TPresenter;

class TPresenterMessages : public IMessageWay, TPlayerListener {
public:
    explicit TPresenterMessages(TPlayer& player)
        : TPlayerListener(player.Listeners)
        , player(player)
    {
    }

    bool IsThere() const override;
    void Show(const TScreenMessage& message) override;
    void Hide() override;

private:
    void Heartbeat(bool isSlow) override;

    TPlayer& player;
    std::optional<TScreenMessage> shown;
    std::weak_ptr<TPresenter> shownBy;
    QSize drawnFor; // the panel's size
};
