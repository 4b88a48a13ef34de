/*
 * Finds an input plug-in that plays a name, starts it, and makes its sound a source in the graph.
 * The plug-in is already playing when the pin is made: its threads fill the buffers in `playing`,
 * and the pin's thread takes blocks from there and stamps them. A seek starts in ChangeStart,
 * where MoveTo empties the buffers and sends the plug-in to the new place, and ends in
 * OnThreadStartPlay, which lets blocks through again. Stopping the graph leaves the plug-in
 * playing; only StopPlugin ends it, and it must free the plug-in's threads first.
 */
#include "plugins/input/PlugInSoundSource.h"

#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "plugins/input/PlugInVideoSource.h"

#include <array>

using namespace std::chrono_literals;

namespace {

constexpr int fullVolume = 255;
constexpr auto soundPatience = 2s;     // with a plug-in whose title doesn't change
constexpr auto picturePatience = 50ms; // behind the sound
constexpr auto restPatience = 100ms;   // when all that was announced has come

// Titles by which plug-ins say that a server has failed them.
bool IsFailure(const QString& title)
{
    // These may stand anywhere in the title, so an honest one can match too. That is why Play asks
    // only when the plug-in knows no length.
    constexpr std::array signs { "error", "[unknown host", "[service unabl", "[MPEG", "[ICY 401", "404 Not Found",
        "ICY 400 Server", "[timed out" };
    return title.startsWith("[could not ")
        || std::ranges::any_of(signs, [&](const char* sign) { return title.contains(QLatin1String(sign)); });
}

// On the web some plug-ins are known to play what they don't list.
bool WinampUrlPluginRule(const TInputPlugIn& plugIn, const QString& name)
{
    const auto has = [&](const char* text) { return name.contains(QLatin1String(text), Qt::CaseInsensitive); };
    const bool isNsv = has(".NSV") || has(".NSA"), isOgg = has(".OGG");
    const QString own = plugIn.Name();
    return has("HTTP://")
        && ((own == u"IN_VORBIS" && isOgg) || (own == u"IN_MP3" && !isNsv && !isOgg) || (own == u"IN_NSV" && isNsv));
}

bool Plays(const TInputPlugIn& plugIn, const QString& name)
{
    if (plugIn.Name() == u"IN_DSHOW") // it would only ask the player's own filters
        return false;
    // A plug-in's list counts only for a file that exists; the other two ways also admit names
    // that are no files.
    return WinampUrlPluginRule(plugIn, name) || plugIn.Call(&In_Module::IsOurFile, TPlugInText(plugIn, name))
        || (plugIn.Lists(name) && FileExists(name));
}

struct TKind {
    const char* Sign;
    uint16_t Tag;
};
constexpr TKind kinds[] = { { ".OGG", 0x674F }, { ".MP3", 0x0055 }, { ".AAC", 0xAAC0 } };

} // namespace

// ---- the pin --------------------------------------------------------------------------------------

class TPlugInSoundSource::TPlugInSeekStream : public TSeekingPin {
public:
    TPlugInSeekStream(TPlugInSoundSource& source)
        : TSeekingPin(source, "Winamp Audio Source")
        , source(source)
        , sound(source.playing->Sound)
    {
        // Needs a plug-in that already plays, so the pin may be made only after Play has
        // succeeded.
        TakeLength();
    }

    std::vector<MediaType> Types() const override { return { *sound.Type() }; }

    // What has no end has no places either.
    Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) override
    {
        // S_FALSE is still a success: the caller isn't told of an error, but nothing moves.
        return Duration > 0 ? TSeekingPin::SetPositions(current, currentFlags, stop, stopFlags) : S_FALSE;
    }

