#include "engine/SoundTracks.h"

#include "audio/SoundBlock.h"
#include "audio/switchers/SoundSwitcher.h"
#include "engine/renderers/SoundPath.h"
#include "engine/renderers/Wiring.h"
#include "platform/filters/SoundDecoder.h"
#include "platform/filters/SplitterEvents.h"

namespace {

constexpr int soundGroup = 1;

// Up from a pin, to where the sound comes out of a splitter, a switcher or a source.
OutputPin* OriginOf(const InputPin& input)
{
    OutputPin* from = input.Peer();
    while (from && !Query<IAMStreamSelect>(&from->filter)) {
        OutputPin* above = Above(from->filter);
        if (!above || above->Type().major != MEDIATYPE_Audio)
            break;
        from = above;
    }
    return from;
}

bool CarriesSound(const OutputPin* pin) { return pin->IsConnected() && pin->Type().major == MEDIATYPE_Audio; }

// Those that a splitter can send through this pin; else `whole` is the only one.
void AddTracks(OutputPin* origin, TSoundTrack whole, std::vector<TSoundTrack>& tracks)
{
    const auto streams = origin ? Query<IAMStreamSelect>(&origin->filter) : nullptr;
    const bool sharesPin = streams && std::ranges::count_if(OutputsOf(origin->filter), CarriesSound) == 1;
    const size_t before = tracks.size();
    for (int i = 0; sharesPin && i < streams->Count(); i++) {
        IAMStreamSelect::Stream stream;
        if (streams->Info(i, stream) != S_OK || stream.group != soundGroup)
            continue;
        TSoundTrack& track = tracks.emplace_back(whole);
        track.Name = stream.name;
        track.Language = stream.language;
        track.Flags = stream.flags;
        track.IsChosen &= stream.isEnabled;
        track.BeginsLater = stream.isNamedLater; // and none of it was read at the start
        track.Splitter = origin->filter.shared_from_this();
        track.Stream = i;
    }
    if (tracks.size() == before)
        tracks.push_back(whole);
    // A file's only track is better known by that file than by its number.
    const bool hasTitle = !tracks.back().Name.isEmpty() && !tracks.back().Name.startsWith(u"Audio ");
    if (tracks.size() == before + 1 && !hasTitle && !whole.Name.isEmpty())
        tracks.back().Name = whole.Name;
    tracks[before].IsFirstOfFile = true;
}

Result Enable(const std::shared_ptr<Filter>& chooser, int index)
{
    const auto streams = Query<IAMStreamSelect>(chooser);
    IAMStreamSelect::Stream stream;
    return streams && streams->Info(index, stream) == S_OK && !stream.isEnabled ? streams->Enable(index) : S_OK;
}

// The machine's decoder takes every track, but knows nothing of speakers and receivers. Another codec may have a better
// one. Plain sound needs none.
bool HasStandIn(Filter& splitter, int index)
{
    const auto streams = Query<IAMStreamSelect>(&splitter);
    const auto outputs = OutputsOf(splitter);
    const auto playing = std::ranges::find_if(outputs, CarriesSound);
    IAMStreamSelect::Stream stream;
    return streams && playing != outputs.end() && streams->Info(index, stream) == S_OK && !stream.isEnabled
        && (*playing)->Peer()->filter.ClassId() == CLSID_MachineSoundDecoder
        && (*playing)->Type().subtype != stream.type.subtype && !SoundFormatOf(stream.type);
}

// The splitter has a free pin for each track that doesn't play.
bool WireAnew(FilterGraph& graph, Filter& splitter, int index)
{
    const auto streams = Query<IAMStreamSelect>(&splitter);
    IAMStreamSelect::Stream stream;
    if (streams->Info(index, stream) != S_OK)
        return false;
    const auto outputs = OutputsOf(splitter);
    const auto old = std::ranges::find_if(outputs, CarriesSound);
    const auto fresh = std::ranges::find_if(outputs, [&](OutputPin* pin) { return pin->Accepts(stream.type); });
    if (old == outputs.end() || fresh == outputs.end())
        return false;
    const State before = splitter.GetState() == State::Stopped ? State::Stopped : graph.GetState();
    if (before != State::Stopped)
        (void)graph.Stop();
    const bool isWired = TSoundPath::ReplaceSource(graph, **old, **fresh);
    if (isWired)
        (void)streams->Enable(index);
    Resume(graph, before);
    return isWired;
}

bool PlayStream(FilterGraph& graph, const std::shared_ptr<Filter>& splitter, int index)
{
    if (splitter && HasStandIn(*splitter, index) && WireAnew(graph, *splitter, index))
        return true;
    return Enable(splitter, index) != VFW_E_TYPE_NOT_ACCEPTED || WireAnew(graph, *splitter, index);
}

} // namespace

std::vector<std::vector<std::shared_ptr<Filter>>> SoundBranches(const FilterGraph& graph)
{
    std::vector<const OutputPin*> origins;
    std::vector<std::vector<std::shared_ptr<Filter>>> branches;
    for (const auto& filter : graph.Filters()) {
        const auto inputs = Query<IRenderer>(filter) ? InputsOf(*filter) : std::vector<InputPin*>();
        const OutputPin* origin = inputs.empty() ? nullptr : OriginOf(*inputs.front());
        if (!origin || !CarriesSound(origin))
            continue;
        const auto branch = size_t(std::ranges::find(origins, origin) - origins.begin());
        if (branch == origins.size()) {
            origins.push_back(origin);
            branches.emplace_back();
        }
        branches[branch].push_back(filter);
    }
    return branches;
}

std::vector<TSoundTrack> SoundTracks(const FilterGraph& graph, size_t heardBranch)
{
    const auto filters = graph.Filters(); // they stay, should the graph be wired anew meanwhile
    const auto branches = SoundBranches(graph);
    std::vector<TSoundTrack> tracks;
    for (size_t branch = 0; branch < branches.size(); branch++) {
        TSoundTrack whole;
        whole.Branch = branch;
        whole.IsChosen = branch == heardBranch;
        OutputPin* origin = OriginOf(*InputsOf(*branches[branch].front()).front());
        const auto switcher = origin ? Query<TSoundSwitcher>(&origin->filter) : nullptr;
        if (!switcher) {
            if (branches.size() > 1)
                whole.Name = QStringLiteral("Audio Stream %1").arg(branch);
            AddTracks(origin, whole, tracks);
            continue;
        }
        whole.Switcher = switcher;
        for (const InputPin* input : switcher->Streams()) {
            IAMStreamSelect::Stream stream;
            (void)switcher->Info(whole.Input, stream);
            whole.Name = stream.name;
            whole.IsChosen = branch == heardBranch && stream.isEnabled;
            AddTracks(OriginOf(*input), whole, tracks);
            whole.Input++;
        }
    }
    return tracks;
}

int PlaceInLanguage(const std::vector<TSoundTrack>& tracks, int number)
{
    const auto end = tracks.begin() + number;
    return int(std::count_if(tracks.begin(), end, [&](const auto& each) { return each.Language == end->Language; }));
}

// On the graph's thread, where nothing is wired anew meanwhile.
void ChooseSoundTrack(FilterGraph& graph, const TSoundTrack& track)
{
    graph.Later([track](FilterGraph& graph) {
        if (PlayStream(graph, track.Splitter, track.Stream))
            (void)Enable(track.Switcher, track.Input);
        else
            graph.Notify({ EC_STREAM_ERROR_STILLPLAYING });
    });
}
