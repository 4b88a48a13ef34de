#include "engine/renderers/TransformSetup.h"

#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"

TVideoTransform* GetVideoTransform(const TPlayer& player)
{
    return player.Renderers ? dynamic_cast<TVideoTransform*>(player.Renderers->Transforms().Video.get()) : nullptr;
}

TTransformSetup::TTransformSetup(TPlayer& player, TSettingsStore& settings)
{
    const auto redraw = [&player](const TOptionRow&) {
        if (TVideoTransform* transform = GetVideoTransform(player))
            transform->RedrawFrame();
    };
    settings.Options().Get<TTransformOptions>().OnChange(this, redraw);
    settings.Options().Get<TVideoFilterSettings>().OnChange(this, redraw);
}

TMakeTransform TTransformSetup::TransformMaker(std::shared_ptr<const TPicturePlugIns> plugIns, TTransformFlags flags)
{
    return [plugIns, flags](
               const TFilterContext& context) { return std::make_shared<TVideoTransform>(context, flags, plugIns); };
}
