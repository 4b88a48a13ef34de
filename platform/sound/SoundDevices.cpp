#include "platform/sound/SoundStream.h"

#include <alsa/asoundlib.h>
#include <pulse/pulseaudio.h>

namespace {

// The sinks of the sound server; nothing when there is none.
std::vector<SoundDevice> ServerDevices()
{
    constexpr auto patience = std::chrono::seconds(1);
    struct Answer {
        std::vector<SoundDevice> devices;
        bool complete = false;
    } answer;

    pa_mainloop* const loop = pa_mainloop_new();
    pa_context* const context = pa_context_new(pa_mainloop_get_api(loop), "Vantorel");
    pa_operation* asking = nullptr;
    bool fine = pa_context_connect(context, nullptr, PA_CONTEXT_NOFLAGS, nullptr) >= 0;
    const auto end = std::chrono::steady_clock::now() + patience;
    while (fine && !answer.complete && std::chrono::steady_clock::now() < end) {
        if (!asking && pa_context_get_state(context) == PA_CONTEXT_READY) {
            const auto take = [](pa_context*, const pa_sink_info* sink, int last, void* to) {
                auto& answer = *static_cast<Answer*>(to);
                answer.complete = last;
                if (sink)
                    answer.devices.push_back(
                        { "pulse:" + QString::fromUtf8(sink->name), QString::fromUtf8(sink->description) });
            };
            asking = pa_context_get_sink_info_list(context, take, &answer);
        }
        constexpr int glanceUs = 50'000;
        fine = pa_mainloop_prepare(loop, glanceUs) >= 0 && pa_mainloop_poll(loop) >= 0
            && pa_mainloop_dispatch(loop) >= 0 && PA_CONTEXT_IS_GOOD(pa_context_get_state(context));
    }
    if (asking) {
        pa_operation_cancel(asking);
        pa_operation_unref(asking);
    }
    pa_context_disconnect(context);
    pa_context_unref(context);
    pa_mainloop_free(loop);
    return std::move(answer.devices);
}

std::vector<SoundDevice> Cards()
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
    for (void** hint = hints; *hint; ++hint) {
        const QString name = text(*hint, "NAME"), direction = text(*hint, "IOID"); // empty: both directions
        if (direction != u"Input" && (name.startsWith(u"sysdefault:") || name.startsWith(u"hdmi:")))
            devices.push_back(
                { "alsa:" + name, text(*hint, "DESC").replace(QStringLiteral("\n"), QStringLiteral(", ")) });
    }
    snd_device_name_free_hint(hints);
    return devices;
}

} // namespace

std::vector<SoundDevice> SoundDevices()
{
    std::vector<SoundDevice> devices = ServerDevices();
    if (devices.empty())
        devices = Cards();
    devices.insert(devices.begin(), SoundDevice());
    return devices;
}
