/*
 * Searches for a way from an output pin to a given input, or to any end, by trying filters in
 * depth and undoing what fails. Connect tries the direct link, then filters already in the graph,
 * then candidates sorted by merit. Try wraps each way, and Through connects the filter and has its
 * free outputs rendered, which calls Connect again one level deeper. All levels share activeChain,
 * unrendered, currentStream, failed and isHandedOver, so a change to one of them at one level is
 * seen by the others. Along the way it writes a log and may ask a person about filters that threw.
 */
#include "engine/builder/CustomGraphBuilder.h"

#include "core/texts/MessageTable.h"
#include "demux/Parsers.h"
#include "demux/splitter/MultiSplitter.h"
#include "engine/builder/BuilderPrompts.h"
#include "engine/builder/CandidateRules.h"
#include "engine/builder/UserFilters.h"
#include "filterbase/PlugInModule.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/graph/Formats.h"
#include "platform/graph/Roles.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/Log.h"
#include "platform/threads/Prompt.h"

#include <algorithm>
#include <array>

namespace {

// Begins with a space because NoteFault puts the filter's name directly before it. Which of the
// two messages applies is told by address, not by text.
constexpr TMessage fatalFilterError { "FatalFilterError",
    " 필터에서 심각한 오류가 발생했습니다.\n이 필터를 앞으로 사용하지 않도록 할까요?" };
constexpr TMessage errorConnectFilter { "ErrorConnectFilter",
    "필터를 연결하는 중에 오류가 발생했습니다.\n이 필터를 앞으로 사용하지 않도록 할까요?" };

using TFilters = std::vector<std::shared_ptr<Filter>>;

template <class List, class Item> bool Has(const List& list, const Item& item)
{
    return std::find(std::begin(list), std::end(list), item) != std::end(list);
}

// False: it threw something.
template <class Work> bool TryTo(Work work)
{
    try {
        // What the work returns is dropped, so a failing result code still gives true; only an
        // exception gives false.
        return (void)work(), true;
    } catch (...) {
        return false;
    }
}

// False: one of them threw something. It is removed all the same, since a connection is severed by the first attempt.
bool RemoveFiltersNotIn(FilterGraph& graph, const TFilters& kept)
{
    bool isQuiet = true;
    // This copy holds a share of each filter, so none is destroyed while the loop still uses it.
    const TFilters all = graph.Filters();
    for (auto filter = all.rbegin(); filter != all.rend(); ++filter) {
        // Each attempt that throws may have cut one connection, so the number of attempts grows
        // with the pins: a filter with 3 pins gets up to 5. A kept filter gets 0 and is passed
        // over.
        size_t attempts = Has(kept, *filter) ? 0 : (*filter)->Pins().size() + 2;
        while (attempts > 0 && !TryTo([&] { return graph.Remove(*filter); })) {
            isQuiet = false;
            attempts--;
        }
    }
    return isQuiet;
}

// Outside filters that claim streams which others play better. They are kept out when somebody registers them.
constexpr Guid unwanted[] = { "{00A95963-3BE5-48C0-AD9F-3356D67EA09D}"_guid,
    "{48025243-2D39-11CE-875D-00608CB78066}"_guid, "{99EC0C72-4D1B-411B-AB1F-D561EE049D94}"_guid,
    "{9F711C60-0668-11D0-94D4-0000C02BA972}"_guid, "{BE2CF8A7-08CE-4A2C-9A25-FD726A999196}"_guid,
    "{E5F4E6E3-2158-4807-BAED-8D98B64C9DA3}"_guid, "{44239A46-A152-4382-83D2-2E318D7CF739}"_guid,
    "{2084189C-B81E-4341-B6B8-2DD2BC8207FF}"_guid, "{14EFD2B4-4327-4476-B4B5-ED461B12F1E1}"_guid,
    "{1DA08500-9EDC-11CF-BC10-00AA00AC74F6}"_guid, "{A6E80486-6455-4473-805C-39827BEA2B21}"_guid,
    "{53E2C040-D7FE-11D2-9049-CCC92A4C5537}"_guid, "{147D5962-3701-4F65-99B2-8D6C1DD50AE0}"_guid,
    "{CB51EFC1-40D6-11D3-B265-00A0C9A3A56F}"_guid, "{CB51EFC2-40D6-11D3-B265-00A0C9A3A56F}"_guid,
    "{71BFDE63-92D7-11D3-B681-525405DE3592}"_guid };

// What a reader delivers that doesn't say it itself.
constexpr struct {
    const char* Start;
    Guid Subtype;
} streamStarts[] = {
    { "OggS", "{D2855FA9-61A7-4DB0-B979-71F297C17A04}"_guid },
    { "VGM2", "{8F85C35B-FFCC-4B5A-A0C8-A84D7D379D54}"_guid },
    { "TTA1", SubtypeOf("TTA1") },
};

Guid SubtypeOfStart(OutputPin& from)
{
    const auto reader = Query<IAsyncReader>(&from);
    std::array<std::byte, 4> start {};
    size_t actual = 0;
    // Anything but S_OK counts as unknown, other success codes included, so a partly filled start
    // isn't compared.
    if (!reader || !reader->CanSeek() || reader->SyncRead(0, start, actual) != S_OK)
        return {};
    for (const auto& known : streamStarts) {
        // Four bytes are read from known.Start, so each entry of the table needs at least four
        // characters.
        if (std::equal(start.begin(), start.end(), reinterpret_cast<const std::byte*>(known.Start)))
            return known.Subtype;
    }
    return {};
}

Guid MajorOf(const Pin& pin)
{
    // The first type offered stands for the whole pin; a pin that offers none gets an empty major
    // type.
    const auto types = pin.Types();
    return types.empty() ? Guid {} : types.front().major;
}

// A track that isn't playing must have one too. Uncompressed pictures need one that puts their rows in order.
const OutputPin* PinWithoutDecoder(Filter& splitter, bool skipsPictures)
{
    const auto outputs = OutputsOf(splitter);
    const auto found = std::ranges::find_if(outputs, [&](const OutputPin* pin) {
        const Guid major = MajorOf(*pin);
        if (skipsPictures && major == MEDIATYPE_Video)
            return false;
        // A connected pin counts as lacking a decoder only when it carries uncompressed pixels.
        if (pin->IsConnected())
            return PixelsOf(pin->Type()) != AV_PIX_FMT_NONE;
        // An idle pin passes if it holds subtitles, or if another output of its kind is connected
        // and one of its own types has a decoder. With two sound tracks of which the first plays,
        // the second is returned when nothing decodes it; if neither plays, the first is returned,
        // decoder or not.
        const bool kindPlays = std::ranges::any_of(
            outputs, [&](const OutputPin* other) { return other->IsConnected() && MajorOf(*other) == major; });
        return major != MEDIATYPE_Subtitle && !(kindPlays && std::ranges::any_of(pin->Types(), HasDecoder));
    });
    return found == outputs.end() ? nullptr : *found;
}

} // namespace

