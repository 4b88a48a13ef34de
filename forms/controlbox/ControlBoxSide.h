// Shows and hides the control box, which is made when it is first needed.
#pragma once

#include "engine/Listeners.h"

#include <memory>

class TControlBoxForm;
struct TPlayer;

class TControlBoxSide : TPlayerListener {
public:
    explicit TControlBoxSide(TPlayer& player);
    ~TControlBoxSide() override;

    bool IsShown() const;
    void SetShown(bool show);
    TControlBoxForm* Form() const { return form.get(); } // null: it was never shown

private:
    void Heartbeat(bool) override { StatesChanged(); }
    void StatesChanged() override;

    TPlayer& player;
    std::unique_ptr<TControlBoxForm> form;
};
