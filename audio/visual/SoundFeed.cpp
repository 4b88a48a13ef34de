#include "audio/visual/SoundFeed.h"

#include "audio/SoundOutlets.h"
#include "platform/sound/HeardSound.h"

TSoundFeed::TSoundFeed(std::shared_ptr<TSoundWindow> heard)
    : shared(new TShared { std::move(heard) })
{
}

void TSoundFeed::Listen(bool isWanted)
{
    constexpr Time tapIsDryAfter = 500 * millisecond;
    constexpr int longestBlock = 20'000; // frames; it reaches beyond the next heartbeat, even a late one
    if (!isWanted) {
        if (std::exchange(tap, nullptr))
            shared->Heard->FallSilent();
        return;
    }
    if (!tap && Outlets) {
        tap = std::make_shared<TSoundTap>(TSoundTap::WhenHeard, [shared = shared](const TSoundBlock& block, Time) {
            shared->Heard->Put(block);
            shared->TappedAt = MachineTime();
        });
        Outlets->AddTap(tap);
    }
    if (MachineTime() - shared->TappedAt > tapIsDryAfter) {
        const HeardSound mixed = SoundHeardNow(longestBlock);
        shared->Heard->Put({ { mixed.Rate, 2, br32BitFloat }, std::as_bytes(std::span(mixed.Samples)) });
    }
}