// One output that looks for its way.
struct TCustomGraphBuilder::TAttempt {
    // An attempt belongs to one call of Connect; deeper calls make their own.
    FilterGraph& Graph;
    OutputPin& From;
    // Null when any end will do.
    InputPin* To;
    // Empty until ThroughCandidates fills it, so ConnectInput has no known type to propose while
    // present filters are tried.
    std::vector<TypePair> Pairs;     // by which candidates are found
    Result Outcome = S_OK;           // of the way that was found
    bool WasTaken = false;           // somebody has connected, though it may have led nowhere
    size_t FirstUnrendered = 0;      // of the way that is tried now
    const TMessage* Fault = nullptr; // the same: something was thrown
};

struct TCustomGraphBuilder::TEntry {
    // This share keeps a candidate made just for the list alive while activeChain holds a bare
    // pointer to it.
    std::shared_ptr<const TBaseGraphFilter> Candidate;
    bool IsExact;
};

// ---- what may be tried ----------------------------------------------------------------------------

void TCustomGraphBuilder::AddCandidate(std::unique_ptr<TBaseGraphFilter> candidate)
{
    if (candidate)
        candidates.push_back(std::move(candidate));
}

void TCustomGraphBuilder::AddRegisteredCandidates(const std::vector<TypePair>& types)
{
    // Only the first match is raised to MeritTop(0); the others can still be found by
    // ListCandidates with their own merit.
    const auto found = ListMatchingFilters(types);
    if (!found.empty())
        AddCandidate(std::make_unique<TRegisteredGraphFilter>(found.front()->classId, MeritTop(0), types));
}

