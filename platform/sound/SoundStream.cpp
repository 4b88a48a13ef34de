#include "platform/sound/SoundStream.h"

#include "platform/sound/BurstStream.h"
#include "platform/sound/HeardSound.h"
#include "platform/sound/Mixer.h"

#include <map>

namespace {

// Without a name it is the sound server's default device, which may be any of them.
bool MayBeTheSame(const QString& one, const QString& other)
{
    constexpr QStringView pulse = u"pulse:";
    return one == other || (one.isEmpty() && other.startsWith(pulse)) || (other.isEmpty() && one.startsWith(pulse));
}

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

    void Close(const QString& wanted)
    {
        std::vector<Mixer*> inTheWay;
        {
            std::lock_guard hold(lock);
            for (const auto& [device, mixer] : mixers) {
                if (MayBeTheSame(device, wanted))
                    inTheWay.push_back(mixer.get());
            }
        }
        for (Mixer* mixer : inTheWay)
            mixer->Close();
    }

private:
    std::mutex lock;
    std::map<QString, std::unique_ptr<Mixer>> mixers;
};

// Who has a device alone.
class BurstStreams {
public:
    void Keep(const QString& device, std::shared_ptr<BurstStream> stream)
    {
        std::lock_guard hold(lock);
        streams[device] = std::move(stream);
    }

    void Close(const QString& wanted)
    {
        std::vector<std::shared_ptr<BurstStream>> closed;
        {
            std::lock_guard hold(lock);
            std::erase_if(streams, [&](auto& each) {
                const bool isInTheWay = MayBeTheSame(each.first, wanted);
                if (isInTheWay)
                    closed.push_back(std::move(each.second));
                return isInTheWay;
            });
        }
        for (const auto& stream : closed)
            stream->Close();
    }

    std::vector<std::shared_ptr<BurstStream>> All()
    {
        std::lock_guard hold(lock);
        std::vector<std::shared_ptr<BurstStream>> all;
        for (const auto& [device, stream] : streams)
            all.push_back(stream);
        return all;
    }

private:
    std::mutex lock;
    std::map<QString, std::shared_ptr<BurstStream>> streams;
};

BurstStreams& TheBursts()
{
    static BurstStreams streams;
    return streams;
}

Mixers& TheMixers()
{
    HeardSounds(); // made first, it outlives the mixers that write into it
    static Mixers mixers;
    return mixers;
}

} // namespace

std::shared_ptr<SoundStream> SoundStream::Open(
    const QString& device, const SoundFormat& format, Result& result, bool mayStandIn)
{
    TheBursts().Close(device);
    if (format.IsCompressed()) {
        TheMixers().Close(device);
        auto bursts = std::make_shared<BurstStream>(device, format);
        TheBursts().Keep(device, bursts);
        result = S_OK;
        BurstStream* const itself = bursts.get();
        return { itself, [bursts = std::move(bursts)](SoundStream*) { bursts->Abandon(); } };
    }
    auto stream = std::make_shared<MixedStream>(format);
    result = stream->IsUsable() ? S_OK : E_FAIL;
    if (!stream->IsUsable())
        return nullptr;
    TheMixers().For(device).Add(stream, mayStandIn);
    MixedStream* const itself = stream.get();
    return { itself, [stream = std::move(stream)](SoundStream*) { stream->Abandon(); } };
}

void CloseSoundDevice(const QString& device)
{
    TheBursts().Close(device);
    TheMixers().Close(device);
}

void SettleSound()
{
    for (Mixer* mixer : TheMixers().All())
        mixer->Settle();
    for (const auto& stream : TheBursts().All())
        stream->Settle();
}
