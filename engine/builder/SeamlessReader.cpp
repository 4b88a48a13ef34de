/*
 * Opens the first part with the parser of its container, then gives the same splitter the list of
 * the others. The cheap checks come first, and the person is asked only once the first part has
 * opened and shows a picture. Where joining fails, the splitter leaves the graph again.
 */
#include "engine/builder/SeamlessReader.h"

#include "core/CompanionFiles.h"
#include "demux/Parsers.h"
#include "demux/splitter/MultiSplitter.h"
#include "engine/builder/SeamlessOptions.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/text/FileName.h"

namespace {

using O = TSeamlessOptions;

constexpr struct TJoinable {
    Guid Parser;
    TOption<bool> O::*Option;
    const char* Name;
} joinables[] = {
    { CLSID_AviParser, &O::SeamlessAVI, "AVI" },
    { CLSID_MatroskaParser, &O::SeamlessMKV, "MKV" },
    { CLSID_AsfParser, &O::SeamlessASF, "ASF" },
    { CLSID_TransportStreamParser, &O::SeamlessMPEGTS, "MPEG TS" },
    { CLSID_ProgramStreamParser, &O::SeamlessMPEGPS, "MPEG 1/2/PS" },
    { CLSID_RealMediaParser, &O::SeamlessReal, "RealMedia" },
    { CLSID_OggParser, &O::SeamlessOGM, "OGG/OGM" },
    { CLSID_Mp4Parser, &O::SeamlessMP4, "MOV/MP4" },
};

QStringList CollectSeamlessParts(const TGraphItem& item, const O& options)
{
    // A list that came with the item wins over both options below.
    if (item.JoinedParts.size() > 1)
        return item.JoinedParts;
    // With SeamlessUseSameFile off but no entries behind this one, the search goes on in the
    // folder.
    if (!options.SeamlessUseSameFile && !item.LaterEntries.isEmpty())
        return QStringList(item.FileName) + item.LaterEntries;
    TTextList series;
    series.Add(item.FileName);
    AddFolderCompanionFiles(series, 2, '*' + ExtensionOfFile(item.FileName), {});
    QStringList parts;
    for (int i = 0; i < series.GetCount(); i++)
        parts += series.Get(i);
    // Parts before the opened one are dropped: of parts 1 to 3, opening 2 leaves 2 and 3.
    return parts.mid(parts.indexOf(item.FileName));
}

// The parts that are to be joined, once the first has opened. The prompt may change the options.
QStringList AgreedParts(const TGraphItem& item, const O& options)
{
    const bool isAsked = !item.JoinedParts.isEmpty();
    if (!isAsked && options.SeamlessCondition == O::Ask && !(item.PromptSeamless && item.PromptSeamless()))
        return {};
    const QStringList parts = CollectSeamlessParts(item, options);
    // Read after the prompt, so that its changes count. Parts that came with the item are joined
    // whatever the condition says, but the limit holds for them too.
    const int condition = isAsked ? O::Always : int(options.SeamlessCondition), most = options.SeamlessNum;
    // With SeamlessNum at 5, six parts give nothing under WhenFew, while Always joins the first
    // five.
    if (condition >= O::Never || (condition == O::WhenFew && parts.size() > most))
        return {};
    // A negative length would mean "up to the end" to mid, so it is raised to 0.
    return parts.mid(0, std::max(most, 0));
}

void OfferDecoders(TCustomGraphBuilder& builder, const O& options)
{
    const auto offer = [&](const Guid& classId, const char* name) {
        builder.AddCandidate(
            std::make_unique<TBuiltInGraphFilter>(classId, MeritTop(100), name, std::vector<TypePair> { {} }));
    };
    if (options.SeamlessForceIntVCodec)
        offer(CLSID_FFVideoCodec, "VTL Video Codec(for seamless)");
    if (options.SeamlessForceIntACodec)
        offer(CLSID_FFAudioCodec, "VTL Audio Codec(for seamless)");
}

} // namespace

TSource TrySeamlessReader(FilterGraph& graph, TCustomGraphBuilder& builder, const TGraphItem& item)
{
    const O& options = builder.Context.Options<O>();
    if (item.JoinedParts.isEmpty() && options.SeamlessCondition >= O::Never)
        return {};
    const auto kind = std::ranges::find(joinables, ParserOfContainer(item.Container), &TJoinable::Parser);
    // Counting the parts here spares the person a prompt about a single file.
    if (kind == std::end(joinables) || !(options.*kind->Option) || !builder.MayTry(kind->Parser)
        || CollectSeamlessParts(item, options).size() < 2)
        return {};
    const auto splitter = Query<TMultiSplitter>(CreateBuiltInFilter({ kind->Parser, builder.Context }));
    splitter->TakeAll();
    const TSource source =
        OpenSource(graph, builder, splitter, QString("VTL Seamless Reader for ") + kind->Name, item.FileName);
    if (!source.Reader)
        return {};
    const auto hasPicture = [](const OutputPin* pin) { return pin->Types().front().major == MEDIATYPE_Video; };
    bool formatsDiffer = false;
    // The order matters: without a picture, AgreedParts isn't called and nobody is asked.
    if (std::ranges::none_of(OutputsOf(*splitter), hasPicture)
        || splitter->LoadFileList(AgreedParts(item, options), options.SeamlessForceTry, formatsDiffer) < 2) {
        (void)graph.Remove(splitter);
        return {};
    }
    if (formatsDiffer)
        OfferDecoders(builder, options);
    return source;
}
