#include "skin/picture/InfoLines.h"

#include "audio/AudioOptions.h"
#include "audio/transform/AudioTransform.h"
#include "codecs/filters/FFAudioCodec.h"
#include "codecs/filters/FFVideoCodec.h"
#include "core/AppPaths.h"
#include "core/ProcessorUsage.h"
#include "core/texts/SharedTexts.h"
#include "core/texts/TimeTexts.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/StreamFacts.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/filters/CodecTypes.h"
#include "platform/text/FileName.h"
#include "skin/SkinOptions.h"
#include "skin/window/GeometryOptions.h"
#include "video/presenters/Presenter.h"
#include "video/transform/PictureTypes.h"
#include "video/transform/VideoFilterSettings.h"

#include <cmath>

namespace {

constexpr TMessage osdFileNameStr { "OSDFileNameStr", "FileName: " };
constexpr TMessage osdTrackStr { "OSDTrackStr", "Track : " };
constexpr TMessage osdVideoCodecStr { "OSDVideoCodecStr", "Video Codec : %s" };
constexpr TMessage osdBitRateAvgStr { "OSDBitRateAvgStr", ", BitRate(Avg) : %.0nK" };
constexpr TMessage osdBitRateHadStr { "OSDBitRateHadStr", "BitRate(in header) : %.0nK" };
constexpr TMessage osdVideoInputStr { "OSDVideoInputStr", "Input : %s, %dx%d %s" };
constexpr TMessage osdVideoBitRateStr { "OSDVideoBitRateStr", ", BitRate : %.0nK" };
constexpr TMessage osdOpenGLStr { "OSDOpenGLStr", "Output : OpenGL(RGB24), %d(%d)x%d%s" };
constexpr TMessage osdHQStr { "OSDHQStr", "(HQ)" };
constexpr TMessage osdDirectDrawStr { "OSDDirectDrawStr", "Output : DirectDraw(%s), %d(%d)x%d%s" };
constexpr TMessage osdDirect3DStr { "OSDDirect3DStr", "Output : Direct3D Ver%s(%s), %d(%d)x%d" };
constexpr TMessage osdVideoOutStr { "OSDVideoOutStr", "Output : %s, %d(%d)x%d%s" };
constexpr TMessage osdFrameInfoStr { "OSDFrameInfoStr", "#Frame : %d%s, FrameRate : %.2n/%.2n, CPU Usage : %d%%" };
constexpr TMessage osdARInfoStr { "OSDARInfoStr", "AR info : S(%.2n:1), D(%.2n:1), A(%s)" };
constexpr TMessage osdNoneStr { "OSDNoneStr", "None" };
constexpr TMessage osdAudioCodecStr { "OSDAudioCodecStr", "Audio Codec : %s%s" };
constexpr TMessage osdAudioNoInputStr { "OSDAudioNoInputStr", "Codec Input: Unknown" };
constexpr TMessage osdAudioInputStr { "OSDAudioInputStr", "Codec Input: %s, Sr-%.0n, Ch-%d, %d Bits, Bitrate:%.0nK" };
constexpr TMessage osdAudioNoOutputStr { "OSDAudioNoOutputStr", "Codec Output: Unknown" };
constexpr TMessage osdAudioOutputStr { "OSDAudioOutputStr",
    "Codec Output: %s, Sr-%.0n, Ch-%d, %d Bits, Bitrate:%.0nK" };
constexpr TMessage osdNoSoundCardStr { "OSDNoSoundCardStr", "SoundCard Input: Unknown" };
constexpr TMessage osdSoundCardStr { "OSDSoundCardStr", "SoundCard Input: %s, Sr-%.0n, Ch-%d, %d Bits, Bitrate:%.0nK" };
constexpr TMessage osdNormalizerStr { "OSDNormalizerStr", "Normalizer : %s%%" };
constexpr TMessage osdTempoStr { "OSDTempoStr", "Tempo : %s%%" };

constexpr QRgb white = 0xFFFFFF, yellow = 0xFFFF00, cyan = 0x00FFFF, red = 0xFF0000, green = 0x00FF00,
               magenta = 0xFF00FF;

// From the renderer upwards: as it is played first, as it is stored last.
std::vector<MediaType> TypesOfBranch(const std::shared_ptr<Filter>& renderer, const Guid& major)
{
    return renderer ? TypesUpwards(*renderer, major) : std::vector<MediaType> {};
}

QString CodecName(const MediaType& type)
{
    const auto track = ParametersOf(type);
    return track ? QString::fromLatin1(avcodec_get_name(track->codec_id)) : LayoutName(type);
}

// What a transform would say of a picture that passes none.
TTransformFacts FactsOfType(const MediaType& played)
{
    TTransformFacts facts;
    facts.InputFormat = facts.OutputFormat = LayoutName(played);
    facts.InputSize = facts.OutputSize = PictureSizeOf(played);
    if (const auto* bitmap = BitmapOf(played)) {
        facts.OutputStride = bitmap->biWidth;
        facts.OutputBits = bitmap->biBitCount;
    }
    return facts;
}

// Finds the sound that is played: a graph may decode several tracks.
const OutputPin* OutputOfDecoder(Filter& renderer)
{
    for (const TChainStep& step : ChainUpwards(renderer, MEDIATYPE_Audio)) {
        if (!IsRawAudioType(step.Input)) {
            const auto outputs = OutputsOf(*step.Taker);
            return outputs.empty() ? nullptr : outputs.front();
        }
    }
    return nullptr;
}

QString SoundLine(const MediaType* type, const TMessage& known, const TMessage& unknown)
{
    const auto* wave = type ? type->As<WaveFormat>() : nullptr;
    if (!wave)
        return unknown;
    const QString name = type->subtype == MEDIASUBTYPE_DVD_LPCM_AUDIO ? "LPCM" : CodecName(*type);
    return known.With(name, double(wave->nSamplesPerSec), int(wave->nChannels), int(wave->wBitsPerSample),
        wave->nAvgBytesPerSec * 8 / 1000.0);
}

double ShapeOf(QSize size) { return size.isEmpty() ? 0 : double(size.width()) / size.height(); }

} // namespace