std::vector<const RegisteredFilter*> ListMatchingFilters(const std::vector<TypePair>& types)
{
    auto found = FilterTable::Machine().Matching(types);
    std::erase_if(found, [&](const RegisteredFilter* row) {
        // The filter is created here and dropped at once, to learn whether it can be. That test
        // stands last, so only exact matches are created.
        return !TRegisteredGraphFilter(*row).MatchesTypesExactly(types) || !row->create || !row->create();
    });
    return found;
}

std::vector<TCustomGraphBuilder::TEntry> TCustomGraphBuilder::ListCandidates(const TAttempt& attempt) const
{
    std::vector<TEntry> list;
    const auto add = [&](std::shared_ptr<const TBaseGraphFilter> candidate) {
        // Has to be read before the next line moves the candidate away.
        const bool isExact = candidate->MatchesTypesExactly(attempt.Pairs);
        list.push_back({ std::move(candidate), isExact });
    };
    const auto isVetoed = [&](const Guid& classId) {
        // Three things veto a class: the fixed list, an earlier fault, and an offered candidate of
        // the same class with a merit below MeritLow. The last serves as a ban and doesn't apply
        // to the sound renderer.
        return Has(unwanted, classId) || Has(failed, classId)
            || (classId != CLSID_DSoundRender && std::ranges::any_of(candidates, [&](const auto& candidate) {
                   return candidate->Merit < MeritLow && candidate->ClassID == classId;
               }));
    };
    for (auto own = candidates.rbegin(); own != candidates.rend(); ++own) {
        // Vetoes bind only candidates that come from a module file; one without a file is left out
        // by its own low merit.
        const bool isKeptOut = !(*own)->ModuleFile().isEmpty() && isVetoed((*own)->ClassID);
        // A candidate that is already part of the chain is skipped, or the search could follow
        // itself without end.
        if ((*own)->Merit >= MeritLow && !isKeptOut && !Has(activeChain, own->get())
            && (*own)->AcceptsTypes(attempt.Pairs))
            add(*own);
    }
    for (const auto* row : FilterTable::Machine().Matching(attempt.Pairs)) {
        // Registered rows get a new object each time, so here the class must be compared, not the
        // pointer.
        const bool isOnTheWay = std::ranges::any_of(
            activeChain, [&](const TBaseGraphFilter* filter) { return filter->ClassID == row->classId; });
        // With a given input to reach, a renderer would be a dead end.
        if (!isVetoed(row->classId) && !isOnTheWay && !(attempt.To && row->isRenderer))
            add(std::make_shared<TRegisteredGraphFilter>(*row));
    }
    // Equals keep their order: the player's own come first, and of these the last that was offered.
    std::stable_sort(list.begin(), list.end(), [](const TEntry& a, const TEntry& b) {
        // Merit decides first, then an exact match. At equal merit a registered filter that
        // matches exactly goes before an own one that doesn't.
        return a.Candidate->Merit != b.Candidate->Merit ? a.Candidate->Merit > b.Candidate->Merit
                                                        : a.IsExact && !b.IsExact;
    });
    return list;
}

std::vector<TypePair> TCustomGraphBuilder::PairsToMatch(OutputPin& from) const
{
    auto pairs = TrueTypes(from.filter.ClassId(), PairsOf(from));
    // Only a single pair is refined; a pin that offers several has already said enough to search
    // by.
    if (pairs.size() != 1)
        return pairs;
    TypePair& only = pairs.front();
    // A bare byte stream gets its subtype from the container code or else from its first four
    // bytes: "OggS" leads to the subtype listed in streamStarts.
    if (only == TypePair { MEDIATYPE_Stream, GUID_NULL }) {
        only.subtype =
            ContainerCode == TContainerCode::TransportStream ? MEDIASUBTYPE_MPEG2_TRANSPORT : SubtypeOfStart(from);
    } else if (only == TypePair { MEDIATYPE_Video, SubtypeOf("DXGM") }) {
        // This changes only the search. ConnectInput proposes a type for streams alone, so the pin
        // still connects with a type of its own.
        only.subtype = SubtypeOf("XVID");
    }
    return pairs;
}

