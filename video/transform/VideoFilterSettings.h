// What the video transform does to every picture. A change holds from the next picture on.
#pragma once

#include "core/settings/Unlisted.h"

struct TVideoFilterSettings : TOptionGroup {
    // The picture as a whole.
    TOption<bool> IgnoreVideoFilter { *this, "IgnoreVideoFilter", false }; // both passes leave the picture alone
    TOption<int> BrightnessAmp { *this, "BrightnessAmp", 64, 0, 255 };     // gain of luma in 64ths
    TOption<int> RotateImage { *this, "RotateImage", 0, 0, 4 };            // 1 transposed, 2 right, 3 left, 4 both ways
    TOption<bool> ChangeTBFilter { *this, "ChangeTBFilter", false };       // the film upside down
    TOption<bool> ScreenReverse { *this, "ScreenReverse", false };         // and all that is drawn on it too
    TOption<int> VideoMarginPos { *this, "VideoMarginPos", 50, 0, 100 };   // percent of the margins above
    TOption<bool> GeFYV12Fix { *this, "GeFYV12Fix", false };               // colours one sample further right
    TOption<bool> HQYV12RGB { *this, "HQYV12RGB", true };
    TOption<bool> REC709 { *this, "REC709", false }; // for pictures that name no matrix

    // Deinterlacing and post-processing.
    TOption<int> DeInterlace { *this, "DeInterlace", 0 };
    TOption<int> TomsMoSearchF { *this, "TomsMoSearchF", 3 };
    TOption<bool> TomsMoVertF { *this, "TomsMoVertF", false };
    TOption<int> PostProcessMode { *this, "PostProcessMode", 0 };
    TOption<int> PPPreset { *this, "PPPreset", 6 };
    TWithoutEffect<bool> AutoControl { *this, "AutoControl", true };
    TOption<bool> LumHoriLock { *this, "LumHoriLock", true };
    TOption<bool> ChromHoriLock { *this, "ChromHoriLock", true };
    TOption<bool> LumVertLock { *this, "LumVertLock", true };
    TOption<bool> ChromVertLock { *this, "ChromVertLock", true };
    TOption<bool> LumDering { *this, "LumDering", true };
    TOption<bool> ChromDering { *this, "ChromDering", true };
    TOption<bool> TempDeNoise { *this, "TempDeNoise", false };
    TOption<int> MaxTmpNoise1 { *this, "MaxTmpNoise1", 700 };
    TOption<int> MaxTmpNoise2 { *this, "MaxTmpNoise2", 1500 };
    TOption<int> MaxTmpNoise3 { *this, "MaxTmpNoise3", 3000 };
    TOption<int> DeBlockStrenth_1 { *this, "DeBlockStrenth_1", 256 };
    TOption<bool> LumLevelFix { *this, "LumLevelFix", false };
    TOption<bool> ChromLevelFix { *this, "ChromLevelFix", true };
    TOption<bool> FullYRange { *this, "FullYRange", true };
    TOption<bool> PostProcMPlayer { *this, "PostProcMPlayer", true };
    TOption<bool> PostProcAccDeBlk { *this, "PostProcAccDeBlk", true };
    TOption<bool> PostProcNic { *this, "PostProcNic", false };
    TOption<bool> NicFirst { *this, "NicFirst", false };
    TOption<int> NicXThr { *this, "NicXThr", 20 };
    TOption<int> NicYThr { *this, "NicYThr", 40 };
    TOption<bool> XVIDPostProcess { *this, "XVIDPostProcess", false };
    TOption<bool> XVIDPPDeblockY { *this, "XVIDPPDeblockY", true };
    TOption<bool> XVIDPPDeblockUV { *this, "XVIDPPDeblockUV", true };
    TOption<bool> XVIDPPDeringY { *this, "XVIDPPDeringY", false };
    TOption<bool> XVIDPPDeringUV { *this, "XVIDPPDeringUV", false };
    TOption<bool> FastSppDeblocker { *this, "FastSppDeblocker", false };
    TOption<int> FastSPPQuality { *this, "FastSPPQuality", 4 };
    TOption<int> FastSPPQuantization { *this, "FastSPPQuantization", 3 };
    TOption<bool> SastSPPForceQuant { *this, "SastSPPForceQuant", false };
    TOption<int> FastSPPStrenth { *this, "FastSPPStrenth", 0 };
    TOption<bool> SPPDeblocker { *this, "SPPDeblocker", false };
    TOption<int> SPPQuality { *this, "SPPQuality", 3 };
    TOption<int> SPPQuantization { *this, "SPPQuantization", 3 };
    TOption<bool> SPPForceQuant { *this, "SPPForceQuant", false };
    TOption<bool> SPPSoftMode { *this, "SPPSoftMode", false };
    TOption<bool> PP7Deblocker { *this, "PP7Deblocker", false };
    TOption<int> PP7Quantization { *this, "PP7Quantization", 3 };
    TOption<bool> PP7ForceQuant { *this, "PP7ForceQuant", false };
    TOption<bool> PP7SoftMode { *this, "PP7SoftMode", false };

