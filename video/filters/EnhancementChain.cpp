#include "video/filters/EnhancementChain.h"

#include "video/filters/PictureProperties.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

using TSettings = TVideoFilterSettings;

template <TOption<bool> TSettings::*option> bool IsOn(const TSettings& settings) { return settings.*option; }

TPictureProperties PropertiesOf(const TSettings& s)
{
    return { s.LumGain, s.LumOffset, s.GammaCorrection, s.HUE, s.Saturation, s.GammaCorrectionR, s.GammaCorrectionG,
        s.GammaCorrectionB };
}

bool ChangesProperties(const TSettings& s) { return s.PictureProperty && PropertiesOf(s) != TPictureProperties {}; }
bool Sharpens(const TSettings& s) { return s.SharpenMode >= 1 && s.SharpenMode <= 4; }
bool Warps(const TSettings& s) { return s.UseWarSharpen && (s.WarSharpenMode == 0 || s.WarSharpenMode == 1); }
bool Softens(const TSettings& s) { return s.Soften && s.BlurStrength > 0; }
bool Smooths(const TSettings& s) { return s.Denoise && s.DenoiseVal > 0; }

enum : unsigned { Luma = 1, Chroma = 6, All = 7 }; // a bit for each plane

} // namespace

// One picture's way through the chain.
struct TEnhancementChain::TTurn {
    TEnhancementChain& Chain;
    TPlanarImage& Work;
    TPlanarImage& Frame;
    const TSettings& Settings;

    // For a filter that can't work in place.
    template <class Filter> void Exchanged(unsigned planes, Filter filter)
    {
        SwapYV12ImagePlanes(Work, Frame, planes & Luma, planes & Chroma, planes & Chroma);
        for (const size_t i : { LumaPlane, BluePlane, RedPlane }) {
            if (planes >> i & 1)
                filter(PlanesOf(Work)[i], PlanesOf(Frame)[i]);
        }
    }

    // Where a picture is even, the filter gives 0: black as brightness, but green as colour.
    template <class Filter> void OnlyEdges(Filter filter)
    {
        Exchanged(Luma, filter);
        GrayChroma(Frame);
    }

    void Level()
    {
        const TSettings& s = Settings;
        Chain.levelCurve.ApplyLevelCurve(Frame,
            { s.LevelMode, s.LevelInMin, s.LevelInMax, s.LevelOutMin, s.LevelOutMax, s.LevelGamma, s.FullLuma },
            s.OnlyLuma, s.AutoInLevel);
    }

    void Sharpen()
    {
        Exchanged(Luma, [&s = Settings, &enhancer = Chain.enhancer](TPixelPlane from, TPixelPlane to) {
            if (s.SharpenMode == 1)
                enhancer.XSharpen(from, to, s.XSharpenStrength, s.XSharpenThreshold);
            else if (s.SharpenMode == 2)
                enhancer.UnsharpMask(from, to, s.USharpenStrength);
            else if (s.SharpenMode == 3)
                enhancer.MSharpen(from, to, s.MSharpenStrength, s.MSharpenThreshold, s.MsharpenHQ, s.MsharpenMask);
            else
                enhancer.ASharpen(
                    from, to, s.ASharpenStrength, s.ASharpenThreshold, s.ASharpenBlockFilter, s.AsharpenHQ);
        });
    }

    void Warp()
    {
        const TSettings& s = Settings;
        if (s.WarSharpenMode == 0) {
            Exchanged(Luma, [&](TPixelPlane from, TPixelPlane to) {
                Chain.warp.WarpSharp(from, to, s.WarpsharpThreshold, s.WarpsharpDepth);
            });
        } else {
            SwapYV12ImagePlanes(Work, Frame, true, true, true);
            Chain.warp.AdaptiveWarpSharp(
                Work, Frame, s.AWarpsharpDepth, s.AWarpsharpThresh, s.AWarpsharpBlur, s.AwarpsharpCM, s.AwarpsharpBM);
        }
    }

    void Soften()
    {
        Exchanged(
            Luma, [&](TPixelPlane from, TPixelPlane to) { Chain.enhancer.Blur(from, to, Settings.BlurStrength); });
    }

    void Denoise3D()
    {
        const TSettings& s = Settings;
        Chain.denoiser.Process(Frame, s.Denoise3DLum, s.Denoise3DCrom, s.Denoise3DTime, s.Denoise3DHQ);
    }

    void Shift()
    {
        const auto planes = PlanesOf(Frame);
        ShiftPlane(planes[LumaPlane], Settings.LumOffsetX, Settings.LumOffsetY, 0);
        ShiftPlane(planes[BluePlane], Settings.ChromOffsetX, Settings.ChromOffsetY, 128);
        ShiftPlane(planes[RedPlane], Settings.ChromOffsetX, Settings.ChromOffsetY, 128);
    }

