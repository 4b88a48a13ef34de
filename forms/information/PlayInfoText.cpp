#include "forms/information/PlayInfoText.h"

#include "audio/AudioOptions.h"
#include "core/AppPaths.h"
#include "core/texts/SharedTexts.h"
#include "core/texts/TimeTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/JoinedParts.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/StreamFacts.h"
#include "engine/renderers/RendererSetup.h"
#include "engine/visual/Visualization.h"
#include "filterbase/graph/GraphTools.h"
#include "filterbase/graph/MediaTypes.h"
#include "forms/information/MediaTypeDump.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "plugins/PlugIns.h"
#include "plugins/dsp/DspPlugIns.h"
#include "plugins/pictures/DScalerPlugIns.h"
#include "skin/SkinOptions.h"
#include "subtitles/CaptionOptions.h"
#include "video/VideoOptions.h"
#include "video/filters/PostProcessPass.h"
#include "video/filters/SimpleFilters.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoTransform.h"

namespace {

constexpr TMessage apiDecoderStr { "APIDecoderStr", "Decoder - " };
constexpr TMessage apiFormatStr { "APIFormatStr", "Format - " };

// The names of modes, by their numbers.
constexpr const char* resizers[] = { "Fast bilinear", "Bilinear", "Bicubic", "Experimental", "Point", "Area",
    "Bicublin", "Gauss", "Sinc", "Lanczos", "Spline", "Simple Resize", "Warped Resize" };
constexpr const char* deinterlacers[] = { "None", "Linear interpolation", "Linear blending", "Cubic interpolation",
    "Cubic blending", "Median", "ffmpeg deinterlace", "TomsMoComp", "DScaler" };
constexpr const char* sharpeners[] = { "None", "XSharpen", "Unsharpen Mask", "MSharpen", "ASharpen" };
constexpr const char* warpSharpeners[] = { "ffdshow warsharpen", "Advanced warsharpen" };
constexpr const char* equalizers[] = { "Frequency Domain", "Time Domain", "DirectX DMO" };
constexpr const char* resamplers[] = { "Internal", "AVC Fast mode", "AVC Normal mode", "AVC HQ mode", "sinc HQ mode",
    "sinc Normal mode", "sinc Fast mode", "zoh Normal mode", "linear Normal mode" };
constexpr const char* chosenDrawModes[] = { "Overlay", "Image", "VMR" };
constexpr const char* textRenderers[] = { "Window(GDI)", "Rasterizer" };

constexpr auto allVideoOff = "+All Video DSPs are disabled!";

QString NameOf(std::span<const char* const> names, int mode)
{
    return size_t(mode) < names.size() ? names[size_t(mode)] : "Unknown";
}

QString Tenths(int value) { return QString::number(value / 10.0); }

struct TLines : QStringList {
    void Section(const TMessage& title)
    {
        if (!isEmpty())
            append(QString());
        append(title.Text());
    }
    template <class... Values> void Add(QStringView format, const Values&... values)
    {
        append(FillPlaceholders(format, { TPlaceholderValue(values)... }));
    }
    template <class... Values> bool AddIf(bool isOn, QStringView format, const Values&... values)
    {
        if (isOn)
            Add(format, values...);
        return isOn;
    }
    void AddFormat(const QString& description)
    {
        if (!description.isEmpty())
            append((apiFormatStr.Text() + description).split(u'\n'));
    }
};

// ---- filters and decoders ---------------------------------------------------------------------------

// The step nearest to the source that doesn't just pass a compressed stream on.
const TChainStep& DecoderOf(const std::vector<TChainStep>& chain)
{
    size_t step = chain.size() - 1;
    const auto isRaw = [](const MediaType& type) { return IsUncompressedVideoType(type) || IsPCMWaveFormat(type); };
    const auto passesOn = [&](const MediaType& in, const MediaType& out) { // sound may get another wrapping there
        return !isRaw(in) && (IsEqualMediaType(in, out) || (out.major == MEDIATYPE_Audio && !isRaw(out)));
    };
    while (step > 0 && passesOn(chain[step].Input, chain[step - 1].Input))
        step--;
    return chain[step];
}

QString CodeOf(const MediaType& type)
{
    if (type.subtype == MEDIASUBTYPE_MPEG1Payload || type.subtype == MEDIASUBTYPE_MPEG1Packet)
        return "MPEG1";
    if (type.subtype == MEDIASUBTYPE_MPEG2_VIDEO)
        return "MPEG2";
    if (const BitmapInfoHeader* bitmap = BitmapOf(type))
        return BitmapCompressionName(bitmap->biCompression);
    const QString tag = GetAudioCodecInfo(type).TagText;
    return tag.isEmpty() ? tag : "0x" + tag;
}

TChainInfo CollectChainInfo(const std::shared_ptr<Filter>& renderer, const Guid& major)
{
    const auto chain = renderer ? ChainUpwards(*renderer, major) : std::vector<TChainStep>();
    if (chain.empty())
        return {};
    const TChainStep& decoder = DecoderOf(chain);
    const QString code = CodeOf(decoder.Input);
    return { decoder.Taker, (code.isEmpty() ? code : '(' + code + ") ") + decoder.Taker->Name(),
        MediaTypeDescription(chain.front().Input) };
}

TChainInfo CollectVideoChainInfo(const TPlayer& player, const FilterGraph& graph)
{
    TChainInfo info = CollectChainInfo(FindVideoRenderer(graph), MEDIATYPE_Video);
    if (const TVideoTransform* transform = GetVideoTransform(player)) {
        const TTransformFacts facts = transform->Facts();
        info.DecoderText += '(' + transform->Name() + '-' + facts.InputFormat + " to " + facts.OutputFormat + ')';
    }
    return info;
}

TChainInfo CollectAudioChainInfo(const TPlayer& player, const FilterGraph& graph)
{
    TChainInfo info = CollectChainInfo(FindAudioRenderer(graph), MEDIATYPE_Audio);
    if (const auto& transforms = player.Renderers->Transforms().Audio; !transforms.empty())
        info.DecoderText += '(' + transforms.front()->Name() + ')';
    return info;
}

void AddFilters(TLines& lines, const TMessage& title, const FilterGraph& graph)
{
    const auto filters = ListGraphFilters(graph, true);
    if (!filters.empty())
        lines.Section(title);
    int number = 0;
    for (auto each = filters.rbegin(); each != filters.rend(); ++each) {
        // An address loses its password before it is cut, while that can still be told from the rest.
        const bool isSource = Query<IFileSourceFilter>(each->Filter) != nullptr;
        lines.Add(u"%d) - %s", number++, isSource ? NameInFolder(ReadableNames(each->Filter->Name())) : each->Name);
    }
}

void AddChains(TLines& lines, const TPlayer& player, const TPlayInfo& info)
{
    lines.Section(TMessage("APIVideoInfoStr", "[Video Info]"));
    lines << apiDecoderStr.Text() + info.Video.DecoderText;
    lines.AddFormat(info.Video.TypeText);
    if (TVideoTransform* transform = GetVideoTransform(player)) {
        if (const InputPin* input = FindConnectedPin<InputPin>(*transform))
            lines.AddFormat(MediaTypeDescription(input->Type()));
    }
    lines.Section(TMessage("APIAudioInfoStr", "[Audio Info]"));
    lines << apiDecoderStr.Text() + info.Audio.DecoderText;
    lines.AddFormat(info.Audio.TypeText);
}

// ---- effects ----------------------------------------------------------------------------------------

void AddBasicVideoEffects(TLines& lines, const TVideoFilterSettings& on)
{
    const auto add = [&](std::span<const TSimpleFilter> filters) {
        for (const TSimpleFilter& filter : filters) {
            if (on.*filter.IsOn)
                lines << filter.Fact;
        }
    };
    lines.Section(TMessage("APIBasicVideoDSPStr", "[Basic Video DSP]"));
    if (on.IgnoreVideoFilter)
        lines << allVideoOff;
    lines.Add(u"Internal brightness: %d%%", on.BrightnessAmp * 100 / 64);
    add(SimpleFilters::plain);
    lines.AddIf(on.ChangeLRFilter, u"+Mirror Filter");
    lines.AddIf(on.ChangeTBFilter, u"+Input Inverse");
    lines.AddIf(on.ScreenReverse, u"+Output Inverse");
    add(SimpleFilters::special);
    lines.AddIf(on.HistogramFilter, u"+Histogram Filter");
}

template <class Module> void AddModules(TLines& lines, const char16_t* title, const TDspPlugInList<Module>& modules)
{
    if (!lines.AddIf(modules.IsActive(), title))
        return;
    for (const TDspPlugInBuf<Module>& file : modules.Files()) {
        for (size_t i = 0; i < file.Modules.size(); i++) {
            lines.AddIf(file.Enabled[i], u"  -%s(%s)", QString::fromUtf8(file.Modules[i]->description),
                NameInFolder(file.FileName));
        }
    }
}

void AddOutsideFilters(TLines& lines, TDScalerPlugIns& filters)
{
    lines.Add(u"+DScaler Filter");
    for (const auto& filter : filters.Filters())
        lines.AddIf(filter->Enabled, u"  -%s(%s)", filter->Name, NameInFolder(filter->Path));
}

void AddAdvancedVideoEffects(TLines& lines, const TPlayer& player, const TVideoFilterSettings& on)
{
    lines.Section(TMessage("APIAdvVideoDSPStr", "[Advanced Video DSP]"));
    if (on.IgnoreVideoFilter)
        lines << allVideoOff;
    if (const TVideoTransform* transform = GetVideoTransform(player)) {
        const TTransformFacts facts = transform->Facts();
        lines.AddIf(!facts.Video.isEmpty() && facts.Video.size() != facts.InputSize, u"+Resizer Filter, Mode: %s",
            NameOf(resizers, player.Options<TTransformOptions>().ResizeMode));
    }
    lines.AddIf(TPostProcessPass::Deinterlaces(on), u"+DeInterlace, Mode: %s", NameOf(deinterlacers, on.DeInterlace));
    if (lines.AddIf(on.PostProcessMode > 0, u"+PostProcess")) {
        lines.AddIf(on.PostProcMPlayer, u"  -MPlayer");
        lines.AddIf(on.PostProcNic, u"  -Nic");
        lines.AddIf(on.SPPDeblocker, u"  -SPP Deblocking");
        lines.AddIf(on.FastSppDeblocker, u"  -FSPP Deblocking");
        lines.AddIf(on.XVIDPostProcess, u"  -Xvid Deblocking");
    }
    if (lines.AddIf(on.PictureProperty, u"+PictureProperty(S/W Process)")) {
        lines.Add(u"  -LumGain: %d", int(on.LumGain));
        lines.Add(u"  -LumOffset: %d", int(on.LumOffset));
        lines.Add(u"  -Gamma: %d", int(on.GammaCorrection));
        lines.Add(u"  -HUE: %d", int(on.HUE));
        lines.Add(u"  -Saturation: %d", int(on.Saturation));
    }
    lines.AddIf(on.SharpenMode > 0, u"+Sharpen, Mode: %s", NameOf(sharpeners, on.SharpenMode));
    lines.AddIf(on.UseWarSharpen, u"+WarSharpen, Mode: %s", NameOf(warpSharpeners, on.WarSharpenMode));
    lines.AddIf(on.Denoise, u"+Gradual Denoise, Val: %d", int(on.DenoiseVal));
    lines.AddIf(on.Denoise3DUse, u"+Denoise 3D");
    lines.AddIf(on.LevelControl, u"+Level Control");
    lines.AddIf(on.AddNoise, u"+Noise Add");
    const auto& options = player.Options<TVideoOptions>();
    if (player.PlugIns && options.UseDScalerFilter)
        AddOutsideFilters(lines, *player.PlugIns->DScaler);
    if (player.PlugIns && options.UseVideoPlugIn)
        AddModules(lines, u"+Video Plugin", player.PlugIns->Dsp->Video());
}

void AddSoundEffects(TLines& lines, const TPlayer& player, const TAudioOptions& on)
{
    const TPlaybackOptions& playback = player.Playback->Options;
    constexpr double rates[] = { 0, 44100, 48000, 96000, 22050, 24000, 11025, 12000, 8000 };
    lines.Section(TMessage("APIAudioDSPStr", "[Audio DSP]"));
    lines.AddIf(on.IgnoreAudioFilter, u"+All Audio DSPs are disabled!");
    lines.Add(u"+Pre amplification: Main: (%s%%)", Tenths(on.AudioAmp));
    if (const int rate = on.AFResampleRate; rate > 0 && size_t(rate) < std::size(rates))
        lines.Add(u"+Resampling to: %.0nHz, Mode: %s", rates[rate], NameOf(resamplers, on.AFResampleMode));
    lines.AddIf(on.AudioUseAC3DTSAmp, u"+Pre amplification: AC3/DTS: (%sdB)", Tenths(on.AudioAC3DTSAmp));
    lines.AddIf(on.UseEqulizer, u"+Equalizer, Mode: %s", NameOf(equalizers, on.EqulizerMode));
    lines.AddIf(playback.AudioRmLeft, u"+Remove Left Channel");
    lines.AddIf(playback.AudioRmRight, u"+Remove Right Channel");
    lines.AddIf(playback.AudioMergeRL, u"+Downmix to Mono");
    lines.AddIf(on.AudioRemoveVoice, u"+Voice Removal");
    lines.AddIf(on.AudioAmpVoice, u"+Voice Emphasis");
    if (lines.AddIf(on.AudioUseDynCompress, u"+Dynamic compress")) {
        lines.Add(u"  -Attack: %d, Decay: %d, Threshold: %d, Ratio: %d, Gain: %d", int(on.AudioDynAttack2),
            int(on.AudioDynDecay2), int(on.AudioDynThreshold2), int(on.AudioDynRatio2), int(on.AudioDynGain2));
    }
    lines.AddIf(on.AudioUseAutoGain_2, u"+Auto Volume Control");
    if (lines.AddIf(on.AudioUseBandPass, u"+Bandpass Filter"))
        lines.Add(u"  -Low Cutoff: %d, High Cutoff: %d", int(on.AudioLowPassCutoff), int(on.AudioHighPassCutoff));
    lines.AddIf(on.AudioUseTrueBass, u"+TrueBass: %d", int(on.AudioTrueBass));
    lines.AddIf(on.AudioUseTrebleEnhance, u"+Treble Enhance: %d", int(on.AudioTrebleEnhance));
    lines.AddIf(playback.AudioPitch != 1000, u"+Tempo or Pitch: %s%%", Tenths(playback.AudioPitch));
    lines.AddIf(on.Audio3DEffect, u"+3D Effect: %d", int(on.Audio3DVolume));
    lines.AddIf(on.AudioXtalUse, u"+Crystality: %d", int(on.AudioXtalbext_level));
    if (player.PlugIns && on.UseAudioPlugIn)
        AddModules(lines, u"+Audio Plugin", player.PlugIns->Dsp->Audio());
}

void AddSubtitleSettings(TLines& lines, const TPlayer& player)
{
    const auto& options = player.Options<TCaptionOptions>();
    const TCaptionOptions::TDrawMode chosen = options.DrawMode;
    const bool hasLayers = player.Renderers->Presentation.ShownPresenter() != nullptr;
    const bool isInPicture = GetVideoTransform(player) && (chosen == TCaptionOptions::InPicture || !hasLayers);
    const QString used = isInPicture ? "On Image" : hasLayers ? "VMR(Renderless)" : "On Overlay";
    lines.Section(TMessage("APISubSetStr", "[Subtitle Settings]"));
    lines.Add(u"+Draw Mode(Selected): %s", NameOf(chosenDrawModes, chosen));
    lines.Add(u"+Draw Mode(In use): %s", used);
    lines.Add(u"+Text Rendering Method: %s", NameOf(textRenderers, options.RenderMode));
    lines.AddIf(SlotOptions(*player.Settings, 0).HTML, u"+Support HTML Tags(SMI)");
}

} // namespace

