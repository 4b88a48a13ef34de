#include "platform/sound/SoundServer.h"

#include <pulse/pulseaudio.h>
#include <unistd.h>

#include <algorithm>
#include <set>

using namespace std::chrono_literals;

// Something of the server that has a volume.
struct SoundServer::Control {
    decltype(&pa_context_set_sink_volume_by_index) set;
    uint32_t index;
    pa_cvolume volume;
};

namespace {

// How the names of a source's ports end, by the lines from the CD on.
constexpr const char* portNames[] = { "input-cd", "input-aux", "input-linein", "mic", "analog-input" };

// The server's callback for a list, which hands each entry to a lambda.
template <class Info, class Take> void Each(pa_context*, const Info* info, int, void* take)
{
    if (info)
        (*static_cast<Take*>(take))(*info);
}

bool IsOurs(const pa_sink_input_info& stream)
{
    return QByteArray::number(getpid()) == pa_proplist_gets(stream.proplist, PA_PROP_APPLICATION_PROCESS_ID);
}

// What the server calls a sink.
QByteArray NameOf(const QString& sink) { return sink.isEmpty() ? "@DEFAULT_SINK@" : sink.toUtf8(); }

bool HasRate(const pa_format_info& format, int rate)
{
    constexpr auto key = PA_PROP_FORMAT_RATE;
    int least = 0, most = 0;
    switch (pa_format_info_get_prop_type(&format, key)) {
    case PA_PROP_TYPE_INT:
        return pa_format_info_get_prop_int(&format, key, &least) == 0 && least == rate;
    case PA_PROP_TYPE_INT_RANGE:
        return pa_format_info_get_prop_int_range(&format, key, &least, &most) == 0 && least <= rate && rate <= most;
    case PA_PROP_TYPE_INT_ARRAY: {
        int* rates = nullptr;
        int count = 0;
        if (pa_format_info_get_prop_int_array(&format, key, &rates, &count) != 0)
            return false;
        const bool isListed = std::find(rates, rates + count, rate) != rates + count;
        pa_xfree(rates);
        return isListed;
    }
    default:
        return true;
    }
}

} // namespace