private:
    Result ChangeStart() override
    {
        // The buffers have to be in their moving state before the base goes on, so that no block
        // of the old place is taken for the new one.
        source.MoveTo(Start);
        return TSeekingPin::ChangeStart();
    }

    void OnThreadStartPlay() override
    {
        // Sample times count from `segment`, so the first block after a seek starts near zero
        // again.
        segment = written = Start;
        restEnds.reset();
        source.playing->Pictures.SetEnded(false);
        // Ends what MoveTo began; without it Take would hand out nothing.
        sound.EndMove();
        TSeekingPin::OnThreadStartPlay();
    }

    Result FillBuffer(Sample& sample, std::stop_token stop) override
    {
        std::optional<TPlugInBlock> block;
        // Take may come back empty because the graph began or ceased to run, so length, end and
        // time limit are all worked out anew each round.
        while (!block) {
            if (Duration == 0 && TakeLength())
                filter.Graph()->Notify({ EC_LENGTH_CHANGED });
            // A plug-in that never opens its output would leave the pin without samples, so
            // silence stands in for it.
            if (!sound.IsOpen()) {
                sound.PutSilence();
                source.playing->LookAtTrial();
            }
            const auto left = TimeLeft();
            const bool isOver = sound.HasEnded();
            if (stop.stop_requested()) // it begins anew, and the pictures may do so first
                return S_FALSE;
            // Done before the stream ends, so that the length is what was really written and not
            // what was promised.
            if (isOver && Duration > 0)
                TakeEnd();
            if (isOver || sound.IsClosed() || (left && *left <= 0ns)) {
                source.playing->Pictures.SetEnded(true);
                return S_FALSE;
            }
            block = sound.Take(stop, left);
        }
        written = block->End;
        sample.Reserve(block->Bytes.size());
        std::ranges::copy(block->Bytes, sample.Buffer().begin());
        sample.SetLength(block->Bytes.size());
        sample.type = std::move(block->Type);
        // Place in the item becomes time in the stream: a block at 30 s, after a seek to 20 s, at
        // rate 2, starts at 5 s.
        sample.start = Time(double(block->Start - segment) / Rate);
        sample.stop = Time(double(block->End - segment) / Rate);
        sample.syncPoint = true;
        return S_OK;
    }

    // Some plug-ins know it only after a while.
    bool TakeLength()
    {
        // Zero stands for an unknown length everywhere in this pin, so a negative answer is raised
        // to it.
        Duration = Stop = std::max(source.playing->PlugIn->Call(&In_Module::GetLength), 0) * millisecond;
        return Duration > 0;
    }

    // The plug-in said that there was more.
    void TakeEnd()
    {
        Duration = Stop = written;
        filter.Graph()->Notify({ EC_LENGTH_CHANGED });
    }

    // For the next block; nothing: for as long as it takes, or until the graph runs.
    std::optional<std::chrono::nanoseconds> TimeLeft()
    {
        const Time length = Duration;
        if (length == 0) {
            // Starve is true only when the drought begins, so the graph is asked once and not in
            // every round.
            if (sound.Starve())
                filter.Graph()->LookAgain();
            return {};
        }
        if (written >= length + millisecond)
            return 0ns;
        if (written >= length) { // it was rounded, so a little may follow
            const auto now = std::chrono::steady_clock::now();
            // Set once and then kept, so further rounds don't prolong it: a look 40 ms later has
            // 60 ms left.
            restEnds = restEnds.value_or(now + restPatience);
            return *restEnds - now;
        }
        // While the clock stands, the time left can't be told, so there is no limit; Take returns
        // when the graph runs, and this is asked again. Then it is what the clock has still to go:
        // 10 s at rate 2 are 5 s, and the factor 100 turns units of Time into nanoseconds.
        if (filter.GetState() != State::Running)
            return {};
        // A plug-in that has less than it said is silent until then.
        return std::chrono::nanoseconds(int64_t(double(length - filter.Graph()->Position()) / Rate) * 100);
    }

    TPlugInSoundSource& source;
    TPlugInSound& sound;

    // Streaming thread.
    Time segment = 0, written = 0;
    std::optional<std::chrono::steady_clock::time_point> restEnds;
};

// ---- opening --------------------------------------------------------------------------------------

TPlugInSoundSource::TPlugInSoundSource(TPlugIns plugIns)
    : TThreadedSource(CLSID_PlugInSoundSource)
    , plugIns(std::move(plugIns))
{
}

// The plug-in may still be playing, as Stop doesn't end it.
TPlugInSoundSource::~TPlugInSoundSource() { StopPlugin(); }

Result TPlugInSoundSource::Load(const QString& name, const MediaType*)
{
    fileName = name;
    for (const auto& plugIn : plugIns) {
        if (ends.stop_requested())
            return E_ABORT;
        // Play cleans up after a plug-in that fails, so the next one can be tried.
        if (Plays(*plugIn, name) && Play(plugIn)) {
            AddPin(std::make_unique<TPlugInSeekStream>(*this));
            isLoaded = true;
            return S_OK;
        }
    }
    return VFW_E_NOT_FOUND;
}

