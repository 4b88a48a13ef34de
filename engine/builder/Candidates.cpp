#include "engine/builder/Candidates.h"

#include "codecs/captions/ClosedCaptionSink.h"
#include "codecs/filters/AudioCodecOptions.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/PictureDecoder.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/filters/SoundDecoder.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/filters/Splitter.h"
#include "platform/graph/Formats.h"
#include "platform/text/Files.h"

namespace {

using TTypes = std::vector<TypePair>;

struct TSetUp {
    TCustomGraphBuilder& Builder;
    const TGraphItem& Item;
    const TGraphOptions& Options;

    void Offer(const Guid& classId, const QString& name, int64_t merit, TTypes types) const
    {
        Builder.AddCandidate(std::make_unique<TBuiltInGraphFilter>(classId, merit, name, std::move(types)));
    }
    void OfferRegistered(const Guid& classId, int64_t merit) const
    {
        Builder.AddCandidate(std::make_unique<TRegisteredGraphFilter>(classId, merit));
    }
    void OfferRegistered(const Guid& classId, int64_t merit, TTypes types) const
    {
        Builder.AddCandidate(std::make_unique<TRegisteredGraphFilter>(classId, merit, std::move(types)));
    }
};

const TTypes anything { { GUID_NULL, GUID_NULL } };
const TTypes anySound { { MEDIATYPE_Audio, GUID_NULL } };
const TTypes anyPicture { { MEDIATYPE_Video, GUID_NULL } };
const TTypes playableSound { { MEDIATYPE_Audio, MEDIASUBTYPE_PCM }, { MEDIATYPE_Audio, MEDIASUBTYPE_IEEE_FLOAT },
    { MEDIATYPE_Audio, MEDIASUBTYPE_DOLBY_AC3_SPDIF }, { MEDIATYPE_Audio, MEDIASUBTYPE_RAW_SPORT },
    { MEDIATYPE_Audio, MEDIASUBTYPE_SPDIF_TAG_241h }, { MEDIATYPE_Audio, MEDIASUBTYPE_DRM_Audio } };

// ---- the ends of the graph ------------------------------------------------------------------------

// What the highest registered renderer of that kind has, and a little more.
int64_t TopRendererMerit(const Guid& major)
{
    int64_t top = MeritToInt64(MERIT_PREFERRED);
    for (const auto* row : FilterTable::Machine().Matching({ { major, GUID_NULL } })) {
        if (row->isRenderer)
            top = std::max(top, MeritToInt64(row->merit));
    }
    return top + 0x100;
}

void OfferSoundRenderers(const TSetUp& setUp)
{
    const TGraphOptions& options = setUp.Options;
    const int64_t merit = options.UseSmartConnect ? MeritTop(2) : TopRendererMerit(MEDIATYPE_Audio);
    if (options.AudioUseSelfRender && (!options.AudioUseFileExist || FileExists(setUp.Item.FileName)))
        setUp.Offer(CLSID_CrossfadingRenderer, "VTL DirectSound Renderer", merit, playableSound);

    auto& devices = setUp.Builder.Context.Options<TSoundDeviceOptions>();
    const int number = devices.NumberFor(setUp.Item.IsDVD);
    const QString device = devices.IdOf(number);
    if (device == TSoundDeviceOptions::DecodedSilence)
        setUp.Offer(CLSID_NullDecodedAudioRenderer, "VTL Null Audio Renderer(Uncomp)", MeritTop(110), anySound);
    else if (device == TSoundDeviceOptions::RawSilence)
        setUp.Offer(CLSID_NullAudioRenderer, "VTL Null Audio Renderer", MeritTop(110), anySound);
    else if (!number)
        setUp.Builder.UseWaveOutSPDIF = options.UseWaveOutSPDIF;
    if (options.UseSmartConnect)
        setUp.OfferRegistered(CLSID_DSoundRender, merit - 1, playableSound);
}

// The picture goes to the chosen kind of renderer when the graph stands; until then any will do.
void OfferPictureRenderers(const TSetUp& setUp)
{
    constexpr int nullUncompressed = 17, nullCompressed = 18;
    int device = setUp.Item.IsDVD ? int(setUp.Options.DVDVideoDevice) : 0;
    if (!device)
        device = setUp.Options.VideoRenderDevice;
    if (device == nullUncompressed)
        setUp.Offer(CLSID_NullDecodedVideoRenderer, "VTL Null Video Renderer(Uncomp)", MeritTop(110), anyPicture);
    else if (device == nullCompressed)
        setUp.Offer(CLSID_NullVideoRenderer, "VTL Null Video Renderer", MeritTop(110), anyPicture);
    else if (setUp.Options.RemoveCaptionFilter)
        setUp.OfferRegistered(CLSID_VideoRenderer, MeritTop(8), anyPicture);
}

void OfferCaptionRenderers(const TSetUp& setUp)
{
    const int closedCaptions = setUp.Builder.Context.Options<TClosedCaptionOptions>().CaptionCCToSub;
    if (!setUp.Item.IsTelevision && closedCaptions > TClosedCaptionOptions::Hidden) {
        const TTypes captions { { MEDIATYPE_AUXLine21Data, GUID_NULL } };
        setUp.Builder.RenderTildePins = true;
        if (closedCaptions == TClosedCaptionOptions::AsSubtitles)
            setUp.Offer(CLSID_CCRendererFilter, "VTL Closed Caption Renderer", MeritTop(210), captions);
        else
            setUp.Offer(CLSID_Line21Decoder, "Line 21 Decoder", MeritTop(1), captions);
    }
    setUp.Offer(CLSID_CaptionRenderFilter, "VTL Caption Renderer", MeritTop(0),
        { { MEDIATYPE_Text, GUID_NULL }, { MEDIATYPE_Subtitle, GUID_NULL } });
    setUp.Offer(CLSID_NullTextRenderer, "VTL Null Caption Renderer", MeritLow,
        { { MEDIATYPE_Text, GUID_NULL }, { MEDIATYPE_ScriptCommand, GUID_NULL }, { MEDIATYPE_Subtitle, GUID_NULL },
            { GUID_NULL, MEDIASUBTYPE_DVD_SUBPICTURE }, { GUID_NULL, "{7B57308F-5154-4C36-B903-52FE76E184FC}"_guid },
            { GUID_NULL, "{DA5B82EE-6BD2-426F-BF1E-30112DA78AE1}"_guid } });
}

// ---- the player's own decoders --------------------------------------------------------------------

struct TOwnDecoder {
    Guid ClassID;
    const char* Name;
    TOption<bool> TGraphOptions::*ForDVD;
    TOption<bool> TGraphOptions::*NotForTelevision;
};
constexpr TOwnDecoder ownDecoders[] = {
    { CLSID_FFVideoCodec, "VTL Video Codec", &TGraphOptions::UseVideoCodecDVD, &TGraphOptions::WDMNotUseIntVCodec },
    { CLSID_FFAudioCodec, "VTL Audio Codec", &TGraphOptions::UseAudioCodecDVD, &TGraphOptions::WDMNotUseIntACodec },
};

void OfferOwnDecoders(const TSetUp& setUp)
{
    const bool isOwnFirst = setUp.Options.UseCodecMode == TGraphOptions::OwnFirst;
    for (const TOwnDecoder& decoder : ownDecoders) {
        const QString name = decoder.Name;
        setUp.Offer(decoder.ClassID, name + "(low merit)", MeritLow, anything);
        const bool isKeptOut = setUp.Item.IsTelevision && setUp.Options.*decoder.NotForTelevision;
        if (isKeptOut && !setUp.Item.ForceInternalCodecs)
            continue;
        if (setUp.Item.IsDVD && setUp.Options.*decoder.ForDVD)
            setUp.Offer(decoder.ClassID, name + " for DVD", MeritTop(100), anything);
        else if (!setUp.Item.IsDVD && isOwnFirst)
            setUp.Offer(decoder.ClassID, name, MeritTop(10), anything);
    }
    if (!isOwnFirst) { // without more merit than the player's reserve nobody could choose them
        setUp.OfferRegistered(CLSID_MachinePictureDecoder, MeritLow + 1);
        setUp.OfferRegistered(CLSID_MachineSoundDecoder, MeritLow + 1);
    }
    const int output = setUp.Builder.Context.Options<TAudioCodecOptions>().AudioOutputMode;
    if (output == TAudioCodecOptions::DiscPcm && setUp.Options.AudioAC3ReEncode && isOwnFirst)
        setUp.Offer(CLSID_AC3Compressor, "VTL AC3 Compressor", MeritTop(1), playableSound);
}

// Most files have no other that plays them whole. Without it they would count as damaged.
void OfferSplitterThatIsOff(const TSetUp& setUp)
{
    const RegisteredFilter* splitter = FilterTable::Machine().Find(CLSID_MachineSplitter);
    if (splitter && splitter->merit <= MERIT_DO_NOT_USE)
        setUp.OfferRegistered(CLSID_MachineSplitter, MeritLow);
}

// ---- several sound tracks -------------------------------------------------------------------------

void OfferStreamSwitchers(const TSetUp& setUp)
{
    constexpr Guid outsideSwitcher = "{D3CD7858-971A-4838-ACEC-40CA5D529DC8}"_guid;
    const TTypes types { { MEDIATYPE_Audio, MEDIASUBTYPE_PCM }, { MEDIATYPE_Audio, MEDIASUBTYPE_DOLBY_AC3_SPDIF },
        { MEDIATYPE_Audio, MEDIASUBTYPE_IEEE_FLOAT } };
    const auto offerModule = [&](const Guid& classId, const char* name) {
        setUp.Builder.AddCandidate(std::make_unique<TModuleGraphFilter>(classId, MeritTop(10), name, types));
    };
    const auto offerCopying = [&](int order) {
        setUp.Offer(CLSID_StreamSwitcherFilter, "VTL Stream Switcher(Copy Transform)", MeritTop(order), types);
    };
    switch (setUp.Options.AudioStreamSelector) {
    case 0:
        offerCopying(10);
        break;
    case 1:
        offerModule("{18C16B08-6497-420E-AD14-22D21C2CEAB7}"_guid, "Morvin Stream Switcher");
        offerCopying(9);
        break;
    case 2:
        setUp.Offer(CLSID_SwitcherInPlaceFilter, "VTL Stream Switcher(Inplace Transform)", MeritTop(10), types);
        break;
    case 3:
        offerModule(outsideSwitcher, "Morgan Stream Switcher");
        offerCopying(9);
        return;
    default:
        return;
    }
    setUp.OfferRegistered(outsideSwitcher, MeritUnlikely);
}

// Outside filters that show captions of their own.
constexpr Guid captionFilters[] = { "{93A22E7A-5091-45EF-BA61-6DA26156A5D0}"_guid,
    "{9852A670-F845-491B-9BE6-EBD841B8A613}"_guid, "{9D2935C7-3D8B-4EF6-B0D1-C14064698794}"_guid };

} // namespace

void OfferCandidates(TCustomGraphBuilder& builder, const TGraphItem& item, const TGraphOptions& options,
    const std::vector<TUserFilter>& codecs)
{
    const TSetUp setUp { builder, item, options };
    builder.ContainerCode = item.Container;
    OfferSplitterThatIsOff(setUp); // of equals the first is the last to be tried
    OfferSoundRenderers(setUp);
    OfferPictureRenderers(setUp);
    if (options.RemoveCaptionFilter) {
        for (const Guid& filter : captionFilters)
            setUp.OfferRegistered(filter, MeritUnlikely);
    }
    OfferCaptionRenderers(setUp);
    OfferOwnDecoders(setUp);
    OfferCodecs(builder, item, options, codecs);
    OfferStreamSwitchers(setUp);
}