SoundServer::SoundServer(std::stop_token stop)
    : stop(std::move(stop))
    , end(std::chrono::steady_clock::now() + 1s)
    , loop(pa_mainloop_new())
    , context(pa_context_new(pa_mainloop_get_api(loop), "Vantorel"))
{
    if (pa_context_connect(context, nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0)
        return;
    while (!Answers() && Turn()) { }
}

SoundServer::~SoundServer()
{
    pa_context_disconnect(context);
    pa_context_unref(context);
    pa_mainloop_free(loop);
}

bool SoundServer::Answers() const { return pa_context_get_state(context) == PA_CONTEXT_READY; }

bool SoundServer::Turn()
{
    constexpr int glanceUs = 20'000;
    return !stop.stop_requested() && std::chrono::steady_clock::now() < end && pa_mainloop_prepare(loop, glanceUs) >= 0
        && pa_mainloop_poll(loop) >= 0 && pa_mainloop_dispatch(loop) >= 0
        && PA_CONTEXT_IS_GOOD(pa_context_get_state(context));
}

void SoundServer::Await(pa_operation* operation)
{
    if (!operation)
        return;
    while (pa_operation_get_state(operation) == PA_OPERATION_RUNNING && Turn()) { }
    if (pa_operation_get_state(operation) == PA_OPERATION_RUNNING)
        pa_operation_cancel(operation);
    pa_operation_unref(operation);
}

std::vector<SoundDevice> SoundServer::Sinks()
{
    std::vector<SoundDevice> sinks;
    auto take = [&](const pa_sink_info& sink) {
        sinks.push_back({ "pulse:" + QString::fromUtf8(sink.name), QString::fromUtf8(sink.description) });
    };
    Await(pa_context_get_sink_info_list(context, Each<pa_sink_info, decltype(take)>, &take));
    return sinks;
}

std::vector<SoundDevice> SoundServer::Sources()
{
    std::vector<SoundDevice> sources;
    auto take = [&](const pa_source_info& source) {
        sources.push_back({ "pulse:" + QString::fromUtf8(source.name), QString::fromUtf8(source.description) });
    };
    Await(pa_context_get_source_info_list(context, Each<pa_source_info, decltype(take)>, &take));
    return sources;
}

bool SoundServer::Takes(const QString& sink, const OutputFormat& bursts)
{
    const auto encoding = bursts.coding == SoundCoding::Dts ? PA_ENCODING_DTS_IEC61937 : PA_ENCODING_AC3_IEC61937;
    bool takes = false;
    auto look = [&](const pa_sink_info& about) {
        takes = std::any_of(about.formats, about.formats + about.n_formats, [&](const pa_format_info* format) {
            return format->encoding == encoding && HasRate(*format, bursts.rate);
        });
    };
    if (Answers())
        Await(pa_context_get_sink_info_by_name(context, NameOf(sink), Each<pa_sink_info, decltype(look)>, &look));
    return takes;
}

bool SoundServer::IsShared(const QString& sink)
{
    std::optional<uint32_t> number;
    auto look = [&](const pa_sink_info& about) { number = about.index; };
    bool isShared = false;
    auto compare = [&](const pa_sink_input_info& stream) { isShared |= stream.sink == number && !IsOurs(stream); };
    if (!Answers())
        return false;
    Await(pa_context_get_sink_info_by_name(context, NameOf(sink), Each<pa_sink_info, decltype(look)>, &look));
    Await(pa_context_get_sink_input_info_list(context, Each<pa_sink_input_info, decltype(compare)>, &compare));
    return isShared;
}

// Finds a chosen device if it is there; else the one to which the server has led the player's sound.
std::optional<SoundServer::Control> SoundServer::FindSpeakers(const QString& device)
{
    constexpr QStringView pulse = u"pulse:";
    std::optional<Control> found;
    auto speakers = [&](const pa_sink_info& sink) {
        found = { pa_context_set_sink_volume_by_index, sink.index, sink.volume };
    };
    const auto look = Each<pa_sink_info, decltype(speakers)>;
    if (device.startsWith(pulse))
        Await(pa_context_get_sink_info_by_name(context, NameOf(device.mid(pulse.size())), look, &speakers));
    if (found)
        return found;
    std::set<uint32_t> sounding;
    auto ownStream = [&](const pa_sink_input_info& stream) {
        if (IsOurs(stream))
            sounding.insert(stream.sink);
    };
    Await(pa_context_get_sink_input_info_list(context, Each<pa_sink_input_info, decltype(ownStream)>, &ownStream));
    Await(pa_context_get_sink_info_by_name(context, NameOf({}), look, &speakers));
    if (found && !sounding.empty() && !sounding.contains(found->index))
        Await(pa_context_get_sink_info_by_index(context, *sounding.begin(), look, &speakers));
    return found;
}

std::optional<SoundServer::Control> SoundServer::Find(SoundLine line, const QString& device)
{
    std::optional<Control> found;
    auto ownStream = [&](const pa_sink_input_info& stream) {
        if (IsOurs(stream))
            found = { pa_context_set_sink_input_volume, stream.index, stream.volume };
    };
    auto input = [&](const pa_source_info& source) {
        const char* const ending = portNames[int(line) - int(SoundLine::Cd)];
        if (!found && source.active_port && QByteArray(source.active_port->name).endsWith(ending))
            found = { pa_context_set_source_volume_by_index, source.index, source.volume };
    };
    if (line == SoundLine::Wave)
        Await(pa_context_get_sink_input_info_list(context, Each<pa_sink_input_info, decltype(ownStream)>, &ownStream));
    else if (line != SoundLine::Speakers)
        Await(pa_context_get_source_info_list(context, Each<pa_source_info, decltype(input)>, &input));
    return found ? found : FindSpeakers(device);
}

std::optional<int> SoundServer::Volume(SoundLine line, const QString& device)
{
    const auto control = Find(line, device);
    if (!control)
        return {};
    return int((uint64_t(pa_cvolume_max(&control->volume)) * 100 + PA_VOLUME_NORM / 2) / PA_VOLUME_NORM);
}

void SoundServer::SetVolume(SoundLine line, int percent, const QString& device)
{
    auto control = Find(line, device);
    if (!control)
        return;
    const pa_volume_t volume = pa_volume_t(std::clamp(percent, 0, 100)) * PA_VOLUME_NORM / 100;
    const bool isLouderAlready = percent >= 100 && pa_cvolume_max(&control->volume) > volume; // it goes beyond 100 %
    if (!isLouderAlready)
        pa_cvolume_scale(&control->volume, volume); // both sides, as they are to each other
    Await(control->set(context, control->index, &control->volume, nullptr, nullptr));
    if (line == SoundLine::Speakers)
        Await(pa_context_set_sink_mute_by_index(context, control->index, false, nullptr, nullptr));
}
