#include "engine/StreamFacts.h"

#include "audio/switchers/SoundSwitcher.h"
#include "demux/splitter/SeamlessControl.h"
#include "filterbase/graph/MediaTypes.h"
#include "platform/filters/CodecTypes.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"

#include <cmath>
#include <optional>

// A source that decodes by itself gives plain samples; its list of tracks says what it has read.
static std::optional<MediaType> StoredSoundOf(Filter& source, const MediaType& given)
{
    const auto tracks = Query<IAMStreamSelect>(source.shared_from_this());
    const uint16_t tag = WaveTagOf(given);
    IAMStreamSelect::Stream track;
    for (int i = 0; tracks && (tag == WAVE_FORMAT_PCM || tag == WAVE_FORMAT_IEEE_FLOAT) && i < tracks->Count(); i++) {
        if (tracks->Info(i, track) == S_OK && track.isEnabled && track.type.major == MEDIATYPE_Audio)
            return track.type != given ? std::optional(track.type) : std::nullopt;
    }
    return {};
}

// The graph's thread may be replacing filters meanwhile, so the way leads only through those that are held here.
std::vector<TChainStep> ChainUpwards(Filter& renderer, const Guid& major)
{
    const FilterGraph* graph = renderer.Graph();
    if (!graph)
        return {};
    const auto held = graph->Filters();
    const auto ownerOf = [&](const OutputPin* pin) -> Filter* {
        const auto owner =
            std::ranges::find_if(held, [&](const auto& filter) { return std::ranges::count(OutputsOf(*filter), pin); });
        return owner == held.end() ? nullptr : owner->get();
    };

    std::vector<TChainStep> chain;
    const auto belongs = [&](InputPin* pin) { return pin->IsConnected() && pin->Type().major == major; };
    for (Filter* filter = &renderer; filter;) {
        const auto switcher = Query<TSoundSwitcher>(filter);
        const auto inputs = switcher ? std::vector { &switcher->Chosen() } : InputsOf(*filter);
        const auto input = std::find_if(inputs.begin(), inputs.end(), belongs);
        if (input == inputs.end() || chain.size() > 100) {
            if (const auto stored = chain.empty() ? std::nullopt : StoredSoundOf(*filter, chain.back().Input))
                chain.push_back({ filter->shared_from_this(), *stored });
            break;
        }
        chain.push_back({ filter->shared_from_this(), (*input)->Type() });
        filter = ownerOf((*input)->Peer());
    }
    return chain;
}

std::vector<MediaType> TypesUpwards(Filter& renderer, const Guid& major)
{
    std::vector<MediaType> types;
    for (const TChainStep& step : ChainUpwards(renderer, major))
        types.push_back(step.Input);
    return types;
}

