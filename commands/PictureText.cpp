#include "commands/PictureText.h"

#include "commands/MessageOptions.h"
#include "commands/ScreenMessages.h"
#include "core/Colors.h"
#include "engine/renderers/TransformSetup.h"
#include "subtitles/CaptionOptions.h"

namespace {

class TTransformWay : public IMessageWay {
public:
    explicit TTransformWay(const TPlayer& player)
        : player(player)
    {
    }

    bool IsThere() const override { return GetVideoTransform(player); }
    void Show(const TScreenMessage& message) override
    {
        DrawPictureText(player, message.Place, message.Text, message.Color);
    }
    void Hide() override { DrawPictureText(player, {}, {}, {}); }

private:
    const TPlayer& player;
};

} // namespace

TOsdLook OsdLook(const TPlayer& player)
{
    const auto& options = player.Options<TMessageOptions>();
    const TCaptionSlotOptions& captions = SlotOptions(*player.Settings, 0);
    return { options.MessageFontName, options.MessageAutoSizeVal,
        { ColorOfSetting(captions.OutlineColor), captions.BoldOutline } };
}

void DrawPictureText(const TPlayer& player, QPoint at, const QString& text, QColor color)
{
    TVideoTransform* transform = GetVideoTransform(player);
    if (!transform)
        return;
    TOverlays& overlays = transform->Overlays();
    overlays.SetLook(OsdLook(player));
    overlays.ClearOsdTexts();
    overlays.DrawOsdText(at, text, color);
}

std::unique_ptr<IMessageWay> MakeTransformWay(const TPlayer& player) { return std::make_unique<TTransformWay>(player); }