bool TPlugInSoundSource::Play(const std::shared_ptr<const TInputPlugIn>& plugIn)
{
    const auto next = std::make_shared<TPlugInPlaying>(plugIn, fileName);
    if (!BeginPlugInSource(next, ends.get_token()))
        return false; // told to stop, or the one before doesn't end
    // Only now, after BeginPlugInSource has succeeded, because StopPlugin calls EndPlugInSource
    // for whatever is here.
    playing = next;
    playing->Sound.SetGraph(Graph());
    // Frees both sides when loading is called off. The callback holds `next` itself, and runs at
    // once if the stop was requested before.
    closes.emplace(ends.get_token(), [next] {
        next->Sound.Close();
        next->Pictures.Close();
    });
    const auto trial = std::make_shared<TPlugInTrial>(plugIn->Path);
    next->Trial = trial; // most have only begun when this returns
    // Zero means that the plug-in accepted, so anything that leaves this untouched counts as a
    // refusal.
    int refusal = 1;
    CallPlugIn([&] { refusal = plugIn->Module->Play(TPlugInText(*plugIn, fileName)); });
    hasBegun = refusal == 0;
    if (!hasBegun) {
        StopPlugin();
        return false;
    }
    // WaitForSound compares later titles with this one, so it must be there first.
    title = plugIn->GetFileInfo(fileName).Title;
    plugIn->Call(&In_Module::SetVolume, fullVolume);
    WaitForSound();
    // Asked again because the title may have changed during the wait, and the test for a failure
    // reads it.
    title = plugIn->GetFileInfo(fileName).Title;
    const bool hasLength = plugIn->Call(&In_Module::GetLength) > 0;
    if (ends.stop_requested() || (!hasLength && IsFailure(title))) {
        StopPlugin();
        return false;
    }
    return true;
}

// IN_MIDI is counted here whatever its module says. For these, nobody should wait for written
// sound.
bool TPlugInSoundSource::MakesOwnSound() const
{
    return !playing->PlugIn->Module->UsesOutputPlug || playing->PlugIn->Name() == u"IN_MIDI";
}

// While a plug-in reaches its server, its title says how far it is.
void TPlugInSoundSource::WaitForSound()
{
    if (MakesOwnSound()) {
        (void)playing->Sound.WaitUntilOpen(ends.get_token(), 10ms);
        return;
    }
    // Goes on as long as the title changes every two seconds. If it differs at 2 s and 4 s but not
    // at 6 s, the wait ends there, and Play carries on without an open sound.
    while (!playing->Sound.WaitUntilOpen(ends.get_token(), soundPatience) && !ends.stop_requested()) {
        const QString now = playing->PlugIn->GetFileInfo(fileName).Title;
        if (now == std::exchange(title, now))
            return;
    }
    (void)playing->Pictures.WaitUntilOpen(ends.get_token(), picturePatience);
}

std::shared_ptr<Filter> TPlugInSoundSource::PictureSource()
{
    // Null if no pictures were opened by now, which is why WaitForSound gives them a moment after
    // the sound.
    return playing->Pictures.Type() ? std::make_shared<TPlugInVideoSource>(playing) : nullptr;
}

Result TPlugInSoundSource::Info(int, Stream& stream)
{
    const auto sound = playing->Sound.Type();
    stream.type = TypeWith<WaveFormat>(MEDIATYPE_Audio, GUID_NULL);
    auto& stored = *stream.type.Edit<WaveFormat>();
    stored.nChannels = sound->As<WaveFormat>()->nChannels;
    for (const TKind& kind : kinds) {
        // The first sign found wins, as the tag is then no longer zero: a name with both .OGG and
        // .MP3 gets the tag of .OGG. Without a sign it stays zero.
        if (stored.wFormatTag == 0 && fileName.contains(QLatin1String(kind.Sign), Qt::CaseInsensitive))
            stored.wFormatTag = kind.Tag;
    }
    stream.isEnabled = true;
    stream.group = 1;
    stream.name = PlugInName();
    stream.language.clear();
    return S_OK;
}

void TPlugInSoundSource::ShowConfig()
{
    playing->PlugIn->ShowWindow(&In_Module::Config, playing->PlugIn->Module->hMainWindow);
}

// ---- playing --------------------------------------------------------------------------------------