// ---- connecting -----------------------------------------------------------------------------------

Result TCustomGraphBuilder::Connect(FilterGraph& graph, OutputPin& from, InputPin* to)
{
    if (from.IsConnected())
        return E_UNEXPECTED;
    if (to && to->IsConnected())
        return VFW_E_ALREADY_CONNECTED;
    if (to) {
        // A failure here isn't final: the two pins may still be joined through filters in between.
        if (const Result result = graph.ConnectDirect(from, *to); Succeeded(result))
            return result;
    }
    TAttempt attempt { graph, from, to, {} };
    // Ways that fail leave their notes in unrendered for the case that nothing works. If there
    // were 2 before, failed ways brought them to 5 and the winning way added one, entries 2 to 4
    // are erased and the last one stays.
    const size_t known = unrendered.size();
    if (ThroughPresent(attempt) || ThroughCandidates(attempt)) {
        // What others before it couldn't play doesn't matter any more.
        unrendered.erase(
            unrendered.begin() + ptrdiff_t(known), unrendered.begin() + ptrdiff_t(attempt.FirstUnrendered));
        return attempt.Outcome;
    }
    // If a filter did connect, the dead end lies further on and was dealt with there.
    if (!attempt.WasTaken)
        NoteUnrendered(attempt);
    return to ? VFW_E_CANNOT_CONNECT : VFW_E_CANNOT_RENDER;
}

// One way out of several. What it did is undone when it leads nowhere.
template <class Way> bool TCustomGraphBuilder::Try(TAttempt& attempt, Way way)
{
    // State before the way, to return to. RenderFreeOutputs moves currentStream on, so that must
    // be put back as well.
    const TFilters present = attempt.Graph.Filters();
    const int stream = currentStream;
    attempt.FirstUnrendered = unrendered.size();
    attempt.Fault = nullptr;
    try {
        if (way())
            return true;
    } catch (...) {
        Log("A filter behind ", attempt.From.filter.Name(), " gave up with an exception");
        attempt.Fault = &errorConnectFilter; // a filter that gives up so is one that doesn't fit
    }
    // The cut must be made here because the filter at the other end may be among those present,
    // which the removal leaves alone.
    const bool isCut = TryTo([&] { return attempt.Graph.Disconnect(attempt.From); });
    // The removal stands first in the condition so that it runs even when the cut threw. An
    // exception during cleanup outranks the milder message.
    if (!RemoveFiltersNotIn(attempt.Graph, present) || !isCut)
        attempt.Fault = &fatalFilterError;
    currentStream = stream;
    return false;
}

bool TCustomGraphBuilder::ThroughPresent(TAttempt& attempt)
{
    // A copy, since the ways tried in the loop add filters to the graph and remove them.
    const TFilters present = attempt.Graph.Filters();
    return std::any_of(present.begin(), present.end(), [&](const auto& filter) {
        // The pin's own filter would lead back to itself, and the direct link to the target has
        // already failed in Connect.
        const bool isEnd = filter.get() == &attempt.From.filter || (attempt.To && filter.get() == &attempt.To->filter);
        return !isEnd && Try(attempt, [&] { return Through(attempt, *filter); });
    });
}

bool TCustomGraphBuilder::ThroughCandidates(TAttempt& attempt)
{
    attempt.Pairs = PairsToMatch(attempt.From);
    // Vetoes are applied when the list is made. A class that fails during the loop is missing from
    // later lists, not from this one.
    const auto list = ListCandidates(attempt);
    return std::any_of(list.begin(), list.end(), [&](const TEntry& entry) {
        const TBaseGraphFilter& candidate = *entry.Candidate;
        // Asked anew for each entry, because an earlier one may have handed the file over in the
        // meantime.
        if (!MayTry(candidate.ClassID) || !MayFollow(candidate, attempt.From.filter.ClassId(), attempt.Pairs))
            return false;
        if (Try(attempt, [&] { return Through(attempt, candidate); }))
            return true;
        if (attempt.Fault && !candidate.ModuleFile().isEmpty())
            NoteFault(attempt, entry.Candidate);
        return false;
    });
}

