#include "platform/sound/SoundStream.h"

#include "platform/sound/HeardSound.h"
#include "platform/sound/Mixer.h"

#include <map>

namespace {

// One mixer for each device that was ever used.
class Mixers {
public:
    Mixer& For(const QString& device)
    {
        std::lock_guard hold(lock);
        auto& mixer = mixers[device];
        if (!mixer)
            mixer = std::make_unique<Mixer>(device);
        return *mixer;
    }

    std::vector<Mixer*> All()
    {
        std::lock_guard hold(lock);
        std::vector<Mixer*> all;
        for (const auto& [device, mixer] : mixers)
            all.push_back(mixer.get());
        return all;
    }

private:
    std::mutex lock;
    std::map<QString, std::unique_ptr<Mixer>> mixers;
};

Mixers& TheMixers()
{
    HeardSounds(); // made first, it outlives the mixers that write into it
    static Mixers mixers;
    return mixers;
}

} // namespace

std::shared_ptr<SoundStream> SoundStream::Open(const QString& device, const SoundFormat& format, Result& result)
{
    auto stream = std::make_shared<MixedStream>(format);
    result = stream->IsUsable() ? S_OK : E_FAIL;
    if (!stream->IsUsable())
        return nullptr;
    TheMixers().For(device).Add(stream);
    MixedStream* const itself = stream.get();
    return { itself, [stream = std::move(stream)](SoundStream*) { stream->Abandon(); } };
}

void CloseSoundDevice(const QString& device) { TheMixers().For(device).Close(); }

void SettleSound()
{
    for (Mixer* mixer : TheMixers().All())
        mixer->Settle();
}
