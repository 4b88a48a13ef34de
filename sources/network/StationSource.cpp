#include "sources/network/StationSource.h"

#include "demux/TrackTypes.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/ServerAnswer.h"
#include "platform/graph/FilterGraph.h"
#include "platform/text/FileName.h"

using namespace std::chrono_literals;

namespace {

// What must be in hand, between what is heard and what has been received.
constexpr Time toBegin = 2 * second;
constexpr Time toGoOn = 12 * second; // after it has run dry
constexpr Time isDry = 4 * second / 10;

MediaType TypeOf(const TMP3Sound& sound)
{
    TDemuxAudioTrack track;
    track.SetFormat(
        { mp3Codec, uint16_t(sound.Channels), uint32_t(sound.SampleRate), uint32_t(sound.BitRate / 8), 1, 0, 0 });
    return TypesOf(track).front();
}

// Those that send video, or other sound, have parsers of their own.
bool IsStation(const TServerAnswer& server)
{
    const auto place = ParseURL(NativeName(server.Url));
    const bool mayBeMP3 = server.Type.isEmpty() || server.Type == "audio/mpeg" || server.Type == "audio/mp3";
    return server.BitRate > 0 && server.Length == 0 && !server.IsText && mayBeMP3 && place && IsPlainHTTP(*place);
}

} // namespace

class TStationSource::TPin : public TThreadedPin {
public:
    explicit TPin(TStationSource& source)
        : TThreadedPin(source, "ShoucastPin")
        , source(source)
    {
    }

    std::vector<MediaType> Types() const override
    {
        std::lock_guard hold(source.lock);
        return { TypeOf(source.sound) };
    }

protected:
    void OnThreadStartPlay() override
    {
        hasBegun = false;
        DeliverNewSegment(0, 0, 1);
    }

    Result FillBuffer(Sample& sample, std::stop_token stop) override
    {
        constexpr auto lookAgain = 100ms;
        while (!source.station.WaitForNext(lookAgain, stop)) {
            if (stop.stop_requested())
                return S_OK;
            if (source.station.IsLost())
                return VFW_E_TIMEOUT;
            source.LookAtSupply();
        }
        const TMP3Frame frame = source.station.Take();
        const Time begin = Note(frame);
        sample.Reserve(size_t(frame.Data.size()));
        std::ranges::copy(std::as_bytes(std::span(frame.Data)), sample.Buffer().begin());
        sample.SetLength(size_t(frame.Data.size()));
        sample.start = frame.Start - begin;
        sample.stop = frame.Stop - begin;
        sample.syncPoint = true;
        return S_OK;
    }

private:
    Time Note(const TMP3Frame& frame)
    {
        std::unique_lock hold(source.lock);
        const bool isOther = frame.Sound.SampleRate != source.sound.SampleRate
            || frame.Sound.Channels != source.sound.Channels; // the station has changed its programme
        source.sound = frame.Sound;
        if (!std::exchange(hasBegun, true))
            source.begin = frame.Start;
        const Time begin = source.begin;
        const bool hasNewTitle = source.title != frame.Title && !frame.Title.isEmpty();
        if (hasNewTitle)
            source.title = frame.Title;
        hold.unlock();
        if (isOther)
            (void)ChangeType(TypeOf(frame.Sound));
        if (FilterGraph* graph = source.Graph(); graph && hasNewTitle)
            graph->Notify({ EC_TITLE_CHANGED });
        return begin;
    }

    TStationSource& source;
    bool hasBegun = false;
};

TStationSource::TStationSource(TFilterContext context)
    : TThreadedSource(CLSID_ShoutcastSource)
    , context(std::move(context))
    , enough(toBegin)
{
}

TStationSource::~TStationSource() = default;

Result TStationSource::Load(const QString& name, const MediaType*)
{
    address = name;
    station.OnArrival = [this] { LookAtSupply(); };
    if (!context.Server || !IsStation(*context.Server) || name.contains(u".NSV", Qt::CaseInsensitive)
        || !station.Connect(name))
        return E_FAIL;
    {
        const TMP3Frame* first = station.WaitForNext(0ms, {});
        std::lock_guard hold(lock);
        sound = first->Sound;
    }
    AddPin(std::make_unique<TPin>(*this));
    return S_OK;
}

// Between what is heard and what has been received. The graph holds the clock while that is too little.
void TStationSource::LookAtSupply()
{
    std::lock_guard speaks(speaking);
    FilterGraph* graph = Graph();
    {
        std::lock_guard hold(lock);
        const Time inHand = station.End() - begin - (graph ? graph->Position() : 0);
        const bool wasStarved = isStarved;
        if (!wasStarved && inHand <= isDry)
            enough = toGoOn;
        filled = int(std::clamp<Time>(inHand * 100 / enough, 0, 100));
        isStarved = !station.IsLost() && inHand < (wasStarved ? enough : isDry);
        if (wasStarved == isStarved)
            return;
    }
    if (graph)
        graph->LookAgain();
}

// The station goes on while the source leaves its graph, which then may end.
void TStationSource::JoinedGraph() { std::lock_guard nobodySpeaks(speaking); }

QString TStationSource::StreamTitle() const
{
    std::lock_guard hold(lock);
    return title;
}
