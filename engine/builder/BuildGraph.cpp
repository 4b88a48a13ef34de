#include "engine/builder/BuildGraph.h"

#include "engine/builder/Candidates.h"
#include "engine/builder/DVDGraphBuilder.h"
#include "engine/builder/Sources.h"
#include "engine/builder/registered/Registrations.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/ServerAnswer.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"
#include "sources/discs/VTSReader.h"

#include <ranges>

namespace {

struct TSetUp {
    FilterGraph& Graph;
    TCustomGraphBuilder& Builder;
    const TGraphOptions& Options;
    const std::vector<TUserFilter>& Filters;
};

// "film.ac3" and "film.eng.ac3" belong to "film.avi", but not "film2.ac3".
QStringList FindCompanionFiles(const QString& fileName, const QStringList& extensions)
{
    const QString base = WithExtension(NameInFolder(fileName), u"") + '.';
    QStringList found;
    for (const FolderName& file : NamesIn(FolderOfFile(fileName))) {
        if (file.Name != fileName && NameInFolder(file.Name).startsWith(base, Qt::CaseInsensitive)
            && extensions.contains(ExtensionOfFile(file.Name), Qt::CaseInsensitive) && file.MayBeFile())
            found += file.Name;
    }
    return found;
}

Result RenderSource(const TSetUp& setUp, const TSource& source)
{
    if (!source.Reader)
        return source.Outcome;
    // A source without outputs plays by itself.
    const Result result =
        OutputsOf(*source.Reader).empty() ? S_OK : setUp.Builder.RenderOutputs(setUp.Graph, *source.Reader);
    if (Failed(result))
        (void)setUp.Graph.Remove(source.Reader);
    return result;
}

// The builder tries the last offered of equals first, and that is to be the first of the list.
void OfferPersonsFilters(TCustomGraphBuilder& builder, const std::vector<TUserFilter>& filters)
{
    for (const TUserFilter& filter : filters | std::views::reverse) {
        if (filter.LoadType != TUserFilter::Source)
            builder.AddCandidate(filter.Candidate());
    }
}

Result RenderFile(const TSetUp& setUp, const TGraphItem& item)
{
    setUp.Builder.BeginFile();
    const TSource source = ChooseSource(setUp.Graph, setUp.Builder, item, setUp.Options, setUp.Filters);
    if (const auto titles = Query<TVTSReader>(source.Reader))
        titles->JoinClocks();
    if (!source.Reader || source.Reader->ClassId() != CLSID_VideoSource) // a slide show is left as it is
        OfferPersonsFilters(setUp.Builder, setUp.Filters);
    const Result result = RenderSource(setUp, source);
    if (Succeeded(result) || source.IsLast)
        return result;
    return RenderSource(setUp, SystemSource(setUp.Graph, setUp.Builder, item.FileName));
}

// What the options are as a graph is begun: it doesn't follow changes halfway.
struct TChoices {
    explicit TChoices(TSettingsStore& settings)
        : Filters(ReadUserFilters(UserFilterList(settings)))
        , Codecs(ReadUserFilters(ExtCodecList(settings)))
    {
        LoadRegistrations(settings);
        Options.Load(settings.OpenArea());
    }

    TGraphOptions Options;
    std::vector<TUserFilter> Filters, Codecs;
};

std::shared_ptr<TCustomGraphBuilder> MakeBuilder(
    FilterGraph& graph, const TGraphItem& item, const TFilterContext& context, const TChoices& choices)
{
    const std::shared_ptr<TCustomGraphBuilder> builder =
        item.IsDVD ? std::make_shared<TDVDGraphBuilder>() : std::make_shared<TCustomGraphBuilder>();
    builder->Context = context;
    if (choices.Options.FilterDebugMode == TGraphOptions::Trace)
        builder->WriteLogTo(UserFolder() + "vtl_log.txt");
    else
        builder->LinkInfo = choices.Options.FilterDebugMode;
    OfferCandidates(*builder, item, choices.Options, choices.Codecs);
    if (choices.Options.UseAdvFilterGraph)
        graph.SetConnector(builder);
    return builder;
}

} // namespace

std::shared_ptr<TCustomGraphBuilder> MakeGraphBuilder(
    FilterGraph& graph, const TGraphItem& item, const TFilterContext& context)
{
    const TChoices choices(*context.Settings);
    auto builder = MakeBuilder(graph, item, context, choices);
    OfferPersonsFilters(*builder, choices.Filters);
    return builder;
}

TBuiltGraph BuildGraph(FilterGraph& graph, TGraphItem item, const TFilterContext& context, QStringList soundFiles,
    const QStringList& soundExtensions)
{
    const TChoices choices(*context.Settings);
    const TGraphOptions& options = choices.Options;
    item.Container =
        context.Server ? DetectContainerFormat(context.Server->Start) : DetectContainerOfFile(item.FileName);
    const auto builder = MakeBuilder(graph, item, context, choices);
    const TSetUp setUp { graph, *builder, options, choices.Filters };
    TBuiltGraph built;
    built.Container = ContainerName(KindOf(item.Container));
    built.Outcome = RenderFile(setUp, item);
    if (built.Outcome == VFW_E_CANNOT_RENDER && builder->UnrenderedPins().empty())
        built.Outcome = VFW_E_INVALID_FILE_FORMAT; // nobody could take it apart, so no decoder is missing
    if (options.AutoExternalAudio && Succeeded(built.Outcome) && FileExists(item.FileName))
        soundFiles = FindCompanionFiles(item.FileName, soundExtensions) + soundFiles;
    builder->SkipsPictures = true;
    for (const QString& name : soundFiles) { // the film plays without them too
        TGraphItem sound { name };
        sound.Container = DetectContainerOfFile(name);
        (void)RenderFile(setUp, sound);
    }
    builder->SkipsPictures = false; // the graph goes on connecting through it
    built.Tried = builder->Tried();
    built.Unrendered = builder->UnrenderedPins();
    return built;
}