TInfoLines::TInfoLines(const TPlayer& player)
    : player(player)
{
}

void TInfoLines::Measure(int64_t framesPassed)
{
    constexpr int period = 1000; // ms
    if (sinceMeasured.isValid() && !sinceMeasured.hasExpired(period))
        return;
    const int64_t frames = framesPassed - std::exchange(framesBefore, framesPassed);
    const bool follows = sinceMeasured.isValid() && frames >= 0 && !sinceMeasured.hasExpired(3 * period);
    measuredRate = follows ? double(frames) * 1000 / double(sinceMeasured.elapsed()) : 0;
    sinceMeasured.start();

    SampleProcessorTimes();
    const int processors = std::max(GetProcessorCount(), 1);
    processorUsage = 0;
    for (int i = 0; i < processors; i++)
        processorUsage += GetProcessorUsage(i);
    processorUsage /= processors;
}

QString TInfoLines::InputLine(const MediaType& stored, const TTransformFacts& facts) const
{
    QString name = facts.InputFormat, rates;
    if (const auto decoder = FindVideoDecoder(*player.Playback->Graph())) {
        const TDecoderFacts decoded = decoder->DecoderFacts();
        name = QStringLiteral("%1(%2)").arg(decoded.Codec, decoded.Wrapper);
        if (decoded.Frames > 0 && decoded.Bytes > 0) {
            const double bitsOfFrame = double(decoded.Bytes) / double(decoded.Frames) * 8;
            rates = osdBitRateAvgStr.With(bitsOfFrame * std::round(player.Now.FrameRate) / 1000);
        }
    }
    if (const auto track = ParametersOf(stored); track && track->bit_rate > 0)
        rates += ", " + osdBitRateHadStr.With(double(track->bit_rate) / 1000);
    return osdVideoInputStr.With(name, facts.InputSize.width(), facts.InputSize.height(), rates);
}

QString TInfoLines::OutputLine(const TTransformFacts& facts) const
{
    enum { FirstDirectDraw = 6, OpenGl = 8, FirstDirect3D = 9, LastDirect3D = 13 };
    const int kind = GetVideoTransform(player) ? int(player.Renderers->Options.VideoRenderDevice) : 0;
    const auto [width, height] = std::pair(facts.OutputSize.width(), facts.OutputSize.height());
    const double rate = GetVideoTransform(player) ? measuredRate : player.Now.FrameRate;
    const QString bits = osdVideoBitRateStr.With(double(width) * height * facts.OutputBits * std::round(rate) / 1000);
    const bool isFine = facts.OutputFormat.contains("RGB") && facts.OutputBits >= 24
        && player.Options<TVideoFilterSettings>().HQYV12RGB;
    const QString name = facts.OutputFormat + (isFine ? osdHQStr.Text() : QString());

    if (kind == OpenGl)
        return osdOpenGLStr.With(width, facts.OutputStride, height, bits);
    if (kind >= FirstDirectDraw && kind < OpenGl)
        return osdDirectDrawStr.With(name, width, facts.OutputStride, height, bits);
    if (kind >= FirstDirect3D && kind <= LastDirect3D) {
        const QString version(QChar("77998"[kind - FirstDirect3D]));
        return osdDirect3DStr.With(version, name, width, facts.OutputStride, height);
    }
    return osdVideoOutStr.With(name, width, facts.OutputStride, height, bits);
}