    // The simple filters.
    TOption<bool> MotionBlur { *this, "MotionBlur", false };
    TOption<bool> LowPassFilter { *this, "LowPassFilter", false };
    TOption<bool> HighPassFilter { *this, "HighPassFilter", false };
    TOption<bool> SharpenFilter { *this, "SharpenFilter", false };
    TOption<bool> MedianBlockFilter { *this, "MedianBlockFilter", false };
    TOption<bool> MedianCrossFilter { *this, "MedianCrossFilter", false };
    TOption<bool> MeanFilterY { *this, "MeanFilterY", false };
    TOption<bool> MeanFilterUV { *this, "MeanFilterUV", false };
    TOption<bool> ChangeLRFilter { *this, "ChangeLRFilter", false };
    TOption<bool> GrayScaleFilter { *this, "GrayScaleFilter", false };
    TOption<bool> AutoLevelFilter { *this, "AutoLevelFilter", false };
    TOption<bool> InverseFilter { *this, "InverseFilter", false };
    TOption<bool> LaplaceFilter { *this, "LaplaceFilter", false };
    TOption<bool> EdgeFindFilter { *this, "EdgeFindFilter", false };
    TOption<bool> EdgeEnhanceFilter { *this, "EdgeEnhanceFilter", false };
    TOption<bool> ColorEmbossFilter { *this, "ColorEmbossFilter", false };
    TOption<bool> HistogramFilter { *this, "HistogramFilter", false };

    // Picture properties, and planes that are moved.
    TOption<bool> PictureProperty { *this, "PictureProperty", false }; // switches on the next eight
    TOption<int> LumGain { *this, "LumGain", 128 };                    // in 128ths
    TOption<int> LumOffset { *this, "LumOffset", 0 };
    TOption<int> GammaCorrection { *this, "GammaCorrection", 100, 1, 400 }; // gammas are in hundredths
    TOption<int> GammaCorrectionR { *this, "GammaCorrectionR", 100, 1, 400 };
    TOption<int> GammaCorrectionG { *this, "GammaCorrectionG", 100, 1, 400 };
    TOption<int> GammaCorrectionB { *this, "GammaCorrectionB", 100, 1, 400 };
    TOption<int> HUE { *this, "HUE", 0, -180, 180 };     // degrees
    TOption<int> Saturation { *this, "Saturation", 64 }; // in 64ths
    TOption<bool> ImageOffset { *this, "ImageOffset", false };
    TOption<int> LumOffsetX { *this, "LumOffsetX", 0 };
    TOption<int> LumOffsetY { *this, "LumOffsetY", 0 };
    TOption<int> ChromOffsetX { *this, "ChromOffsetX", 0 };
    TOption<int> ChromOffsetY { *this, "ChromOffsetY", 0 };

