#include "skin/window/VisualStage.h"

#include "audio/VisualOptions.h"
#include "audio/visual/SoundFeed.h"
#include "commands/CommandOptions.h"
#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/pictures/Pixels.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/controls/SkinPanel.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/WindowFrame.h"

#include <QEvent>

TVisualStage::TVisualStage(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , visuals(player)
{
    visuals.Stage = [this] { return Facts(); };
    player.Skin->SoundFeed().Outlets = &player.Renderers->Effects.Outlets();
    player.Window->installEventFilter(this);
    auto& skin = player.Options<TSkinOptions>();
    skin.OnChange(this, [this, &skin](const TOptionRow& row) {
        if (&row == &skin.ControlMenuType && Facts().HasOnlyPictureControls && !this->player.Now.HasPicture)
            visuals.StartVisualization(false); // controls need a picture
    });
}

TStageFacts TVisualStage::Facts() const
{
    const QWidget& window = *player.Window;
    const bool isOnDesktop = player.Frame->Desktop().IsOn();
    return {
        .IsMinimised = player.Frame->IsOutOfSight(),
        .IsMinimumSize = player.Frame->IsMinimumSize(),
        .IsFolded = player.Skin->IsFolded(),
        .IsLarge = !player.Frame->IsNormal() || isOnDesktop,
        .IsInFront = window.isActiveWindow() || isOnDesktop,
        .HasOnlyPictureControls = player.Skin->Options().ControlMenuType == TSkinOptions::OnlyInPicture,
        .SkinWantsNoVisual = player.Skin->Layout().Info.NotUsingAudioVisual,
    };
}

bool TVisualStage::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::WindowStateChange && event->type() != QEvent::Resize && event->type() != QEvent::Show)
        return false;
    const bool entersFullScreen = event->type() == QEvent::WindowStateChange && player.Frame->IsFullScreen()
        && !(static_cast<QWindowStateChangeEvent*>(event)->oldState() & Qt::WindowFullScreen);
    if (entersFullScreen && player.Options<TVisualOptions>().VisOnFullScreen && !player.Now.HasPicture)
        visuals.StartVisualization(false);
    visuals.StageChanged();
    return false;
}

void TVisualStage::Heartbeat(bool isSlow)
{
    if (isSlow && player.Now.FileName.isEmpty())
        FollowIdlePicture();
}

// Skin, theme and logo may change it at any time.
void TVisualStage::FollowIdlePicture()
{
    if (!player.Options<TCommandOptions>().UseIdleOSC) {
        visuals.StopPictureSource();
        idlePicture = {};
        return;
    }
    const QSize size = player.Skin->IdleWindowSize();
    TPixels painted(size.width(), size.height());
    player.Skin->MainPanel().OnPaint(painted, { {}, size });
    const bool isAlike = player.Skin->Layout().HasAnimation() ? size == idlePicture.size()
                                                              : std::as_const(painted).Image() == idlePicture;
    if (isAlike && visuals.ShowsIdlePicture())
        return;
    idlePicture = painted.Image().copy();
    visuals.ShowIdlePicture(idlePicture);
}

void ToggleVisualization(TPlayer& player)
{
    TVisualization& visuals = *player.Visuals;
    const bool wasRunning = visuals.IsRunning(), isFolded = player.Frame->IsMinimumSize();
    if (player.Now.ShowsCover && !isFolded) {
        wasRunning ? visuals.StopPictureSource() : visuals.StartVisualization();
        return;
    }
    if (!player.Now.ShowsCover)
        visuals.StartVisualization();
    const bool hasStarted = visuals.IsRunning() && !wasRunning;
    if (player.Frame->IsNormal() && (!hasStarted || player.Frame->IsMinimumSize()))
        player.Frame->ToggleMiniSize();
}
