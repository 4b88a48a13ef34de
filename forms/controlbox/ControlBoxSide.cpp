#include "forms/controlbox/ControlBoxSide.h"

#include "forms/controlbox/ControlBoxForm.h"
#include "skin/SkinHost.h"
#include "skin/window/WindowOptions.h"

TControlBoxSide::TControlBoxSide(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    player.ControlBox = this;
}

TControlBoxSide::~TControlBoxSide()
{
    form.reset();
    player.ControlBox = nullptr;
}

bool TControlBoxSide::IsShown() const { return form && form->isVisible(); }

void TControlBoxSide::SetShown(bool show)
{
    if (show && !form) {
        form = std::make_unique<TControlBoxForm>(player);
        form->OnClose = [this] { SetShown(false); };
        player.Skin->ControlBoxWindow = form.get();
    }
    if (show) {
        player.Skin->Heartbeat(); // its sliders are right in the first picture
        form->Appear();
    } else if (form) {
        form->hide();
    }
    player.Options<TWindowOptions>().ViewControlBox.Set(show);
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TControlBoxSide::StatesChanged()
{
    if (IsShown())
        form->RefreshEqualizerSliders();
}
