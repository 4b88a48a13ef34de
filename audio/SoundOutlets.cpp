/*
 * Hands passing sound to taps and keeps a short history for those that join late. Taps and
 * plug-ins are held by weak pointers, so they drop out when their owners let go. Feed and TakeBack
 * collect strong pointers under the lock, release it and only then call, so a callback may use
 * this object again without a deadlock.
 */
#include "audio/SoundOutlets.h"

#include "platform/graph/Time.h"

#include <algorithm>
#include <utility>

// The oldest block's memory is used again.
void TRecentSound::Keep(const TSoundBlock& block, int64_t position)
{
    constexpr size_t mostBlocks = 1024; // should the positions stand still
    // The oldest block goes only when the second oldest is already a second away, so a full second
    // remains. With half-second blocks at 0, 0.5 and 1, one at 1.5 replaces that at 0. The
    // distance is absolute, as positions can jump back.
    if (blocks.size() >= mostBlocks
        || (blocks.size() > 1 && std::abs(position - std::next(blocks.begin())->Position) >= second))
        blocks.splice(blocks.end(), blocks, blocks.begin());
    else
        blocks.emplace_back();
    blocks.back().Block.Assign(block.Format(), block.Bytes());
    blocks.back().Position = position;
}

void TRecentSound::Repeat(const TSoundTap& tap) const
{
    for (const auto& [block, position] : blocks) {
        // A block counts by its end, so one that began before the wanted position but reaches past
        // it is repeated whole.
        if (tap.Since && position + Time(block.Frames()) * second / block.Format().Rate > *tap.Since)
            tap.Take(block, position);
    }
}

void TSoundOutlets::AddTap(const std::shared_ptr<const TSoundTap>& tap)
{
    std::lock_guard hold(lock);
    // Expired taps are swept out here; elsewhere they are merely passed over.
    std::erase_if(taps, [](const auto& known) { return known.Tap.expired(); });
    taps.push_back({ tap, tap->Place });
}

void TSoundOutlets::SetPlugins(const std::shared_ptr<IAudioDspPlugins>& newPlugins)
{
    std::lock_guard hold(lock);
    plugins = newPlugins;
}

void TSoundOutlets::KeepUntil(int64_t position)
{
    std::lock_guard hold(lock);
    keptUntil = position;
}

std::shared_ptr<IAudioDspPlugins> TSoundOutlets::Plugins() const
{
    std::lock_guard hold(lock);
    return plugins.lock();
}

bool TSoundOutlets::IsTapped(TSoundTap::TPlace place) const
{
    std::lock_guard hold(lock);
    return std::ranges::any_of(taps, [&](const auto& known) { return known.Place == place && !known.Tap.expired(); });
}

void TSoundOutlets::Feed(TSoundTap::TPlace place, const TSoundBlock& block, int64_t time, const TRecentSound& before)
{
    std::vector<std::pair<std::shared_ptr<const TSoundTap>, bool>> found;
    std::unique_lock hold(lock);
    for (TKnownTap& known : taps) {
        // The mark is cleared under the lock, so a tap gets the history just once, ahead of its
        // first block.
        if (auto tap = known.Place == place ? known.Tap.lock() : nullptr)
            found.emplace_back(std::move(tap), std::exchange(known.IsNew, false));
    }
    hold.unlock();
    for (const auto& [tap, isNew] : found) {
        if (isNew)
            before.Repeat(*tap);
        tap->Take(block, time);
    }
}

void TSoundOutlets::TakeBack(int64_t from)
{
    std::vector<std::shared_ptr<const TSoundTap>> found;
    std::unique_lock hold(lock);
    // The kept position serves one flush: after KeepUntil(500), TakeBack(300) reports 500, and the
    // next call reports its own position again. It is used up even when no tap listens.
    from = std::exchange(keptUntil, {}).value_or(from);
    for (const TKnownTap& known : taps) {
        if (auto tap = known.Tap.lock(); tap && tap->TakeBack)
            found.push_back(std::move(tap));
    }
    hold.unlock();
    for (const auto& tap : found)
        tap->TakeBack(from);
}
