/*
 * Makes video transforms and passes settings changes on to the one in use. The callbacks look it
 * up anew for each change, because it may have been replaced or be absent. A change of the
 * deinterlacing row also notes the name of the playing file. ForOpenItem compares that name when
 * it wraps a maker, and transforms from the wrapped maker then deinterlace as well.
 */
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
    : player(player)
{
    auto& filters = settings.Options().Get<TVideoFilterSettings>();
    const auto redraw = [this, &filters](const TOptionRow& row) {
        TVideoTransform* transform = GetVideoTransform(this->player);
        if (!transform)
            return;
        // Compared by address, since one handler serves both option groups.
        if (&row == &filters.DeInterlace)
            deinterlacedItem = this->player.Now.FileName;
        transform->RedrawFrame();
    };
    settings.Options().Get<TTransformOptions>().OnChange(this, redraw);
    filters.OnChange(this, redraw);
}

TMakeTransform TTransformSetup::TransformMaker(std::shared_ptr<const TPicturePlugIns> plugIns, TTransformFlags flags)
{
    return [plugIns, flags](
               const TFilterContext& context) { return std::make_shared<TVideoTransform>(context, flags, plugIns); };
}

TMakeTransform TTransformSetup::ForOpenItem(TMakeTransform make) const
{
    // An unset maker must stay unset: a wrapper would look usable and throw once called.
    if (!make || player.Now.FileName != deinterlacedItem)
        return make;
    return [make = std::move(make)](const TFilterContext& context) {
        const auto made = make(context);
        if (const auto transform = std::dynamic_pointer_cast<TVideoTransform>(made))
            transform->DeinterlaceAnyway();
        return made;
    };
}
