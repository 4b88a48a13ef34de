// What the video transform takes and gives, and how large it makes the picture. Sizes hold from the next picture on,
// layouts from the next connection.
#pragma once

#include "core/settings/Unlisted.h"

struct TTransformOptions : TOptionGroup {
    TWithoutEffect<bool> UseOutputQueue { *this, "UseOutputQueue", false }; // the screen has a queue of its own
    TWithoutEffect<bool> OutVIH2Header { *this, "OutVIH2Header", false };   // the longer header is always used
    TOption<int> CtrlMenuAlpha { *this, "CtrlMenuAlpha", 200, 4, 255 };     // of the panel and the title strip

    // Layouts that are taken; those that have no row here always are.
    TOption<bool> InputYUY2 { *this, "InputYUY2", true };
    TOption<bool> InputYVYU { *this, "InputYVYU", true };
    TOption<bool> InputIYUV { *this, "InputIYUV", false };
    TOption<bool> InputUYVY { *this, "InputUYVY", true };
    TOption<bool> InputYV12 { *this, "InputYV12", true };
    TWithoutEffect<bool> InputRGB32 { *this, "InputRGB32", true };
    TOption<bool> InputRGB24 { *this, "InputRGB24", true };
    TOption<bool> InputRGB565 { *this, "InputRGB565", true };
    TOption<bool> InputRGB555 { *this, "InputRGB555", true };
    TOption<bool> InputYUV9 { *this, "InputYUV9", true };
    TOption<bool> InputY800 { *this, "InputY800", true };
    TOption<bool> Input444P { *this, "Input444P", true };
    TOption<bool> Input422P { *this, "Input422P", true };
    TOption<bool> Input411P { *this, "Input411P", true };
    TOption<bool> ForceInputYV12 { *this, "ForceInputYV12", false };

    // Upside-down pictures of decoders that don't exist here.
    TWithoutEffect<bool> OldMPEG4FlipFix { *this, "OldMPEG4FlipFix", true };
    TWithoutEffect<bool> DivxG400FlipFix { *this, "DivxG400FlipFix", false };

    TOption<int> VideoAlign { *this, "VideoAlign", 4, 4, 1 << 16 }; // of rows in memory

    // Margins; negative ones cut.
    TOption<int> LeftSpace { *this, "LeftSpace", 0 }; // pixels
    TOption<int> RightSpace { *this, "RightSpace", 0 };
    TOption<int> TopSpace { *this, "TopSpace", 0 }; // percent of the height
    TOption<int> BottomSpace { *this, "BottomSpace", 0 };
    TOption<int> TopSpacePix { *this, "TopSpacePix", 0 };
    TOption<int> BottomSpacePix { *this, "BottomSpacePix", 0 };
    TOption<bool> NoMarginCaption { *this, "NoMarginCaption", true }; // none of them without subtitles

    // The picture is padded (odd modes) or cut (even ones) to a shape of these two lists of doubles.
    TOption<int> VideoExtendMode { *this, "VideoExtendMode", 0 };
    TOption<QByteArray> ImageExtXScale { *this, "ImageExtXScale", {} };
    TOption<QByteArray> ImageExtYScale { *this, "ImageExtYScale", {} };

    // When it is resized.
    enum { ResizeSmall, ResizeAlways, ResizeNever };
    TOption<int> DoubleSampling { *this, "DoubleSampling", ResizeSmall };
    TOption<int> DSLimWidth { *this, "DSLimWidth", 300 };
    TOption<int> DSLimHeight { *this, "DSLimHeight", 200 };
    TOption<bool> DSLimOper { *this, "DSLimOper", false };       // small: below both limits, not either
    TOption<bool> AfterDSImage { *this, "AfterDSImage", false }; // post-processing comes after it

    // To which size.
    enum { FixedSize, ScaledSize, ShapedSize };
    TOption<int> MpNewSizeMode { *this, "MpNewSizeMode", FixedSize };
    TOption<int> MpNewSizeWidth { *this, "MpNewSizeWidth", 640, 320, 16384 };
    TOption<int> MpNewSizeHeight { *this, "MpNewSizeHeight", 480, 240, 16384 };
    TOption<bool> MpHoriSizeOnly { *this, "MpHoriSizeOnly", false };
    TOption<int> MpNewSizeMul { *this, "MpNewSizeMul", 2000, 400, 5000 }; // thousandths
    TOption<int> MpNewRateWidth { *this, "MpNewRateWidth", 4000, 400, 50000 };
    TOption<int> MpNewRateHeight { *this, "MpNewRateHeight", 3000, 400, 50000 };
    TOption<bool> MpKeepOrgRate { *this, "MpKeepOrgRate", true }; // the film keeps its shape inside it

    // How.
    TOption<int> ResizeMode { *this, "ResizeMode", 0 };           // 0 to 10 swscale's, 11 simple, 12 warped
    TOption<int> ResizeInterlace { *this, "ResizeInterlace", 0 }; // field by field: 1 always, 2 if interlaced
    TOption<int> MpBicubicParam { *this, "MpBicubicParam", 0 };
    TOption<int> MXParam { *this, "MXParam", 0 };
    TOption<int> MpGaussParam { *this, "MpGaussParam", 0 };
    TOption<int> MpLanczosParam { *this, "MpLanczosParam", 0 };
    TOption<int> MpLumBlurParam { *this, "MpLumBlurParam", 0 };
    TOption<int> MpCromBlurParam { *this, "MpCromBlurParam", 0 };
    TOption<int> MpLumSharpenParam { *this, "MpLumSharpenParam", 0 };
    TOption<int> MpCromSharpenParam { *this, "MpCromSharpenParam", 0 };
    TOption<int> SmWarpHParam { *this, "SmWarpHParam", 1150 }; // thousandths
    TOption<int> SmWarpVParam { *this, "SmWarpVParam", 950 };
};