bool TCustomGraphBuilder::Through(TAttempt& attempt, const TBaseGraphFilter& candidate)
{
    const auto types = attempt.From.Types();
    // For digital sound output a device may take the candidate's place; it then supplies both the
    // name and the filter, while the class in the log remains the candidate's.
    const auto* device = UseWaveOutSPDIF && !types.empty() ? DeviceFor(candidate, types.front()) : nullptr;
    const QString name = device ? device->name : candidate.Name;
    NoteTried(name);
    if (LinkInfo == LinkingFilters)
        ShowFilterLinkInfo(candidate, name, false);
    WriteLog("Create Filter: ", name, candidate.ClassID);
    const auto filter = device ? device->create() : candidate.CreateFilter(Context);
    // Nothing needs undoing here: Try removes whatever was added.
    if (!filter || Failed(attempt.Graph.Add(filter, name)))
        return false;

    struct TOnTheWay {
        // Takes the candidate off the chain on each way out, exceptions included. Try catches
        // those further up, and a leftover entry would then block the candidate and falsify the
        // notes.
        std::vector<const TBaseGraphFilter*>& Chain;
        ~TOnTheWay() { Chain.pop_back(); }
    };
    activeChain.push_back(&candidate);
    const TOnTheWay onTheWay { activeChain };
    return Through(attempt, *filter, &candidate);
}

// Into the filter, and on from there to the end.
bool TCustomGraphBuilder::Through(TAttempt& attempt, Filter& filter, const TBaseGraphFilter* candidate)
{
    const QString module = candidate ? candidate->ModuleFile() : QString();
    // The trial covers the connecting only. It ends before the outputs are rendered, where other
    // modules get trials of their own, and it ends too when the connecting throws.
    auto trial = module.isEmpty() ? nullptr : std::make_unique<TPlugInTrial>(module);
    const bool hasTaken = Succeeded(ConnectInput(attempt, filter));
    trial.reset();
    // Told before the early return, because a splitter that refuses may have handed the file over.
    NoteOpened(filter, hasTaken);
    if (!hasTaken)
        return false;
    if (candidate && LinkInfo != NoLinkInfo)
        ShowFilterLinkInfo(*candidate, filter.Name(), true);
    // Stays set even if the rest fails, and so keeps Connect from noting this pin as one that
    // nobody took.
    attempt.WasTaken = true;
    attempt.Outcome = RenderOutputs(attempt.Graph, filter, attempt.To);
    if (Succeeded(attempt.Outcome))
        AddExtraObject(filter.Shared());
    return Succeeded(attempt.Outcome);
}

Result TCustomGraphBuilder::ConnectInput(const TAttempt& attempt, Filter& filter)
{
    // A reader may say less than is known of its stream.
    std::optional<MediaType> known;
    // Applies when the stream's kind is certain: a single pair with a subtype, perhaps one that
    // PairsToMatch worked out from the first bytes.
    if (attempt.Pairs.size() == 1 && attempt.Pairs.front().major == MEDIATYPE_Stream
        && attempt.Pairs.front().subtype != GUID_NULL) {
        known.emplace();
        known->major = MEDIATYPE_Stream;
        known->subtype = attempt.Pairs.front().subtype;
        known->formatType = FORMAT_None;
    }
    for (InputPin* input : InputsOf(filter)) {
        if (input->IsConnected())
            continue;
        // The known type is proposed first; if the input declines it, the two pins are left to
        // agree by themselves.
        if ((known && Succeeded(attempt.Graph.ConnectDirect(attempt.From, *input, &*known)))
            || Succeeded(attempt.Graph.ConnectDirect(attempt.From, *input)))
            return S_OK;
    }
    return VFW_E_CANNOT_CONNECT;
}

Result TCustomGraphBuilder::RenderOutputs(FilterGraph& graph, Filter& filter, InputPin* to)
{
    // The splitter itself is already in the graph and so is kept below; Try removes it once the
    // failure is returned.
    const TFilters present = graph.Filters();
    const size_t known = unrendered.size();
    const Result result = RenderFreeOutputs(graph, filter, to);
    // Checked even after a success: a splitter of the player's own is given up when one of its
    // tracks lacks a decoder, so that another may take the file. With a given target the check is
    // left out.
    const OutputPin* lost =
        !to && dynamic_cast<TMultiSplitter*>(&filter) ? PinWithoutDecoder(filter, SkipsPictures) : nullptr;
    if (!lost)
        return result;
    HandOver(filter, '"' + lost->name + "\" finds no decoder");
    RemoveFiltersNotIn(graph, present);
    // Notes on the abandoned outputs go too, or they would be reported for a splitter that is no
    // longer used.
    unrendered.resize(known);
    return VFW_E_CANNOT_RENDER;
}