TPlayInfo GetPlayInfoText(const TPlayer& player)
{
    TPlayInfo info;
    TLines lines;
    if (const auto& graph = player.Playback->Graph()) {
        info.Video = CollectVideoChainInfo(player, *graph);
        info.Audio = CollectAudioChainInfo(player, *graph);
        AddFilters(lines, TMessage("APIPrimaryStr", "[Primary Filtergraph]"), *graph);
    }
    if (const auto graph = player.Visuals ? player.Visuals->SecondGraph() : nullptr)
        AddFilters(lines, TMessage("APIAlterStr", "[Alternative Filtergraph]"), *graph);
    AddChains(lines, player, info);
    AddBasicVideoEffects(lines, player.Options<TVideoFilterSettings>());
    AddAdvancedVideoEffects(lines, player, player.Options<TVideoFilterSettings>());
    AddSoundEffects(lines, player, player.Options<TAudioOptions>());
    AddSubtitleSettings(lines, player);
    lines.Section(TMessage("APIVantorelStr", "[Vantorel]"));
    info.Lines = lines;
    return info;
}

QString BuildSimplePlayInfoText(const TPlayer& player)
{
    const Time position = player.Playback->GetMediaPosition(), duration = player.Playback->GetMediaDuration();
    QStringList lines { DisplayNameOfPath(PlayingFile(player)) };
    if (std::lock_guard hold(SubtitleLock()); const TSubtitleTrack* track = player.Subtitles->GetSubtitleTrack())
        lines << DisplayNameOfPath(track->FileName);
    const bool showsPercent = player.Options<TSkinOptions>().DisplayPercent;
    lines << (duration > 0 ? FormatPlayTimeText(PlayedOfTotalTime, showsPercent, false, duration, position)
                           : Texts::OSDNoTimeInfoStr.Text());
    lines.removeAll(QString());
    return ReadableNames(lines.join(u'\n'));
}
