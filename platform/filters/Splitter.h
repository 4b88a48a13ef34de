// platform/filters/Splitter.h
// The machine's splitter: one output pin, with a thread of its own, for each stream that libavformat finds.
#pragma once

#include "platform/filters/Container.h"
#include "platform/filters/Orientation.h"
#include "platform/filters/SubtitlePackets.h"
#include "platform/graph/Filter.h"

#include <stop_token>
#include <thread>

inline constexpr Guid CLSID_MachineSplitter = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E10}"_guid;

class Splitter : public Filter,
                 public IMediaSeeking,
                 public IAMStreamSelect,
                 public IChapterList,
                 public IAttachedFonts,
                 public IBuffering {
public:
    Splitter();
    ~Splitter() override;
    Guid ClassId() const override { return CLSID_MachineSplitter; }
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
    std::vector<AttachedFont> Fonts() const override;

    bool IsStarved() const override { return isStarved; }
    int Filled() const override { return filled; }

private:
    class SourcePin : public InputPin {
    public:
        explicit SourcePin(Splitter& splitter);
        bool Accepts(const MediaType& type) const override;
        Result Connected() override;
        void Disconnected() override;
        Result Receive(SampleRef) override { return E_UNEXPECTED; } // this pin pulls
        Result EndOfStream() override { return S_OK; }

        std::shared_ptr<IAsyncReader> reader;

    private:
        Splitter& splitter;
    };

    class StreamPin : public OutputPin, public IOrientedPictures {
    public:
        StreamPin(Splitter& splitter, QString name, int stream, int group);
        std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;
        std::vector<MediaType> Types() const override;
        Orientation PictureOrientation() const override;
        std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered) override;

        const int group; // as IAMStreamSelect has them
        int stream;      // whose packets it delivers; changes only while nothing flows
        std::atomic<int> nextStream;

        // Guarded by the splitter's queueLock.
        std::deque<PacketPtr> queue; // a null one ends the stream
        bool hasEnded = false;

    private:
        Splitter& splitter;
    };

    Result Open();
    void Close();
    void Choose();
    void Start();
    void Halt();
    void ReadPackets(std::stop_token stop);
    void Deliver(StreamPin& pin, std::stop_token stop);
    bool DeliverPacket(StreamPin& pin, PacketPtr packet, bool isFirst);
    void Queue(PacketPtr packet);
    void QueueEnds();
    void Abort(Result why);
    bool HasHungryPin() const;
    bool HasDryPin(size_t packets) const;
    void SetStarved(bool starved);
    void NoteFilled();
    void NoteEnd(const AVPacket& packet);
    void LookAtLength();
    std::vector<StreamPin*> Flowing() const;
    MediaType TypeOfStream(int stream) const;
    void NoteTracks();

    SourcePin input;
    std::vector<std::unique_ptr<StreamPin>> pins;
    std::vector<std::unique_ptr<StreamPin>> retired; // a pin lives as long as its filter

    // Fixed while anything flows.
    std::unique_ptr<Container> container;
    EarlierSubtitles earlierSubtitles;
    Time segment = 0;
    Time stopAt = 0; // 0: the end
    double rate = 1;
    std::vector<StreamPin*> flowing;

    // The streams that can be chosen, for menus, which never wait for a seek.
    struct Track {
        int stream = 0;
        Stream about;
    };
    mutable std::mutex trackLock;
    std::vector<Track> tracks; // guarded by trackLock, as the next
    std::vector<Chapter> chapters;

    // Any thread.
    std::atomic<Time> duration { 0 };
    std::atomic<Time> position { 0 };
    std::atomic<double> nextRate { 1 };

    // The reading thread.
    int64_t lengthAtStart = 0; // in bytes, when the duration was worked out
    Time durationAtStart = 0;
    bool hasHadPacket = false;
    Time lastEnd = 0; // of what was read, in media time

    mutable std::mutex queueLock;
    std::condition_variable_any queueChanged;
    std::condition_variable_any
        subtitlesCame;      // a film may have dozens of these streams, which other packets don't wake
    size_t queuedBytes = 0; // guarded by queueLock, as the next
    std::optional<std::chrono::steady_clock::time_point> readingSince; // the reader has been asked and hasn't answered
    std::atomic<bool> isStarved { false };
    std::atomic<int> filled { 0 };

    std::jthread reading;
    std::vector<std::jthread> delivering;
};
