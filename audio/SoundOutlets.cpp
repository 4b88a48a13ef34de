#include "audio/SoundOutlets.h"

void TSoundOutlets::AddTap(const std::shared_ptr<const TSoundTap>& tap)
{
    std::lock_guard hold(lock);
    std::erase_if(taps, [](const auto& known) { return known.expired(); });
    taps.push_back(tap);
}

void TSoundOutlets::SetPlugins(const std::shared_ptr<IAudioDspPlugins>& newPlugins)
{
    std::lock_guard hold(lock);
    plugins = newPlugins;
}

std::shared_ptr<IAudioDspPlugins> TSoundOutlets::Plugins() const
{
    std::lock_guard hold(lock);
    return plugins.lock();
}

std::vector<std::shared_ptr<const TSoundTap>> TSoundOutlets::Taps(TSoundTap::TPlace place) const
{
    std::vector<std::shared_ptr<const TSoundTap>> found;
    std::lock_guard hold(lock);
    for (const auto& known : taps) {
        if (auto tap = known.lock(); tap && tap->Place == place)
            found.push_back(std::move(tap));
    }
    return found;
}

void TSoundOutlets::Feed(TSoundTap::TPlace place, const TSoundBlock& block, int64_t time) const
{
    for (const auto& tap : Taps(place))
        tap->Take(block, time);
}