Result TCustomGraphBuilder::RenderFreeOutputs(FilterGraph& graph, Filter& filter, InputPin* to)
{
    std::vector<OutputPin*> outputs = OutputsOf(filter);
    // Pins with a tilde are left out unless RenderTildePins is set, the subpicture one even then.
    std::erase_if(outputs, [&](const OutputPin* output) {
        return output->IsConnected() || (output->name.startsWith('~') && !RenderTildePins)
            || output->name == u"~Subpicture Output";
    });
    // Nothing left to connect means the end of the chain. That is a success, as S_FALSE is, unless
    // a certain input was to be reached.
    if (outputs.empty())
        return to ? VFW_E_CANNOT_CONNECT : S_FALSE;

    // A splitter that lets one choose plays one stream of each kind, not several at once. Of subtitles, three
    // may show together.
    const bool isChoice = Query<IAMStreamSelect>(&filter) != nullptr;
    std::vector<Guid> played;
    size_t wanted = 0, rendered = 0;
    for (OutputPin* output : outputs) {
        if (to && to->IsConnected())
            break;
        const Guid major = MajorOf(*output);
        const bool isSkipped = SkipsPictures && major == MEDIATYPE_Video;
        // Kinds enter played only after a success, so a second sound track is tried when the first
        // fails. With one picture and two sound outputs that all work, a choosing splitter gives
        // wanted 2 and rendered 2.
        if (!isSkipped && (!isChoice || major == MEDIATYPE_Subtitle || !Has(played, major))) {
            wanted++;
            if (Succeeded(Connect(graph, *output, to))) {
                rendered++;
                played.push_back(major);
            }
        }
        // Skipped outputs count too, so the number follows the position of the output. A filter
        // with a single output continues the stream it is in.
        if (outputs.size() > 1)
            currentStream++;
    }
    if (!rendered)
        return VFW_E_CANNOT_RENDER;
    // Since unrendered is shared by all levels, a dead end noted deeper down makes the result
    // partial even if each output here connected.
    return rendered == wanted && unrendered.empty() ? S_OK : VFW_S_PARTIAL_RENDER;
}

// ---- handing over ---------------------------------------------------------------------------------

// Once a parser has handed the file over, only parsers that read files in any state are still asked.
bool TCustomGraphBuilder::MayTry(const Guid& classId) const
{
    // A class that is no parser may be tried at any time; only parsers are restricted after the
    // handover.
    const TParserKind* parser = FindParser(classId);
    return !isHandedOver || !parser || parser->Traits.ReadsGrowingFiles;
}

void TCustomGraphBuilder::NoteOpened(Filter& source, bool hasTaken)
{
    const auto* splitter = dynamic_cast<TMultiSplitter*>(&source);
    // A refusal alone isn't a handover: the splitter must also have given a reason.
    if (hasTaken)
        WriteLog("Connected Filter: ", source.Name(), source.ClassId());
    else if (splitter && !splitter->HandedOver().isEmpty())
        HandOver(source, splitter->HandedOver());
}

void TCustomGraphBuilder::HandOver(Filter& splitter, const QString& reason)
{
    isHandedOver = true;
    WriteLog("Handed Over: ", splitter.Name(), splitter.ClassId(), ' ' + reason);
}

// ---- what a person is asked -----------------------------------------------------------------------

// Nobody can be asked on the interface thread, which would wait for itself.
static bool MayAsk() { return QThread::currentThread() != QCoreApplication::instance()->thread(); }

