#include "engine/builder/CandidateRules.h"

#include "core/texts/MessageTable.h"
#include "engine/builder/CodecCategories.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/graph/Formats.h"

#include <algorithm>

namespace {

constexpr TMessage graphWaveOutName { "GraphWaveOutName", "웨이브 출력" };

using TTypes = std::vector<TypePair>;

// Filters of other makers are known by their classes alone.
constexpr Guid soundDecoderOne = "{7E2E0DC1-31FD-11D2-9C21-00104B3801F6}"_guid;
constexpr Guid soundDecoderFour = "{3D446B6F-71DE-4437-BE15-8CE47174340F}"_guid; // registered once for each codec
constexpr Guid soundDecoderFive = "{A753A1EC-973E-4718-AF8E-A3F554D45C44}"_guid;
constexpr Guid soundDecoderSix = "{0F40E1E5-4F79-4988-B1A9-CC98794E6B55}"_guid;
constexpr Guid discVideoDecoder = "{0246CA20-776D-11D2-8010-00104B9B8592}"_guid;

// These deliver plain sound under the name of the compressed one.
constexpr Guid misnamingDecoders[] = { "{9BC1B780-85E3-11D2-98D0-0080C84E9C39}"_guid,
    "{284DC28A-4A7D-442C-BC2E-D7480556E4D8}"_guid };

constexpr Guid soundDecoders[] = { soundDecoderOne, misnamingDecoders[0], misnamingDecoders[1], soundDecoderFour,
    soundDecoderFive, soundDecoderSix, CLSID_FFAudioCodec };

constexpr Guid divXDecoders[] = { SubtypeOf("divx"), SubtypeOf("xvid") };
constexpr const char* divXCodes[] = { "XVID", "DIVX", "DIV3", "DVX3", "DX50", "DIV1", "DIV2", "DIV4", "DIV5", "DIV6" };

template <class List> bool Has(const List& list, const Guid& wanted)
{
    return std::find(std::begin(list), std::end(list), wanted) != std::end(list);
}

bool HasType(const TTypes& types, std::initializer_list<TypePair> wanted)
{
    return std::find_first_of(types.begin(), types.end(), wanted.begin(), wanted.end()) != types.end();
}

bool HasSubtype(const TTypes& types, std::initializer_list<Guid> wanted)
{
    return std::any_of(types.begin(), types.end(), [&](const TypePair& type) { return Has(wanted, type.subtype); });
}

bool IsMpegVideo(const TTypes& types)
{
    return (CodecCategoriesOf(types) & (1 << Mpeg1Video | 1 << Mpeg2Video))
        || HasType(
            types, { { MEDIATYPE_Video, MEDIASUBTYPE_MPEG1Video }, { MEDIATYPE_Video, MEDIASUBTYPE_MPEG1VideoCD } });
}

bool IsDivXFamily(const TTypes& types)
{
    return std::all_of(types.begin(), types.end(), [](const TypePair& type) {
        const uint32_t code = type.subtype.a;
        const char text[] = { char(code), char(code >> 8), char(code >> 16), char(code >> 24), 0 };
        return std::any_of(
            std::begin(divXCodes), std::end(divXCodes), [&](const char* known) { return qstricmp(text, known) == 0; });
    });
}

bool IsMpegSound(const TTypes& types)
{
    return (CodecCategoriesOf(types) & (1 << Mp3Audio | 1 << Mpeg1Audio))
        || HasSubtype(types, { MEDIASUBTYPE_MPEG2_AUDIO, MEDIASUBTYPE_DVD_LPCM_AUDIO });
}
bool IsDts(const TTypes& types) { return HasSubtype(types, { MEDIASUBTYPE_DTS, SubtypeOf(0x2001) }); }
bool IsAc3(const TTypes& types) { return HasSubtype(types, { MEDIASUBTYPE_DOLBY_AC3, SubtypeOf(0x2000) }); }

} // namespace

bool MayFollow(const TBaseGraphFilter& candidate, const Guid& upstream, const TTypes& offered)
{
    const Guid& id = candidate.ClassID;
    if (id == upstream && id != Guid {})
        return false;
    if (Has(misnamingDecoders, upstream) && Has(soundDecoders, id))
        return false;
    if (id == soundDecoderOne)
        return !HasType(
            offered, { { MEDIATYPE_Audio, MEDIASUBTYPE_PCM }, { MEDIATYPE_Audio, MEDIASUBTYPE_IEEE_FLOAT } });
    if (id == soundDecoderFive)
        return upstream != soundDecoderOne;
    if (id == discVideoDecoder)
        return IsMpegVideo(offered);
    if (Has(divXDecoders, id))
        return IsDivXFamily(offered);
    if (id == soundDecoderFour) {
        const TTypes& own = candidate.MediaTypes;
        return !(IsMpegSound(own) && (IsDts(offered) || IsAc3(offered))) && !(IsDts(own) && IsAc3(offered))
            && !(IsAc3(own) && IsDts(offered));
    }
    return true;
}

TTypes TrueTypes(const Guid& upstream, TTypes offered)
{
    if (Has(misnamingDecoders, upstream)) {
        for (TypePair& type : offered)
            type.subtype = MEDIASUBTYPE_PCM;
    }
    return offered;
}

const RegisteredFilter* DeviceFor(const TBaseGraphFilter& candidate, const MediaType& sound)
{
    constexpr uint16_t compressedTag = 0x92;
    const auto* wave = sound.As<WaveFormat>();
    const bool isCompressed = sound.major == MEDIATYPE_Audio && wave && wave->wFormatTag == compressedTag
        && wave->wBitsPerSample == 16
        && (sound.subtype == MEDIASUBTYPE_DOLBY_AC3_SPDIF || sound.subtype == MEDIASUBTYPE_PCM);
    if (candidate.ClassID != CLSID_DSoundRender || !candidate.IsRegistered() || !isCompressed)
        return nullptr;
    for (const auto* device : FilterTable::Machine().InCategory(CLSID_AudioRendererCategory)) {
        if (device->name.contains(u"WAVEOUT", Qt::CaseInsensitive)
            || device->name.contains(graphWaveOutName.Text(), Qt::CaseInsensitive))
            return device;
    }
    return nullptr;
}
