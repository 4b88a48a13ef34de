#include "menus/PresenterMessages.h"

#include "core/Colors.h"
#include "engine/renderers/RendererSetup.h"
#include "subtitles/CaptionOptions.h"
#include "subtitles/draw/CaptionComposer.h"
#include "video/presenters/Presenter.h"

constexpr int messageLayer = 0;

static TCaptionLook LookOf(const TScreenMessage& message, TSettingsStore& settings, double pixelRatio)
{
    TCaptionLook look = LookOfSlot(settings, messageSlot);
    look.Align = TCaptionLook::Left;
    look.PrimColor = uint32_t(SettingOfColor(message.Color));
    look.PrimTrans = 0;
    look.ParaAlign = look.AutoParaAlign = look.OneTwoLine = look.Vertical = look.TagIgnore = false;
    look.LineNum = message.LineCount;
    look.FontName = message.FontName;
    look.FontSize = qRound(message.FontSize * pixelRatio);
    look.LRPercent = 2;
    look.Rotate = 0;
    return look;
}

bool TPresenterMessages::IsThere() const { return player.Renderers->Presentation.ShownPresenter() != nullptr; }

void TPresenterMessages::Show(const TScreenMessage& message)
{
    shown = message;
    const auto presenter = player.Renderers->Presentation.ShownPresenter();
    shownBy = presenter;
    if (!presenter)
        return;
    const double ratio = presenter->PixelRatio();
    drawnFor = presenter->Geometry().panel;
    const QImage picture = RenderCaptionText(message.Text, LookOf(message, *player.Settings, ratio), drawnFor);
    presenter->SetOsdLayer(messageLayer, { { picture, { message.Place * ratio, picture.size() } } });
}

void TPresenterMessages::Hide()
{
    shown.reset();
    if (const auto presenter = shownBy.lock())
        presenter->SetOsdLayer(messageLayer, {});
}

// The message about a new renderer comes before that renderer, and the one about a new size before the size.
void TPresenterMessages::Heartbeat(bool)
{
    const auto presenter = shown ? player.Renderers->Presentation.ShownPresenter() : nullptr;
    if (presenter && (presenter != shownBy.lock() || presenter->Geometry().panel != drawnFor))
        Show(TScreenMessage(*shown));
}
