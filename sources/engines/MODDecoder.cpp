/*
 * Renders a module held in memory to interleaved stereo floats through functions that are looked
 * up in libopenmpt at run time. The constructor binds them and creates the handle; if either
 * fails, the handle stays null and the decoder tests false. That test must come before Duration,
 * SeekTo and Read, which call through the bound pointers unchecked. Built without the library's
 * header, the second set of definitions gives a decoder that is false from the start.
 */
#include "sources/engines/MODDecoder.h"

#if __has_include(<libopenmpt/libopenmpt.h>)
#include "filterbase/CodecModule.h"
#include "platform/graph/Formats.h"

#include <libopenmpt/libopenmpt.h>

#include <algorithm>
#include <array>
#include <cmath>

struct TMODDecoder::TLibrary {
    TCodecModule Module = LoadLibraryFromAppFolder("libopenmpt.so.0");
    decltype(&openmpt_module_create_from_memory2) Create = nullptr;
    decltype(&openmpt_module_destroy) Destroy = nullptr;
    decltype(&openmpt_module_get_duration_seconds) Length = nullptr;
    decltype(&openmpt_module_set_position_seconds) MoveTo = nullptr;
    decltype(&openmpt_module_read_interleaved_float_stereo) Read = nullptr;
    decltype(&openmpt_log_func_silent) Silent = nullptr;

    bool Bind()
    {
        return Module && Module.Bind(Create, "openmpt_module_create_from_memory2")
            && Module.Bind(Destroy, "openmpt_module_destroy")
            && Module.Bind(Length, "openmpt_module_get_duration_seconds")
            && Module.Bind(MoveTo, "openmpt_module_set_position_seconds")
            && Module.Bind(Read, "openmpt_module_read_interleaved_float_stereo")
            && Module.Bind(Silent, "openmpt_log_func_silent");
    }
};

struct TMODDecoder::TModule {
    // This body runs before the member Library is destroyed, so Destroy can still be called.
    ~TModule()
    {
        if (Handle)
            Library.Destroy(Handle);
    }

    TLibrary Library;
    openmpt_module* Handle = nullptr;
};

TMODDecoder::TMODDecoder(const QByteArray& bytes)
    : module(std::make_unique<TModule>())
{
    const openmpt_module_initial_ctl settings[] = {
        { "seek.sync_samples", "1" }, // notes that began before the place of a seek go on sounding
        { nullptr, nullptr },
    };
    if (module->Library.Bind())
        module->Handle = module->Library.Create(bytes.constData(), size_t(bytes.size()), module->Library.Silent,
            nullptr, nullptr, nullptr, nullptr, nullptr, settings);
}

TMODDecoder::~TMODDecoder() = default;

TMODDecoder::operator bool() const { return module->Handle != nullptr; }

MediaType TMODDecoder::Type() { return SoundType(Channels, SampleRate, 32, true); }

Time TMODDecoder::Duration() const { return std::llround(module->Library.Length(module->Handle) * double(second)); }

// The library goes to a row of the score. What lies between it and the position is rendered and dropped.
void TMODDecoder::SeekTo(Time position)
{
    const double wanted = std::max(double(position) / double(second), 0.0);
    double reached = module->Library.MoveTo(module->Handle, wanted);
    // The row reached may lie behind the wanted time, and rendering only goes forward. So it asks
    // for 0.1, 0.2, 0.4 seconds earlier and so on, not below 0, until the row is no later than
    // wanted.
    for (double back = 0.1; reached > wanted; back *= 2)
        reached = module->Library.MoveTo(module->Handle, std::max(wanted - back, 0.0));

    std::array<float, 4096> dropped;
    // Counts sample frames, not floats. From 9.5 to 10 seconds it is 24,000; the buffer of 4,096
    // floats holds 2,048 stereo frames, so twelve reads drop them if each comes back full.
    auto left = size_t(std::llround((wanted - reached) * SampleRate));
    while (left > 0) {
        const size_t got = Read(std::span(dropped).first(std::min(left * Channels, dropped.size())));
        if (got == 0)
            return;
        left -= got;
    }
}

size_t TMODDecoder::Read(std::span<float> to)
{
    // The span counts floats and the library counts frames, hence the division; the result is in
    // frames too.
    return module->Library.Read(module->Handle, SampleRate, to.size() / Channels, to.data());
}

#else // the library was missing when the player was built

struct TMODDecoder::TModule { };

TMODDecoder::TMODDecoder(const QByteArray&) { }
TMODDecoder::~TMODDecoder() = default;
TMODDecoder::operator bool() const { return false; }
MediaType TMODDecoder::Type() { return {}; }
Time TMODDecoder::Duration() const { return 0; }
void TMODDecoder::SeekTo(Time) { }
size_t TMODDecoder::Read(std::span<float>) { return 0; }

#endif