    // Sharpening.
    TOption<int> SharpenMode { *this, "SharpenMode", 0 };
    TOption<int> XSharpenStrength { *this, "XSharpenStrength", 20 };
    TOption<int> XSharpenThreshold { *this, "XSharpenThreshold", 150 };
    TOption<int> USharpenStrength { *this, "USharpenStrength", 40 };
    TWithoutEffect<int> USharpenThreshold { *this, "USharpenThreshold", 100 };
    TOption<int> MSharpenStrength { *this, "MSharpenStrength", 100 };
    TOption<int> MSharpenThreshold { *this, "MSharpenThreshold", 15 };
    TOption<bool> MsharpenHQ { *this, "MsharpenHQ", true };
    TOption<bool> MsharpenMask { *this, "MsharpenMask", false };
    TOption<int> ASharpenStrength { *this, "ASharpenStrength", 200 };
    TOption<int> ASharpenThreshold { *this, "ASharpenThreshold", 400 };
    TOption<int> ASharpenBlockFilter { *this, "ASharpenBlockFilter", 0 };
    TOption<bool> AsharpenHQ { *this, "AsharpenHQ", true };
    TOption<bool> UseWarSharpen { *this, "UseWarSharpen", false };
    TOption<int> WarSharpenMode { *this, "WarSharpenMode", 1 };
    TOption<int> WarpsharpDepth { *this, "WarpsharpDepth", 40 };
    TOption<int> WarpsharpThreshold { *this, "WarpsharpThreshold", 128 };
    TOption<int> AWarpsharpDepth { *this, "AWarpsharpDepth", 1600 };
    TOption<int> AWarpsharpThresh { *this, "AWarpsharpThresh", 50 };
    TOption<int> AWarpsharpBlur { *this, "AWarpsharpBlur", 2 };
    TOption<int> AwarpsharpCM { *this, "AwarpsharpCM", 0 };
    TOption<int> AwarpsharpBM { *this, "AwarpsharpBM", 2 };

    // Smoothing and noise.
    TOption<bool> Soften { *this, "Soften", false };
    TOption<int> BlurStrength { *this, "BlurStrength", 100 };
    TOption<bool> Denoise { *this, "Denoise", false };
    TOption<int> DenoiseVal { *this, "DenoiseVal", 100 };
    TOption<bool> Denoise3DUse { *this, "Denoise3DUse", false };
    TOption<int> Denoise3DLum { *this, "Denoise3DLum", 200 };
    TOption<int> Denoise3DCrom { *this, "Denoise3DCrom", 150 };
    TOption<int> Denoise3DTime { *this, "Denoise3DTime", 300 };
    TOption<bool> Denoise3DHQ { *this, "Denoise3DHQ", true };
    TOption<bool> AddNoise { *this, "AddNoise", false };
    TOption<int> NoiseValue { *this, "NoiseValue", 30 };
    TOption<bool> NoisePattern { *this, "NoisePattern", false };
    TOption<bool> ColorNoise { *this, "ColorNoise", false };

    // The modes that their switches bring back.
    TRemembered<int> OldDeinterlace { *this, "OldDeinterlace", 6 };
    TRemembered<int> OldPostProcessMode { *this, "OldPostProcessMode", 1 };
    TRemembered<int> OldSharpenMode { *this, "OldSharpenMode", 4 };

    // Levels.
    TOption<bool> LevelControl { *this, "LevelControl", false };
    TOption<int> LevelMode { *this, "LevelMode", 0 };
    TOption<bool> AutoInLevel { *this, "AutoInLevel", false };
    TOption<int> LevelInMin { *this, "LevelInMin", 16 };
    TOption<int> LevelInMax { *this, "LevelInMax", 235 };
    TOption<int> LevelOutMin { *this, "LevelOutMin", 0 };
    TOption<int> LevelOutMax { *this, "LevelOutMax", 255 };
    TOption<int> LevelGamma { *this, "LevelGamma", 100, 1, 400 };
    TOption<bool> OnlyLuma { *this, "OnlyLuma", false };
    TOption<bool> FullLuma { *this, "FullLuma", false };
};