namespace {

QString FourCCText(const MediaType& type)
{
    const BitmapInfoHeader* header = BitmapOf(type);
    if (!header)
        return {};
    if (header->biCompression == BI_RGB || header->biCompression == BI_BITFIELDS) {
        const auto track = ParametersOf(type); // some codecs are told by the type alone
        switch (const AVCodecID codec = track ? track->codec_id : AV_CODEC_ID_NONE) {
        case AV_CODEC_ID_NONE:
        case AV_CODEC_ID_RAWVIDEO:
            return QStringLiteral("RGB%1").arg(header->biBitCount);
        case AV_CODEC_ID_MPEG1VIDEO:
            return QStringLiteral("MPG1");
        case AV_CODEC_ID_MPEG2VIDEO:
            return QStringLiteral("MPG2");
        default:
            return QString::fromLatin1(avcodec_get_name(codec)).toUpper();
        }
    }
    QString text;
    for (int i = 0; i < 4; i++) {
        const char one = char(header->biCompression >> (8 * i));
        text += one >= ' ' && one <= '~' ? QChar(one) : QChar('?');
    }
    return text.trimmed();
}

// What the filters' own names of sound leave out.
constexpr struct {
    uint16_t Tag;
    TAudioCodec Code;
    const char* Name;
} moreSounds[] = {
    { WAVE_FORMAT_PCM, TAudioCodec::Lpcm, "lpcm" },
    { WAVE_FORMAT_IEEE_FLOAT, TAudioCodec::Lpcm, "lpcm" },
    { 0x706D, TAudioCodec::Aac, "aac" },
    { 0x1600, TAudioCodec::Aac, "aac" },
    { 0x1610, TAudioCodec::Aac, "aac" },
    { 0x566F, TAudioCodec::Ogg, "ogg" },
};

TSoundFacts FactsOf(const MediaType& stored, const MediaType& played)
{
    TSoundFacts facts;
    TAudioCodecInfo codec = GetAudioCodecInfo(stored);
    if (codec.Code == TAudioCodec::Unknown) {
        const uint16_t tag = WaveTagOf(stored);
        codec.TagText = tag ? QString::number(tag, 16) : QString();
        for (const auto& sound : moreSounds) {
            if (sound.Tag == tag)
                codec = { sound.Code, codec.TagText, sound.Name };
        }
    }
    facts.Type = codec.Name;
    facts.TypeCode = int(codec.Code);
    facts.Tag = codec.TagText.toLower();
    if (const auto track = facts.Type.isEmpty() ? ParametersOf(stored) : nullptr)
        facts.Type = QString::fromLatin1(avcodec_get_name(track->codec_id));
    if (const auto* format = stored.As<WaveFormat>()) {
        facts.CodecChannels = format->nChannels;
        facts.BitRate = int(std::lround(format->nAvgBytesPerSec * 8 / 1000.0));
    }
    if (const auto* format = played.As<WaveFormat>()) {
        facts.Channels = format->nChannels;
        facts.CodecChannels = facts.CodecChannels ? facts.CodecChannels : facts.Channels;
        facts.SampleRate = int(format->nSamplesPerSec);
        facts.BitsPerSample = format->wBitsPerSample;
    }
    return facts;
}

void ReadPicture(const std::vector<MediaType>& types, TNowPlaying& now)
{
    const MediaType& played = types.front();
    now.HasPicture = true;
    now.VideoFourCC = FourCCText(types.back());
    now.PictureSize = now.ShownSize = PictureSizeOf(played);
    if (const QSize aspect = AspectOf(played); !aspect.isEmpty())
        now.ShownSize.setWidth(int(std::lround(double(now.PictureSize.height()) * aspect.width() / aspect.height())));
    now.FrameRate = 0;
    for (const MediaType& type : types) {
        if (const Time frame = FrameTimeOf(type); frame > 0)
            now.FrameRate = double(second) / double(frame);
    }
}

void ReadTracks(IAMStreamSelect& streams, TNowPlaying& now)
{
    for (int i = 0; i < streams.Count(); i++) {
        IAMStreamSelect::Stream stream;
        if (Failed(streams.Info(i, stream)) || stream.group < 0 || stream.group > TTrackFacts::Subtitles)
            continue;
        now.Tracks.push_back({ TTrackFacts::TKind(stream.group), stream.name, stream.language, stream.isEnabled });
        if (stream.group != TTrackFacts::Picture)
            continue;
        now.IsFilm |= !stream.flags.isCover; // what isn't seen was meant to be
        if (stream.isEnabled)
            now.ShowsCover = stream.flags.isCover;
    }
}

} // namespace

void ReadStreamFacts(const FilterGraph& graph, TNowPlaying& now)
{
    now.IsFilm = now.HasPicture = now.ShowsCover = false;
    now.VideoFourCC.clear();
    now.Sound = {};
    now.Tracks.clear();
    now.Chapters.clear();
    now.Parts.clear();
    bool hasSound = false;
    for (const auto& filter : graph.Filters()) {
        if (const auto streams = Query<IAMStreamSelect>(filter))
            ReadTracks(*streams, now);
        if (const auto list = Query<IChapterList>(filter); list && now.Chapters.empty())
            now.Chapters = list->Chapters();
        if (const auto joined = Query<ISeamlessControl>(filter); joined && now.Parts.empty()) {
            for (const QString& name : joined->GetFileList())
                now.Parts.push_back({ name, joined->GetFileStartTime(int(now.Parts.size())) });
        }
        if (!Query<IRenderer>(filter))
            continue;
        if (const auto types = TypesUpwards(*filter, MEDIATYPE_Video); !types.empty() && !now.HasPicture)
            ReadPicture(types, now);
        if (const auto types = TypesUpwards(*filter, MEDIATYPE_Audio); !types.empty() && !std::exchange(hasSound, true))
            now.Sound = FactsOf(types.back(), types.front());
    }
    now.ShowsCover &= now.HasPicture;
    if (now.HasPicture)
        now.IsFilm = !now.ShowsCover;
    if (hasSound && now.Sound.BitRate == 0 && now.Tags) // lossless streams and Opus don't say
        now.Sound.BitRate = now.Tags->BitRate;
}