void TCustomGraphBuilder::ShowFilterLinkInfo(const TBaseGraphFilter& candidate, const QString& name, bool isConnected)
{
    // Shared by all builders, and atomic because they may run on different threads.
    static std::atomic<bool> isOver = false; // until the program ends
    if (isOver || !TBuilderPrompts::ShowFilterLinkInfo || !MayAsk())
        return;
    const TFilterLink link { name, candidate.ClassID, candidate.ModuleFile(), isConnected };
    using TGoOn = TBuilderPrompts::TGoOn;
    // The lambda holds its own copy of the link and so doesn't depend on this call's variables.
    const auto answer = Prompt<TGoOn>(
        Context.Stop, [link](std::function<void(TGoOn)> then) { TBuilderPrompts::ShowFilterLinkInfo(link, then); });
    // No answer came, so the window may still be open; hiding it is passed on to the interface
    // thread.
    if (!answer)
        Post(QCoreApplication::instance(), [] {
            if (TBuilderPrompts::HideFilterLinkInfo)
                TBuilderPrompts::HideFilterLinkInfo();
        });
    // A missing answer also differs from ShowNext, so it ends the display as well.
    if (answer != TBuilderPrompts::ShowNext)
        LinkInfo = NoLinkInfo;
    if (answer == TBuilderPrompts::NeverAgain)
        isOver = true;
}

// The player's own filters throw too when a file isn't theirs, and nobody needs to know. A module's are another matter.
void TCustomGraphBuilder::NoteFault(const TAttempt& attempt, const std::shared_ptr<const TBaseGraphFilter>& candidate)
{
    // Done before anything is asked, so the class is kept out of later lists even when nobody can
    // answer.
    failed.push_back(candidate->ClassID);
    if (!TBuilderPrompts::KeepOut || !MayAsk())
        return;
    const QString name = ReadableNames(candidate->Name);
    const QString question = attempt.Fault == &fatalFilterError
        ? name + fatalFilterError
        : ReadableNames(attempt.From.filter.Name()) + " -> " + name + "\n\n" + errorConnectFilter;
    // The answer counts also when it comes after another film.
    (void)Prompt<bool>(Context.Stop, [question, candidate, settings = Context.Settings](auto then) {
        // Saving happens in the callback, not after Prompt returns, so a late answer is still
        // stored. The lambda therefore shares ownership of the candidate and holds the settings
        // itself.
        TBuilderPrompts::KeepOut(question, [=](bool isKeptOut) {
            if (isKeptOut)
                SaveFilterToExtFilterList(UserFilterList(*settings), *candidate);
            then(isKeptOut);
        });
    });
}

// ---- what is told of it ---------------------------------------------------------------------------

void TCustomGraphBuilder::NoteTried(const QString& name) { tried += name; }

void TCustomGraphBuilder::NoteUnrendered(const TAttempt& attempt)
{
    Filter& filter = attempt.From.filter;
    // There is nothing else to tell about a source that nobody reads.
    if (activeChain.empty() && PairsOf(attempt.From) == std::vector<TypePair> { { MEDIATYPE_Stream, GUID_NULL } })
        return;
    // Stream number, filter class and pin name together identify a dead end; the filter's name may
    // vary.
    const bool isKnown = std::any_of(unrendered.begin(), unrendered.end(), [&](const TUnrenderedPin& pin) {
        return pin.Stream == currentStream && pin.FilterClass == filter.ClassId() && pin.PinName == attempt.From.name;
    });
    if (isKnown) // the same filter was tried under another name
        return;
    // Names and types are copied because Try may soon remove the filter and its pins.
    TUnrenderedPin pin { currentStream, filter.ClassId(), filter.Name(), attempt.From.name, attempt.From.Types(), {} };
    // The chain runs from the first candidate to the last; filters that were already in the graph
    // don't appear in it.
    for (const TBaseGraphFilter* candidate : activeChain)
        pin.Chain += candidate->Name;
    unrendered.push_back(std::move(pin));
}

// Earlier content of the file is lost. A failure to open isn't reported: WriteLog then writes
// through Log alone.
void TCustomGraphBuilder::WriteLogTo(const QString& fileName)
{
    (void)OpenFile(log, fileName, QIODevice::WriteOnly | QIODevice::Truncate);
}

void TCustomGraphBuilder::WriteLog(const char* what, const QString& name, const Guid& classId, const QString& remark)
{
    Log(what, name, remark);
    if (log.isOpen()) {
        log.write((QLatin1String(what) + name + '[' + GuidText(classId) + ']' + remark + '\n').toUtf8());
        // Flushed line by line, so the entry for a filter has left the program's buffer before
        // that filter is created or run further.
        log.flush();
    }
}
