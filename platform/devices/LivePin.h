// An output whose packets come when they want. They can't wait: each is seen or heard a fixed time after it came, and
// what nobody takes in time is dropped, so the delay never grows. Only a device may ask for more of it, see DelayLive.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/Filter.h"

#include <deque>
#include <stop_token>
#include <thread>

// The bytes of a packet, without a copy.
std::span<const std::byte> BytesOf(Sample& sample);

class LivePin : public OutputPin {
public:
    LivePin(Filter& filter, QString name, std::vector<MediaType> types);
    std::vector<MediaType> Types() const override;
    std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered) override;

    void SetTypes(std::vector<MediaType> types); // of the packets that follow

    // Its times are counts of 100 ns on the machine's clock: when it is to be seen or heard. One that no other needs
    // is AV_PKT_FLAG_DISPOSABLE. `isAnew`: it doesn't belong to what came before. Never waits.
    void Put(PacketPtr packet, bool isAnew = false);
    void PutEnd(); // nothing will come for now, so nobody must wait for it

    // While the filter isn't stopped.
    void Start();
    void Halt();

private:
    using SharedTypes = std::shared_ptr<const std::vector<MediaType>>;
    struct Piece {
        PacketPtr packet; // null: the end, for now
        SharedTypes types;
        bool isAnew = false;
    };
    Time Now() const; // on the clock of the packets' times
    void DropLate();
    void Work(std::stop_token stop);
    bool DeliverPiece(Piece piece);
    Time ZeroFor(Time due);

    mutable std::mutex queueLock;
    std::condition_variable_any came;
    std::deque<Piece> queue; // guarded by queueLock, as the next
    SharedTypes types;
    bool needsKey = true; // something was dropped that the next ones build on
    bool isCut = false;   // and the one that begins anew was among it

    // Delivery thread only.
    SharedTypes sentTypes;
    std::optional<Time> firstDue; // since the graph stands still

    std::jthread delivering;
};
