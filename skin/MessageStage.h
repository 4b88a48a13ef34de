// Messages in the main window: outlined text over the stage, and the skin's labels for them.
#pragma once

#include "commands/ScreenMessages.h"

#include <QPointer>

class TOutlineText;

class TMessageStage : public IMessageStage {
public:
    explicit TMessageStage(TPlayer& player);

    void Show(const TScreenMessage& message) override;
    void Hide() override;
    bool IsSilent() const override;
    int CoveredTop() const override;
    void ShowInLabels(const std::optional<QString>& text) override;

private:
    TPlayer& player;
    QPointer<TOutlineText> control; // the stage's child, made for the first message
};
