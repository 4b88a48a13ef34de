#include "video/transform/TransformSettings.h"

#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"
#include "video/transform/VideoTransform.h"

#include <cmath>

namespace {

double NumberAt(const QByteArray& list, int index) // 0: there is none
{
    double number = 0;
    if (index >= 0 && index < list.size() / qsizetype(sizeof number))
        std::memcpy(&number, list.constData() + size_t(index) * sizeof number, sizeof number);
    return number;
}

void ReadMargins(TGeometrySettings& to, const TTransformOptions& options)
{
    to.LeftSpace = options.LeftSpace;
    to.RightSpace = options.RightSpace;
    to.TopSpace = options.TopSpace;
    to.BottomSpace = options.BottomSpace;
    to.TopSpacePix = options.TopSpacePix;
    to.BottomSpacePix = options.BottomSpacePix;
}

void ReadExtendMode(TGeometrySettings& to, const TTransformOptions& options)
{
    const int mode = options.VideoExtendMode;
    if (mode <= 0)
        return;
    const double width = NumberAt(options.ImageExtXScale, (mode - 1) / 2);
    const double height = NumberAt(options.ImageExtYScale, (mode - 1) / 2);
    if (width > 0 && height > 0 && std::isnormal(width / height)) {
        to.ExtendShape = width / height;
        to.ExtendCuts = mode % 2 == 0;
    }
}

void ReadNewSize(TGeometrySettings& to, const TTransformOptions& options)
{
    const int when = options.DoubleSampling;
    to.Resizing = when == TTransformOptions::ResizeSmall ? TGeometrySettings::IfSmall
        : when == TTransformOptions::ResizeAlways        ? TGeometrySettings::Always
                                                         : TGeometrySettings::Never;
    to.SmallBelow = { options.DSLimWidth, options.DSLimHeight };
    to.SmallNeedsBoth = options.DSLimOper;
    to.NewSizeMode = options.MpNewSizeMode;
    to.NewSize = { options.MpNewSizeWidth, options.MpNewSizeHeight };
    to.WidthOnly = options.MpHoriSizeOnly;
    to.NewSizeMul = options.MpNewSizeMul;
    to.NewShape = double(options.MpNewRateWidth) / options.MpNewRateHeight;
    to.KeepsShape = options.MpKeepOrgRate;
}

TResizeMethod MethodOf(const TTransformOptions& options)
{
    const int mode = options.ResizeMode;
    const int parameter = mode == 2 ? options.MpBicubicParam
        : mode == 3                 ? options.MXParam
        : mode == 7                 ? options.MpGaussParam
        : mode == 9                 ? int(options.MpLanczosParam)
                                    : 0;
    return { mode, parameter, options.MpLumBlurParam, options.MpCromBlurParam, options.MpLumSharpenParam,
        options.MpCromSharpenParam, options.SmWarpHParam, options.SmWarpVParam };
}

} // namespace

TTransformSettings::TTransformSettings(const TTransformOptions& options, const TVideoFilterSettings& filters,
    const TTransformFlags& flags, bool hasCaptions, const TPicturePlugIns::TChoice& plugIns, bool leavesRowsAlone)
    : Resize(MethodOf(options))
    , ResizeInterlace(options.ResizeInterlace)
    , RowAlignment(options.VideoAlign == 128 ? 128 : 64) // the smaller ones are contained in it
    , BrightnessAmp(filters.BrightnessAmp)
    , Filters(filters, options.AfterDSImage, plugIns, leavesRowsAlone)
    , REC709(filters.REC709)
    , ScreenReverse(filters.ScreenReverse)
    , GeFYV12Fix(filters.GeFYV12Fix)
    , HQYV12RGB(filters.HQYV12RGB)
    , CtrlMenuAlpha(options.CtrlMenuAlpha)
{
    if (!flags.NeverResizes)
        Geometry.Orientation =
            TOrientation { .Flipped = filters.ChangeTBFilter }.Then(TOrientation::OfRotateImage(filters.RotateImage));
    Geometry.VideoMarginPos = filters.VideoMarginPos;
    if (!flags.NoSpaces && (hasCaptions || !options.NoMarginCaption))
        ReadMargins(Geometry, options);
    ReadExtendMode(Geometry, options);
    if (!flags.NeverResizes)
        ReadNewSize(Geometry, options);
}