void TPlugInSoundSource::JoinedGraph()
{
    // The source may join a graph after loading, when Play had none to pass on.
    if (playing)
        playing->Sound.SetGraph(Graph());
}

Result TPlugInSoundSource::Pause()
{
    // Read before the base changes the state. Coming from a stop, the plug-in isn't paused, as the
    // pin still needs its first blocks.
    const bool wasRunning = GetState() == State::Running;
    playing->Sound.SetRunning(false);
    const Result result = TThreadedSource::Pause();
    if (wasRunning)
        PausePlugIn();
    return result;
}

bool TPlugInSoundSource::IsPlugInPaused() const
{
    const TInputPlugIn& plugIn = *playing->PlugIn;
    // Our own note serves only for a plug-in that can't be asked.
    return plugIn.Module->IsPaused ? plugIn.Call(&In_Module::IsPaused) : isPaused;
}

// A plug-in that can't go on after a pause isn't paused.
void TPlugInSoundSource::SetPlugInPaused(bool pause)
{
    const TInputPlugIn& plugIn = *playing->PlugIn;
    if (!plugIn.Module->Pause || !plugIn.Module->UnPause || IsPlugInPaused() == pause)
        return;
    isPaused = pause;
    plugIn.Call(pause ? &In_Module::Pause : &In_Module::UnPause);
}

// Only when a person pauses. Around a seek the graph rests too, and needs what the plug-in writes.
void TPlugInSoundSource::PausePlugIn()
{
    if (Graph()->GetState() == State::Paused)
        SetPlugInPaused(true);
}

Result TPlugInSoundSource::Run(Time start)
{
    // Also calls off a pause that still waits for the buffer to fill: its command finds the weak
    // pointer expired and does nothing.
    pausesSoon.reset();
    SetPlugInPaused(false);
    const Result result = TThreadedSource::Run(start);
    playing->Sound.SetRunning(true);
    return result;
}

Result TPlugInSoundSource::Stop()
{
    // Null if no plug-in was started, or it has been stopped already.
    if (playing)
        playing->Sound.SetRunning(false);
    return TThreadedSource::Stop();
}

void TPlugInSoundSource::MoveTo(Time position)
{
    // Before the plug-in is sent there, since it may write for the new place before that call
    // returns, and those blocks must count from `position`.
    playing->Sound.BeginMove(position);
    playing->Pictures.Clear();
    // After a first seek in a pause the plug-in runs for a while, so asking it isn't enough:
    // `pausesSoon` tells a second seek that the pause still holds.
    const bool wasPaused = IsPlugInPaused() || pausesSoon;
    pausesSoon.reset();
    SetPlugInPaused(false);
    // In milliseconds, so finer parts are cut off: 1.5 s become 1500.
    playing->PlugIn->Call(&In_Module::SetOutputTime, int(position / millisecond));
    if (!wasPaused)
        return;
    // No written blocks can be expected from it, so a command that waits for them might never run.
    if (MakesOwnSound())
        return PausePlugIn();
    // The number means nothing; what counts is whether the pointer still lives when the command
    // runs.
    pausesSoon = std::make_shared<int>();
    // Both pointers are weak, so a waiting command neither keeps the source alive nor hides that
    // the pause was called off.
    playing->Sound.WhenFilled([weak = weak_from_this(), soon = std::weak_ptr(pausesSoon)](FilterGraph&) {
        const auto source = std::static_pointer_cast<TPlugInSoundSource>(weak.lock());
        if (!source || soon.expired()) // it runs again, or has moved on
            return;
        source->pausesSoon.reset();
        source->PausePlugIn();
    });
}

// The plug-in waits for its threads when it stops, so those must not wait here for anything.
void TPlugInSoundSource::StopPlugin()
{
    if (!playing)
        return;
    closes.reset();
    // From here no thread of the plug-in can reach the graph; one that is speaking to it is waited
    // for.
    playing->Sound.SetGraph(nullptr);
    playing->Sound.Close();
    playing->Pictures.Close();
    // Stop is called only for a plug-in that accepted Play, and only once.
    if (std::exchange(hasBegun, false))
        playing->PlugIn->Call(&In_Module::Stop);
    // Comes after Stop, when the plug-in has been told to end, and answers the BeginPlugInSource
    // in Play.
    EndPlugInSource(*playing);
    playing.reset();
}
