#include "platform/sound/SoundDevices.h"

#include "platform/sound/SoundServer.h"

#include <alsa/asoundlib.h>

#include <condition_variable>
#include <map>
#include <set>
#include <thread>

namespace {

using RealClock = std::chrono::steady_clock;

constexpr auto stillFresh = std::chrono::seconds(1);

// Keeps the server's answers, and has a thread that fetches them.
class MachineSound {
public:
    std::vector<SoundDevice> Devices(bool waits)
    {
        std::unique_lock hold(lock);
        if (IsDue(devicesAsked)) {
            errands.listsDevices = true;
            changed.notify_all();
        }
        changed.wait(hold, [&] { return !waits || !devices.empty(); });
        return devices;
    }

    std::optional<int> Volume(SoundLine line)
    {
        std::lock_guard hold(lock);
        if (IsDue(lines[line].asked)) {
            errands.toRead.insert(line);
            changed.notify_all();
        }
        return lines[line].volume;
    }

    void SetVolume(SoundLine line, int percent, const QString& device)
    {
        std::lock_guard hold(lock);
        errands.toSet[line] = { percent, device };
        lines[line].volume = percent;
        changed.notify_all();
    }

private:
    struct Errands {
        bool listsDevices = false;
        std::map<SoundLine, std::pair<int, QString>> toSet; // percent and device
        std::set<SoundLine> toRead;
        bool operator==(const Errands&) const = default;
    };
    struct Line {
        std::optional<int> volume;
        std::optional<RealClock::time_point> asked;
    };

    static bool IsDue(std::optional<RealClock::time_point>& asked)
    {
        const bool isDue = !asked || RealClock::now() - *asked >= stillFresh;
        if (isDue)
            asked = RealClock::now();
        return isDue;
    }

    void Work(std::stop_token stop)
    {
        std::unique_lock hold(lock);
        while (changed.wait(hold, stop, [&] { return errands != Errands(); }) && !stop.stop_requested()) {
            const Errands now = std::exchange(errands, {});
            hold.unlock();
            Run(now, stop);
            hold.lock();
        }
    }

    void Run(const Errands& now, std::stop_token stop)
    {
        SoundServer server(std::move(stop));
        for (const auto& [line, wanted] : now.toSet)
            server.SetVolume(line, wanted.first, wanted.second);
        for (const SoundLine line : now.toRead) {
            const auto volume = server.Volume(line);
            std::lock_guard hold(lock);
            if (!errands.toSet.contains(line))
                lines[line].volume = volume;
        }
        if (!now.listsDevices)
            return;
        std::vector<SoundDevice> found = server.Sinks();
        if (found.empty())
            found = SoundCards(SoundDirection::Output);
        found.insert(found.begin(), SoundDevice());
        std::lock_guard hold(lock);
        devices = std::move(found);
        changed.notify_all();
    }

    std::mutex lock; // guards what follows
    std::condition_variable_any changed;
    Errands errands;
    std::vector<SoundDevice> devices;
    std::optional<RealClock::time_point> devicesAsked;
    std::map<SoundLine, Line> lines;

    std::jthread worker { [this](std::stop_token stop) { Work(std::move(stop)); } };
};

MachineSound& Machine()
{
    static MachineSound machine;
    return machine;
}

} // namespace

std::vector<SoundDevice> SoundCards(SoundDirection direction)
{
    std::vector<SoundDevice> devices;
    void** hints = nullptr;
    if (snd_device_name_hint(-1, "pcm", &hints) < 0)
        return devices;
    const auto text = [](void* hint, const char* which) {
        char* const value = snd_device_name_get_hint(hint, which);
        const QString result = QString::fromUtf8(value);
        free(value);
        return result;
    };
    const bool isOutput = direction == SoundDirection::Output;
    const QStringView other = isOutput ? u"Input" : u"Output";
    for (void** hint = hints; *hint; ++hint) {
        const QString name = text(*hint, "NAME");
        const bool isCard = name.startsWith(u"sysdefault:") || (isOutput && name.startsWith(u"hdmi:"));
        if (isCard && text(*hint, "IOID") != other) // empty: both directions
            devices.push_back(
                { "alsa:" + name, text(*hint, "DESC").replace(QStringLiteral("\n"), QStringLiteral(", ")) });
    }
    snd_device_name_free_hint(hints);
    return devices;
}

std::vector<SoundDevice> SoundDevices() { return Machine().Devices(true); }
std::vector<SoundDevice> KnownSoundDevices() { return Machine().Devices(false); }
std::optional<int> LineVolume(SoundLine line) { return Machine().Volume(line); }

void SetLineVolume(SoundLine line, int percent, const QString& device) { Machine().SetVolume(line, percent, device); }

std::optional<int> AskSpeakerVolume(const QString& device)
{
    return SoundServer(std::stop_token()).Volume(SoundLine::Speakers, device);
}
