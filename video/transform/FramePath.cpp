#include "video/transform/FramePath.h"

#include "filterbase/frames/PlaneRows.h"

extern "C" {
#include <libavutil/pixdesc.h>
}

namespace {

void Brighten(TPlanarImage& picture, int gain)
{
    if (gain != TTransformSettings::plainBrightness)
        GainBytes(picture.PlaneY, picture.Width * picture.Height, uint8_t(gain));
}

bool HasWholeFields(const Frame& frame)
{
    const AVPixFmtDescriptor* layout = av_pix_fmt_desc_get(frame.format);
    return layout && !(layout->flags & (AV_PIX_FMT_FLAG_PAL | AV_PIX_FMT_FLAG_BAYER))
        && frame.size.height() % (2 << layout->log2_chroma_h) == 0;
}

Frame FieldOf(Frame frame, int field)
{
    for (int i = 0; i < 4 && frame.plane[i]; i++) {
        frame.plane[i] += field * frame.pitch[i];
        frame.pitch[i] *= 2;
    }
    frame.size.rheight() /= 2;
    return frame;
}

} // namespace

bool TFramePath::HasWork(const TGeometry& geometry, const TTransformSettings& settings)
{
    return !geometry.ChangesNothing() || settings.BrightnessAmp != TTransformSettings::plainBrightness
        || settings.Filters.HasWork();
}

bool TFramePath::ProcessFrame(const Frame& source, bool isInterlaced, const TGeometry& geometry,
    const TTransformSettings& settings, TPlanarImage& working, const TCapture& capture)
{
    if (!geometry.Video.contains(QRect({}, geometry.Output)))
        ClearFrameMargins(working, geometry.Video);

    TPlanarImage& first = geometry.Resizes ? KeepPlanar(intermediate, geometry.Input) : working;
    Frame decoded = source;
    const bool postProcessesLater = geometry.Resizes && settings.Filters.PostProcessesAfterResize;
    if (geometry.Orientation != TOrientation {} && settings.Filters.PostProcesses && !postProcessesLater) {
        TPlanarImage& upright = KeepPlanar(converted, source.size);
        if (!Fill(source, {}, upright, {}, settings.Filters.Deinterlaces))
            return false;
        Passes.PostProcessBeforeTurn(upright, settings.Filters);
        decoded = ViewOf(upright);
    }
    if (!Fill(decoded, geometry.Orientation, first, geometry.Resizes ? QPoint() : geometry.Video.topLeft(),
            settings.Filters.Deinterlaces))
        return false;
    if (capture)
        capture(first);

    if (geometry.Resizes) {
        Passes.RunFiltersBeforeResize(first, settings.Filters);
        Brighten(first, settings.BrightnessAmp);
        const bool byFields = settings.ResizeInterlace == 2 ? isInterlaced : settings.ResizeInterlace != 0;
        Scale(first, working, geometry.Video, settings.Resize, byFields);
    } else if (settings.BrightnessAmp != TTransformSettings::plainBrightness) {
        Brighten(working, settings.BrightnessAmp);
        if (!geometry.Video.contains(QRect({}, geometry.Output)))
            ClearFrameMargins(working, geometry.Video); // they stay black
    }
    Passes.RunFiltersAfterResize(working, settings.Filters);
    return true;
}

bool TFramePath::Fill(const Frame& source, TOrientation orientation, TPlanarImage& target, QPoint at, bool byFields)
{
    if (IsPlainPlanar(source)) {
        PlacePlanes(source, orientation, target, at);
        return true;
    }
    if (orientation == TOrientation {} && at.isNull() && source.size == VisibleSize(target))
        return Convert(source, ViewOf(target), byFields);
    const Frame plain = ViewOf(KeepPlanar(converted, source.size));
    return Convert(source, plain, byFields) && Fill(plain, orientation, target, at, false);
}

// A deinterlacer needs the colours of the two fields unmixed.
bool TFramePath::Convert(const Frame& from, const Frame& to, bool byFields)
{
    if (!byFields || !HasWholeFields(from))
        return converter.Convert(from, to);
    return converter.Convert(FieldOf(from, 0), FieldOf(to, 0)) && converter.Convert(FieldOf(from, 1), FieldOf(to, 1));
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