QString TInfoLines::FrameLine(const TTransformFacts& facts, bool isCounted) const
{
    const double rate = player.Now.FrameRate;
    const auto number = qlonglong(double(player.Now.Position) * rate / second);
    if (!isCounted)
        return osdFrameInfoStr.With(number, QString(), rate, rate, processorUsage);
    const QString byTime = rate > 0 ? QStringLiteral("(%1)").arg(number) : QString();
    return osdFrameInfoStr.With(qlonglong(facts.Frames), byTime, measuredRate, rate, processorUsage);
}

QString TInfoLines::ShapeLine() const
{
    const auto presenter = player.Renderers->Presentation.ShownPresenter();
    const double shown = ShapeOf(presenter ? presenter->GetDestinationPosition().size() : QSize());
    const bool isChosen = player.Options<TGeometryOptions>().PersistScreen != 0;
    return osdARInfoStr.With(ShapeOf(player.Now.PictureSize), ShapeOf(player.Now.ShownSize),
        isChosen ? FillPlaceholders(u"%.2n:1", { shown }) : osdNoneStr.Text());
}

void TInfoLines::AddSound(std::vector<TInfoLine>& lines) const
{
    const FilterGraph& graph = *player.Playback->Graph();
    const std::shared_ptr<Filter> renderer = FindAudioRenderer(graph);
    const auto types = TypesOfBranch(renderer, MEDIATYPE_Audio);
    const MediaType* stored = types.empty() ? nullptr : &types.back();
    const auto plain = std::find_if(types.rbegin(), types.rend(), IsRawAudioType);
    const MediaType* decoded = plain == types.rend() ? stored : &*plain;
    const MediaType* played = types.empty() ? nullptr : &types.front();
    const QString codec = stored ? CodecName(*stored) : osdNoneStr.Text();
    const OutputPin* heard = renderer ? OutputOfDecoder(*renderer) : nullptr;
    const auto decoder = heard ? FindAudioDecoder(graph, heard) : nullptr;
    const QString library = decoder ? decoder->GetDecoderText() : QString();
    lines.push_back({ osdAudioCodecStr.With(codec, library), magenta, true });
    lines.push_back({ SoundLine(stored, osdAudioInputStr, osdAudioNoInputStr) });
    lines.push_back({ SoundLine(decoded, osdAudioOutputStr, osdAudioNoOutputStr) });
    lines.push_back({ SoundLine(played, osdSoundCardStr, osdNoSoundCardStr) });

    const auto& transforms = player.Renderers->Transforms().Audio;
    const auto* transform = transforms.empty() ? nullptr : dynamic_cast<TAudioTransform*>(transforms.front().get());
    if (!transform)
        return;
    if (player.Options<TAudioOptions>().AudioUseAutoGain_2)
        lines.push_back({ osdNormalizerStr.With(QString::number(transform->GetGainPercent())), yellow });
    if (const int pitch = player.Playback->Options.AudioPitch; pitch != 1000) {
        const TMessage& text = player.Options<TAudioOptions>().AudioUseDSPTempo ? osdTempoStr : Texts::OSDPitchStr;
        lines.push_back({ text.With(QString::number(pitch / 10.0)) });
    }
}

std::vector<TInfoLine> TInfoLines::Gather()
{
    const TNowPlaying& now = player.Now;
    const auto types = TypesOfBranch(FindVideoRenderer(*player.Playback->Graph()), MEDIATYPE_Video);
    const MediaType stored = types.empty() ? MediaType {} : types.back();
    const TVideoTransform* transform = GetVideoTransform(player);
    const TTransformFacts facts = transform ? transform->Facts() : FactsOfType(types.empty() ? stored : types.front());
    Measure(facts.Passed);

    const bool showsPercent = player.Options<TSkinOptions>().DisplayPercent;
    const QString time = now.Duration > 0
        ? FormatPlayTimeText(PlayedOfTotalTime, showsPercent, false, now.Duration, now.Position)
        : Texts::OSDNoTimeInfoStr.Text();
    const QString name = now.IsDisc ? "*" + now.Title : DisplayNameOfPath(now.FileName);
    std::vector<TInfoLine> lines {
        { osdFileNameStr.Text() + ReadableNames(name), yellow },
        { osdTrackStr.Text() + time, cyan },
        { osdVideoCodecStr.With(CodecName(stored)), red, true },
        { InputLine(stored, facts), white },
        { OutputLine(facts), white },
        { FrameLine(facts, transform), green },
        { ShapeLine(), cyan },
    };
    AddSound(lines);
    return lines;
}
