#include "engine/builder/BuildGraph.h"

#include "engine/builder/Candidates.h"
#include "engine/builder/NullTextRenderer.h"
#include "engine/builder/Sources.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

namespace {

struct TSetUp {
    FilterGraph& Graph;
    TCustomGraphBuilder& Builder;
    const TGraphOptions& Options;
    const std::vector<TFakeFilter>& Filters;
};

// "film.ac3" and "film.eng.ac3" belong to "film.avi", but not "film2.ac3".
QStringList FindCompanionFiles(const QString& fileName, const QStringList& extensions)
{
    const QString base = WithExtension(NameInFolder(fileName), u"") + '.';
    QStringList found;
    for (const FileEntry& file : ListFolder(FolderOfFile(fileName))) {
        if (!file.IsFolder && file.Name != fileName && NameInFolder(file.Name).startsWith(base, Qt::CaseInsensitive)
            && extensions.contains(ExtensionOfFile(file.Name), Qt::CaseInsensitive))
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

Result RenderFile(const TSetUp& setUp, const TGraphItem& item)
{
    const TSource source = ChooseSource(setUp.Graph, setUp.Builder, item, setUp.Options, setUp.Filters);
    const Result result = RenderSource(setUp, source);
    if (Succeeded(result) || source.IsLast)
        return result;
    return RenderSource(setUp, SystemSource(setUp.Graph, setUp.Builder, item.FileName));
}

} // namespace

TBuiltGraph BuildGraph(FilterGraph& graph, TGraphItem item, TTntRegistry& settings, QStringList soundFiles,
    const QStringList& soundExtensions)
{
    TGraphOptions options;
    options.Load(settings.OpenArea());
    const TSettingsKey lists = settings.OpenIdentity();
    const auto filters = ReadFakeFilters(lists.Open("UseFilterList"));
    const auto codecs = ReadFakeFilters(lists.Open("ExtCodecList"));

    item.Container = DetectContainerOfFile(item.FileName);
    const auto builder = std::make_shared<TCustomGraphBuilder>();
    if (options.FilterDebugMode == TGraphOptions::Trace)
        builder->WriteLogTo(UserFolder() + "vtl_log.txt");
    RegisterBuiltInFilter<TNullTextRenderer>(CLSID_NullTextRenderer);
    OfferCandidates(*builder, item, options, codecs);
    for (const TFakeFilter& filter : filters) {
        if (filter.LoadType != TFakeFilter::Source)
            builder->AddCandidate(filter.Candidate());
    }
    if (options.UseAdvFilterGraph)
        graph.SetConnector(builder);

    const TSetUp setUp { graph, *builder, options, filters };
    TBuiltGraph built;
    built.Container = ContainerName(KindOf(item.Container));
    built.Outcome = RenderFile(setUp, item);
    if (built.Outcome == VFW_E_CANNOT_RENDER && builder->UnrenderedPins().empty())
        built.Outcome = VFW_E_INVALID_FILE_FORMAT; // nobody could take it apart, so no decoder is missing
    if (options.AutoExternalAudio && Succeeded(built.Outcome) && FileExists(item.FileName))
        soundFiles = FindCompanionFiles(item.FileName, soundExtensions) + soundFiles;
    for (const QString& name : soundFiles) { // the film plays without them too
        TGraphItem sound { name };
        sound.Container = DetectContainerOfFile(name);
        (void)RenderFile(setUp, sound);
    }
    built.Tried = builder->Tried();
    built.Unrendered = builder->UnrenderedPins();
    return built;
}
