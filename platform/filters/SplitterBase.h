// What every splitter does once it can read packets: one thread reads ahead, and each stream has an output pin with a
// queue and a thread of its own. It seeks, lets one choose tracks, and holds the film while its source is dry.
#pragma once

#include "platform/filters/Orientation.h"
#include "platform/filters/TimeCheck.h"
#include "platform/graph/Filter.h"
#include "platform/graph/Roles.h"

#include <deque>
#include <stop_token>
#include <thread>

int64_t FreshLengthOf(IAsyncReader& reader);  // it looks behind the end that it knows; may wait
int64_t ArrivedInOrder(IAsyncReader& reader); // as IAMOpenProgress has it; without a limit where all can be had
int64_t ReadyAhead(IAsyncReader& reader);  // bytes without a gap behind what was read last; INT64_MAX: all are at hand
bool IsArriving(IAsyncReader& reader);     // still, from a server
bool IsBeingWritten(IAsyncReader* reader); // by another program
void PassOverSpots(IAsyncReader& reader);  // that can't be read, as IReadsFile has it

class SplitterBase : public Filter,
                     public IMediaSeeking,
                     public IAMStreamSelect,
                     public IChapterList,
                     public IBuffering {
public:
    ~SplitterBase() override;
    std::vector<Pin*> Pins() override;
    InputPin& Input() { return input; }

    Result Pause() override;
    Result Stop() override;

    uint32_t Capabilities() override;
    Result GetDuration(Time& duration) override;
    Result GetStopPosition(Time& stop) override;
    Result GetPositions(Time& current, Time& stop) override;
    Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) override;
    Result SetRate(double rate) override;
    Result GetRate(double& rate) override;

    // Another track comes out of the connected pin of its kind.
    int Count() override;
    Result Info(int index, Stream& stream) override;
    Result Enable(int index) override;

    std::vector<Chapter> Chapters() const override;

    bool IsStarved() const override { return isStarved; }
    int Filled() const override { return filled; }

    // Subtitles come as they are read, hardly before their picture, and after a seek with few of those before its
    // place. Who needs more says so, from any thread.
    void ReadAhead(Time by);
    void LookBack(Time by);                                                          // the film goes on where it is
    Time LookedBack() const { return subtitlesUnderWay > 0 ? 0 : Time(lookedBack); } // by then; 0: it is still looking
    struct Span {
        Time from = 0, to = 0; // in media time
    };
    Span SubtitlesAround(Time place) const; // all of these have been given

protected:
    SplitterBase();

    static constexpr int pictureGroup = 0, soundGroup = 1, subtitleGroup = 2; // as IAMStreamSelect has them

    using Packet = FilmPacket;

    struct Track {
        int stream = 0;
        Stream about;
        std::vector<int> programmes = {}; // of a recording of several; empty: it belongs to all
    };
    static bool ShareProgramme(const Track& one, const Track& other);

    // For Open.
    void AddPin(const QString& name, int stream, int group);
    void SetContents(std::vector<Track> tracks, std::vector<Chapter> chapters);
    void RemovePins();
    std::atomic<Time> duration { 0 };
    void ChangeDuration(Time length); // while it plays

    // From the next seek on that stream plays, if the pin of its kind can.
    void ChangeTo(int stream);

    void Halt(); // ends the threads, so the destructor of who derives calls it

    // The file. Called while nothing flows.
    virtual bool AcceptsInput(const MediaType& type) const;
    virtual Result Open(std::shared_ptr<IAsyncReader> reader) = 0; // the input was connected
    virtual void Close() = 0;
    virtual std::vector<MediaType> TypesOfStream(int stream) const = 0; // also while it flows, as the next two
    virtual Orientation OrientationOfStream(int /*stream*/) const { return {}; }
    virtual bool CanSeek() const = 0;
    virtual IAsyncReader* Reader() const { return nullptr; }    // whose bytes Read takes; null: none does
    virtual Packet CoverOf(int /*stream*/) const { return {}; } // a picture that comes with the file, not as a packet
    virtual void Select(const std::vector<int>& streams) = 0;   // packets of others are left out

    // To the last key frame at or before the target, or forward to the next. `earlier`: the subtitles that may still
    // be running there. Answers the key frame's time, if it is known.
    virtual std::optional<Time> Seek(Time target, bool forward, std::vector<Packet>& earlier) = 0;
    virtual Time Earliest() const { return 0; }   // target
    virtual bool HasCome() const { return true; } // the target. Else the film goes on from that key frame.

    // Those two have brought all subtitles from there on, in media time.
    Time subtitlesFrom = 0;
    static constexpr Time usuallyBefore = 10 * second;                       // where they still run, most began
    Time LooksBack() const { return std::max(usuallyBefore, soughtBefore); } // for them
    bool AreMoreWanted() const { return soughtBefore > 0; }

    // Seek sets it where finding those subtitles takes long. Then the reading thread asks for them whenever there is
    // enough of the film. Nothing: it has given way to the film, and goes on with the next call.
    std::atomic<bool> readsEarlier { false };
    virtual std::optional<std::vector<Packet>> ReadEarlier() { return {}; }
    bool MayReadEarlier();

    // The reading thread.
    virtual Packet Read() = 0;
    virtual bool LookForMore(Time lastEnd) = 0; // after the end, when a queue is about to run dry: Read has more now
    virtual bool IsLive() const { return false; }
    virtual bool HasFailed() const { return false; } // so Read gave nothing, though there is more
    virtual Time ReadsAhead() const { return 0; }    // beyond what a disk needs

    // Any thread: until it is taken back, Read gives nothing instead of waiting.
    virtual void InterruptReading(bool interrupted) = 0;

