/*
 * Scales the three planes with swscale or with TSimpleResize, depending on the mode. Resize
 * describes each field, or the whole picture, as a frame and calls Prepare when the sizes or the
 * method differ from the last ones. Prepare leaves one of the two tools set, and that one does the
 * work.
 */
#include "video/transform/Resizer.h"

#include "filterbase/frames/SimpleResize.h"
#include "video/transform/Planes.h"

namespace {

constexpr int lastScalerMode = 10, warpedMode = 12;

// Mode n is swscale's flag 1 << n. The parameters are stored as whole numbers.
SwsContext* MakeScaler(QSize from, QSize to, const TResizeMethod& method)
{
    // Mode 2 gives 4, SWS_BICUBIC, and mode 9 gives SWS_LANCZOS. Mode 6 and anything up to 0
    // become the fast bilinear one.
    const int flag = method.Mode <= 0 || method.Mode == 6 ? SWS_FAST_BILINEAR : 1 << method.Mode;
    double parameters[2] = { SWS_PARAM_DEFAULT, SWS_PARAM_DEFAULT };
    // 0 leaves swscale's defaults. 60 becomes 0.6 as the second bicubic parameter; 30 becomes 10
    // for Lanczos, its upper limit here, and 3.0 for the others.
    if (const int given = std::clamp(method.Parameter, 0, 100); given && flag == SWS_BICUBIC)
        parameters[1] = given / 100.0;
    else if (given)
        parameters[0] = flag == SWS_LANCZOS ? std::min(given, 10) : given / 10.0;

    const auto share = [](int hundredths, int most) { return float(std::clamp(hundredths, 0, most)) / 100; };
    // Sharpening by all of a blur that is none would leave nothing.
    const std::unique_ptr<SwsFilter, FfmpegFreePlain<sws_freeFilter>> filter(
        sws_getDefaultFilter(share(method.LumaBlur, 1000), share(method.ChromaBlur, 1000),
            share(method.LumaSharpen, 99), share(method.ChromaSharpen, 99), 0, 0, 0));
    return sws_getContext(from.width(), from.height(), AV_PIX_FMT_YUV420P, to.width(), to.height(), AV_PIX_FMT_YUV420P,
        flag, filter.get(), nullptr, parameters);
}

// Field 1 of 2 starts one row down and takes every second row, in chroma as in luma; no pixels are
// copied. With one field it is the whole picture.
Frame FieldOf(const TPlanarImage& picture, int field, int fields)
{
    Frame frame = ViewOf(picture);
    frame.size.rheight() /= fields;
    for (int i = 0; i < 3; i++) {
        frame.plane[i] += field * frame.pitch[i];
        frame.pitch[i] *= fields;
    }
    return frame;
}

TResizePlane PlaneOf(const Frame& frame, int index)
{
    const int step = index ? 2 : 1;
    return { const_cast<uint8_t*>(frame.plane[index]), frame.pitch[index], (frame.size.width() + step - 1) / step,
        (frame.size.height() + step - 1) / step };
}

} // namespace

TResizer::TResizer() = default;
// Defined here because TSimpleResize is complete only in this place, and the unique_ptr needs that
// to delete it.
TResizer::~TResizer() = default;

// Reads `setting`, which must hold the new values by now. If swscale gives no context,
// TSimpleResize steps in.
void TResizer::Prepare()
{
    const auto& [from, to, method] = setting;
    simple.reset();
    scaler.reset(method.Mode <= lastScalerMode ? MakeScaler(from, to, method) : nullptr, sws_freeContext);
    if (scaler)
        return;
    const auto warp = [&](int thousandths) {
        // Thousandths, kept between 0.1 and 2.0; outside the warped mode the factor is 1.
        return method.Mode == warpedMode ? std::clamp(thousandths, 100, 2000) / 1000.0 : 1.0;
    };
    simple = std::make_unique<TSimpleResize>(
        from.width(), from.height(), to.width(), to.height(), warp(method.HorizontalWarp), warp(method.VerticalWarp));
}

void TResizer::Resize(const TPlanarImage& source, TPlanarImage& target, const TResizeMethod& method, bool byFields)
{
    // An odd target can't be split into two equal fields, and below four rows a field would have
    // fewer than two; such pictures are scaled whole.
    const int fields = byFields && source.Height >= 4 && target.Height >= 4 && target.Height % 2 == 0 ? 2 : 1;
    for (int field = 0; field < fields; field++) {
        const Frame from = FieldOf(source, field, fields), to = FieldOf(target, field, fields);
        // Both fields have the same size, so the second finds the tool ready.
        if (const TSetting wanted { from.size, to.size, method }; wanted != std::exchange(setting, wanted))
            Prepare();
        if (scaler) {
            const auto* planes = const_cast<uint8_t* const*>(to.plane);
            sws_scale(scaler.get(), from.plane, from.pitch, 0, from.size.height(), planes, to.pitch);
            continue;
        }
        for (int i = 0; i < 3; i++)
            simple->GetFrame_YV12(PlaneOf(from, i), PlaneOf(to, i), i);
    }
}
