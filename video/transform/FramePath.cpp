#include "video/transform/FramePath.h"

#include "filterbase/frames/PlaneRows.h"

namespace {

void Brighten(TPlanarImage& picture, int gain)
{
    if (gain != TTransformSettings::plainBrightness)
        GainBytes(picture.PlaneY, picture.Width * picture.Height, uint8_t(gain));
}

} // namespace

bool TFramePath::HasWork(const TGeometry& geometry, const TTransformSettings& settings)
{
    return !geometry.ChangesNothing() || settings.BrightnessAmp != TTransformSettings::plainBrightness
        || TFilterPasses::HaveWork(settings);
}

bool TFramePath::ProcessFrame(const Frame& source, bool isInterlaced, const TGeometry& geometry,
    const TTransformSettings& settings, TPlanarImage& working, const TCapture& capture)
{
    if (!geometry.Video.contains(QRect({}, geometry.Output)))
        ClearFrameMargins(working, geometry.Video);

    TPlanarImage& first = geometry.Resizes ? KeepPlanar(intermediate, geometry.Input) : working;
    if (!Fill(source, geometry.Orientation, first, geometry.Resizes ? QPoint() : geometry.Video.topLeft()))
        return false;
    if (capture)
        capture(first);

    if (geometry.Resizes) {
        passes.RunFiltersBeforeResize(first, settings);
        Brighten(first, settings.BrightnessAmp);
        const bool byFields = settings.ResizeInterlace == 2 ? isInterlaced : settings.ResizeInterlace != 0;
        Scale(first, working, geometry.Video, settings.Resize, byFields);
    } else {
        Brighten(working, settings.BrightnessAmp);
    }
    passes.RunFiltersAfterResize(working, settings);
    return true;
}

bool TFramePath::Fill(const Frame& source, TOrientation orientation, TPlanarImage& target, QPoint at)
{
    if (IsPlainPlanar(source)) {
        PlacePlanes(source, orientation, target, at);
        return true;
    }
    if (orientation == TOrientation {} && at.isNull() && source.size == VisibleSize(target))
        return converter.Convert(source, ViewOf(target));
    const Frame plain = ViewOf(KeepPlanar(converted, source.size));
    return converter.Convert(source, plain) && Fill(plain, orientation, target, at);
}

// Scalers write past the ends of their rows, so only what fills the picture is scaled straight into it.
void TFramePath::Scale(
    const TPlanarImage& source, TPlanarImage& working, QRect place, const TResizeMethod& how, bool byFields)
{
    if (place == QRect({}, VisibleSize(working)))
        return resizer.Resize(source, working, how, byFields);
    resizer.Resize(source, KeepPlanar(scaled, place.size()), how, byFields);
    PlacePlanes(ViewOf(*scaled), {}, working, place.topLeft());
}