private:
    class SourcePin : public InputPin {
    public:
        explicit SourcePin(SplitterBase& splitter);
        bool Accepts(const MediaType& type) const override { return splitter.AcceptsInput(type); }
        Result Connected() override;
        void Disconnected() override;
        Result Receive(SampleRef) override { return E_UNEXPECTED; } // this pin pulls
        Result EndOfStream() override { return S_OK; }

    private:
        SplitterBase& splitter;
    };

    class StreamPin : public OutputPin, public IOrientedPictures {
    public:
        StreamPin(SplitterBase& splitter, QString name, int stream, int group);
        std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;
        std::vector<MediaType> Types() const override { return splitter.TypesOfStream(stream); }
        Orientation PictureOrientation() const override { return splitter.OrientationOfStream(stream); }
        std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered) override;
        Result ChangeToOneOf(const std::vector<MediaType>& types);
        void Lateness(Time by) override;

        const int group;
        const int ownStream;
        int stream; // whose packets it delivers; changes only while nothing flows
        std::atomic<int> nextStream;

        // What played before, until a packet of `stream` was taken. The pin's thread has it while anything flows.
        std::optional<int> former;

        // In stream time. The pin's thread, but for pictures their renderer says what has come.
        std::atomic<Time> suppliedTo { 0 }; // the end of the last sound, or when the last picture is due
        Time lastStart = 0, packetLength = 0;
        bool hasPlenty = false; // of sound, since the film last went on
        Time leftOut = 0;       // before its last packet

        // Guarded by the splitter's queueLock.
        std::deque<Packet> queue;
        Time queuedTo = 0; // in media time, also when it has been taken from there
        bool hasEnded = false;

    private:
        SplitterBase& splitter;
    };

    Result Play(int index);
    void Choose();
    void Start();
    void ReadPackets(std::stop_token stop);
    void Deliver(StreamPin& pin, std::stop_token stop);
    void CatchUp(StreamPin& pin, Packet& next);
    bool DeliverPacket(StreamPin& pin, Packet packet, bool isFirst);
    void QueueRead(Packet packet);
    void QueueChecked(std::vector<Packet> packets);
    void Queue(Packet packet);
    void QueueEarlier();
    void QueueLater();
    bool IsLaterDue();
    bool WaitForMore(std::stop_token stop);
    void GoAsFarAsPossible();
    void QueueEnds();
    void GoBack(StreamPin& pin);
    void Abort(Result why);
    bool HasHungryPin(double plenty = 1) const;
    bool HasDryPin(size_t packets) const;
    bool RunsDry(const StreamPin& pin) const;
    bool IsFarBehind(const StreamPin& pin) const;
    void SetStarved(bool starved);
    void NoteFilled();
    static Time LengthOf(const StreamPin& pin); // of its queue
    Time StreamTimeNow() const;
    void NoteEnd(const Packet& packet);
    static void Join(std::vector<Span>& spans, Span more);
    Span SinceSeek() const;
    StreamPin* PinOf(const Packet& packet) const;

    SourcePin input;
    std::vector<std::unique_ptr<StreamPin>> pins;
    std::vector<std::unique_ptr<StreamPin>> retired; // a pin lives as long as its filter

    // Fixed while anything flows.
    Time soughtBefore = 0; // how much further than usual the last seek looks for subtitles
    Time segment = 0;
    Time stopAt = 0; // 0: the end
    double rate = 1;
    Time readsAhead = 0;
    std::vector<StreamPin*> flowing;

    // The streams that can be chosen, for menus, which never wait for a seek.
    mutable std::mutex trackLock;
    std::vector<Track> tracks; // guarded by trackLock, as the next
    std::vector<Chapter> chapters;

    // Any thread.
    std::atomic<Time> position { 0 };
    std::atomic<double> nextRate { 1 };
    std::atomic<Time> subtitlesAhead { 0 }, subtitlesBefore { 0 }, lookedBack { 0 };
    std::atomic<Time> lastEnd { 0 };              // of what was read, in media time
    std::atomic<int64_t> subtitlesUnderWay { 0 }; // read, and not given yet

    // The reading thread.
    TimeCheck timeCheck;
    std::vector<Packet> laterSubtitles; // wait for the earlier ones, but not beyond their time
    bool hasHadPacket = false;
    bool hasGrown = false, isMeasured = false; // the length: by what was read
    std::optional<Time> missed;                // the asked-for place, which wasn't there yet when the file was opened

    mutable std::mutex queueLock;
    std::condition_variable_any queueChanged;
    std::condition_variable_any subtitlesCame; // a film may have dozens of these, which other packets don't wake
    std::vector<Span> subtitlesRead;           // guarded by queueLock, as the next; by earlier seeks, in no order
    Time readFrom = 0;                         // by the last one, to lastEnd
    size_t queuedBytes = 0;
    std::optional<std::chrono::steady_clock::time_point> readingSince; // the reader has been asked and hasn't answered
    int dryTimes = 0;                                                  // while it played, since the last seek
    std::atomic<bool> isStarved { false };
    std::atomic<int> filled { 0 };

    std::jthread reading;
    std::vector<std::jthread> delivering;
};