    void AddGrain()
    {
        const std::string planes = Settings.ColorNoise ? "all" : "c0";
        const std::string strength = std::to_string(std::clamp<int>(Settings.NoiseValue, 0, 100));
        Chain.grain.Process(
            planes + "s=" + strength + ':' + planes + (Settings.NoisePattern ? "f=u+t+p" : "f=u+t"), Frame);
    }
};

struct TEnhancementChain::TStep {
    bool (*IsOn)(const TSettings&);
    void (*Run)(TTurn&);
};

// clang-format off
const TEnhancementChain::TStep TEnhancementChain::steps[] = {
    { IsOn<&TSettings::LevelControl>,      [](TTurn& t) { t.Level(); } },
    { IsOn<&TSettings::ChangeLRFilter>,    [](TTurn& t) { MirrorPlanes(t.Frame); } },
    { IsOn<&TSettings::GrayScaleFilter>,   [](TTurn& t) { GrayChroma(t.Frame); } },
    { IsOn<&TSettings::InverseFilter>,     [](TTurn& t) { InvertPlanes(t.Frame); } },
    { IsOn<&TSettings::AutoLevelFilter>,   [](TTurn& t) { t.Chain.autoLevel.AutoLevelLuma(t.Frame); } },
    { IsOn<&TSettings::MedianBlockFilter>, [](TTurn& t) { MedianVertical3(LumaOf(t.Frame)); } },
    { IsOn<&TSettings::MedianCrossFilter>, [](TTurn& t) { MedianHorizontal3(LumaOf(t.Frame)); } },
    { IsOn<&TSettings::MotionBlur>,        [](TTurn& t) { t.Chain.motionBlur.Process(t.Frame); } },
    { IsOn<&TSettings::LowPassFilter>,     [](TTurn& t) { t.Exchanged(All, MeanFilter3x3); } },
    { IsOn<&TSettings::HighPassFilter>,    [](TTurn& t) { t.Exchanged(All, HighPassFilter3x3); } },
    { IsOn<&TSettings::SharpenFilter>,     [](TTurn& t) { t.Exchanged(All, SharpenFilter3x3); } },
    { IsOn<&TSettings::MeanFilterY>,       [](TTurn& t) { t.Exchanged(Luma, CrossMeanFilterY); } },
    { IsOn<&TSettings::MeanFilterUV>,      [](TTurn& t) { t.Exchanged(Chroma, SharpenFilter3x3); } },
    { IsOn<&TSettings::LaplaceFilter>,     [](TTurn& t) { t.OnlyEdges(LaplaceFilter3x3); } },
    { IsOn<&TSettings::EdgeFindFilter>,    [](TTurn& t) { t.OnlyEdges(EdgeFindFilter3x3); } },
    { IsOn<&TSettings::EdgeEnhanceFilter>, [](TTurn& t) { t.Exchanged(All, EdgeEnhanceFilter3x3); } },
    { IsOn<&TSettings::ColorEmbossFilter>, [](TTurn& t) { t.Exchanged(All, EmbossFilter3x3); } },
    { ChangesProperties,                   [](TTurn& t) { ApplyPictureProperties(t.Frame, PropertiesOf(t.Settings)); } },
    { Sharpens,                            [](TTurn& t) { t.Sharpen(); } },
    { Warps,                               [](TTurn& t) { t.Warp(); } },
    { Softens,                             [](TTurn& t) { t.Soften(); } },
    { Smooths,                             [](TTurn& t) { t.Chain.enhancer.TemporalSmooth(LumaOf(t.Frame), t.Settings.DenoiseVal); } },
    { IsOn<&TSettings::Denoise3DUse>,      [](TTurn& t) { t.Denoise3D(); } },
    { IsOn<&TSettings::ImageOffset>,       [](TTurn& t) { t.Shift(); } },
    { IsOn<&TSettings::AddNoise>,          [](TTurn& t) { t.AddGrain(); } },
};
// clang-format on

bool TEnhancementChain::HasWork(const TSettings& settings)
{
    return std::ranges::any_of(steps, [&](const TStep& step) { return step.IsOn(settings); });
}

void TEnhancementChain::RunEnhancementChain(TPlanarImage& work, TPlanarImage& frame, const TSettings& settings)
{
    TTurn turn { *this, work, frame, settings };
    for (const TStep& step : steps) {
        if (step.IsOn(settings))
            step.Run(turn);
    }

    // What is off misses pictures, and shall not take up an old one when it is on again.
    if (!settings.MotionBlur)
        motionBlur.Forget();
    if (!Smooths(settings))
        enhancer.Forget();
    if (!settings.Denoise3DUse)
        denoiser.Forget();
}

void TEnhancementChain::Forget()
{
    motionBlur.Forget();
    enhancer.Forget();
    denoiser.Forget();
}
