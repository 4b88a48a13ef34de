// Takes a broadcast apart while it comes. Another programme or channel may follow at any time: the pins stay, and their
// packets are of other types from then on.
#pragma once

#include "platform/devices/LiveSource.h"
#include "platform/devices/StreamClock.h"
#include "platform/graph/Roles.h"

inline constexpr Guid CLSID_MPEG2Demultiplexer = "{AFB6C280-2C41-11D3-8A60-0000F81E0E4A}"_guid;

class StreamDemultiplexer : public LiveSource, public IAMStreamSelect {
public:
    StreamDemultiplexer();
    ~StreamDemultiplexer() override;
    Guid ClassId() const override { return CLSID_MPEG2Demultiplexer; }
    std::vector<Pin*> Pins() override;
    InputPin& Input() { return input; }

    // What comes, on any thread. `isAnew`: it doesn't belong to what came before. Never waits.
    void Take(std::span<const std::byte> bytes, bool isAnew);

    // Makes the pins. For the builder, while nothing flows: `feed` brings more, and answers false when nobody should
    // wait any longer. Then the pins have the usual types, until something comes.
    void Identify(const std::function<bool()>& feed);
    LivePin* Sound() const { return sound; }
    bool HasPicture() const { return hasPicture; } // no: what came last is radio

    // The streams are the sounds that come with the picture: one can choose.
    int Count() override;
    Result Info(int index, Stream& stream) override;
    Result Enable(int index) override;

private:
    class StreamInput : public InputPin {
    public:
        explicit StreamInput(StreamDemultiplexer& demultiplexer);
        bool Accepts(const MediaType& type) const override;
        Result Receive(SampleRef sample) override;
        Result EndOfStream() override { return S_OK; }

    private:
        StreamDemultiplexer& demultiplexer;
    };

    void Capture(std::stop_token stop) override;
    bool Open();
    void Close();
    int ReadBytes(std::span<uint8_t> to);
    void ChooseTracks();
    void Send(PacketPtr packet);

    StreamInput input;
    LivePin *pictures = nullptr, *sound = nullptr; // fixed once identified

    // What waits to be taken apart.
    std::mutex byteLock;
    std::condition_variable_any bytesCame;
    std::vector<std::byte> bytes; // guarded by byteLock, as the next
    size_t taken = 0;             // of them
    StreamClock clock;
    int broadcast = 0; // goes up when another begins

    // Only the thread that takes it apart uses these.
    std::function<bool()> wait; // for more; false: not now
    int openBroadcast = 0;
    AVFormatContext* container = nullptr;
    AVIOContext* reader = nullptr;
    int pictureStream = -1, soundStream = -1;
    bool isNewPicture = false, isNewSound = false; // the next one has nothing to do with the one before

    std::mutex trackLock;
    std::vector<Stream> tracks; // guarded by trackLock; by their number in the container
    std::atomic<int> wantedSound { -1 };
    std::atomic<bool> hasPicture { true };
};
