#include "sources/midi/MIDIDecoder.h"

#if __has_include(<fluidsynth.h>)
#include "filterbase/CodecModule.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <fluidsynth.h>

#include <algorithm>
#include <array>

namespace {

enum { NoteOff = 0x80, NoteOn = 0x90, KeyPressure = 0xA0, Control = 0xB0 };
enum { Program = 0xC0, Pressure = 0xD0, PitchBend = 0xE0 };

// Where Debian has them: the usual one, else any.
QString FindSoundFont()
{
    QString found;
    for (const QString folder : { "/usr/share/sounds/sf2/", "/usr/share/sounds/sf3/" }) {
        for (const FileEntry& entry : ListFolder(folder)) {
            const bool isUsual = NameInFolder(entry.Name).startsWith(u"default-GM.");
            if (!entry.IsFolder && (found.isEmpty() || isUsual))
                found = entry.Name;
            if (isUsual)
                return found;
        }
    }
    return found;
}

} // namespace

struct TMIDIDecoder::TLibrary {
    TCodecModule Module = LoadLibraryFromAppFolder("libfluidsynth.so.3");
    decltype(&fluid_set_log_function) SetLog = nullptr;
    decltype(&new_fluid_settings) NewSettings = nullptr;
    decltype(&delete_fluid_settings) DeleteSettings = nullptr;
    decltype(&fluid_settings_setnum) SetNumber = nullptr;
    decltype(&fluid_settings_setint) SetInteger = nullptr;
    decltype(&fluid_settings_getstr_default) GetDefault = nullptr;
    decltype(&new_fluid_synth) NewSynth = nullptr;
    decltype(&delete_fluid_synth) DeleteSynth = nullptr;
    decltype(&fluid_synth_sfload) LoadFont = nullptr;
    decltype(&fluid_synth_system_reset) Reset = nullptr;
    decltype(&fluid_synth_noteon) NoteOn = nullptr;
    decltype(&fluid_synth_noteoff) NoteOff = nullptr;
    decltype(&fluid_synth_key_pressure) KeyPressure = nullptr;
    decltype(&fluid_synth_cc) Control = nullptr;
    decltype(&fluid_synth_program_change) Program = nullptr;
    decltype(&fluid_synth_channel_pressure) Pressure = nullptr;
    decltype(&fluid_synth_pitch_bend) PitchBend = nullptr;
    decltype(&fluid_synth_sysex) Exclusive = nullptr;
    decltype(&fluid_synth_write_float) Write = nullptr;

    bool Bind()
    {
        if (!Module)
            return false;
        static const TCodecModule stays = Module; // what it brings along hangs when it is loaded a second time
        return Module.Bind(SetLog, "fluid_set_log_function") && Module.Bind(NewSettings, "new_fluid_settings")
            && Module.Bind(DeleteSettings, "delete_fluid_settings") && Module.Bind(SetNumber, "fluid_settings_setnum")
            && Module.Bind(SetInteger, "fluid_settings_setint")
            && Module.Bind(GetDefault, "fluid_settings_getstr_default") && Module.Bind(NewSynth, "new_fluid_synth")
            && Module.Bind(DeleteSynth, "delete_fluid_synth") && Module.Bind(LoadFont, "fluid_synth_sfload")
            && Module.Bind(Reset, "fluid_synth_system_reset") && Module.Bind(NoteOn, "fluid_synth_noteon")
            && Module.Bind(NoteOff, "fluid_synth_noteoff") && Module.Bind(KeyPressure, "fluid_synth_key_pressure")
            && Module.Bind(Control, "fluid_synth_cc") && Module.Bind(Program, "fluid_synth_program_change")
            && Module.Bind(Pressure, "fluid_synth_channel_pressure") && Module.Bind(PitchBend, "fluid_synth_pitch_bend")
            && Module.Bind(Exclusive, "fluid_synth_sysex") && Module.Bind(Write, "fluid_synth_write_float");
    }
};

struct TMIDIDecoder::TSynthesizer {
    TSynthesizer()
    {
        if (!Library.Bind())
            return;
        for (int level = FLUID_PANIC; level < LAST_LOG_LEVEL; level++)
            Library.SetLog(level, nullptr, nullptr);
        Settings = Library.NewSettings();
        Library.SetNumber(Settings, "synth.sample-rate", SampleRate);
        Library.SetNumber(Settings, "synth.gain", 0.5);
        Library.SetInteger(Settings, "synth.dynamic-sample-loading", 1); // only the instruments that are played
        Synth = Library.NewSynth(Settings);
        const QByteArray found = NativeName(FindSoundFont());
        char* usual = nullptr; // elsewhere the library was told when it was built
        Library.GetDefault(Settings, "synth.default-soundfont", &usual);
        IsReady = Synth && Library.LoadFont(Synth, found.isEmpty() ? usual : found.constData(), true) != FLUID_FAILED;
    }
    ~TSynthesizer()
    {
        if (Synth)
            Library.DeleteSynth(Synth);
        if (Settings)
            Library.DeleteSettings(Settings);
    }

    TLibrary Library;
    fluid_settings_t* Settings = nullptr;
    fluid_synth_t* Synth = nullptr;
    bool IsReady = false;
};

TMIDIDecoder::TMIDIDecoder(TMIDIScore score)
    : score(std::move(score))
    , synthesizer(std::make_unique<TSynthesizer>())
{
}

TMIDIDecoder::~TMIDIDecoder() = default;

TMIDIDecoder::operator bool() const { return synthesizer->IsReady; }

MediaType TMIDIDecoder::Type() { return SoundType(Channels, SampleRate, 32, true); }

Time TMIDIDecoder::Duration() const
{
    constexpr Time fading = second;
    return score.Length + fading;
}

void TMIDIDecoder::Send(const TMIDIEvent& event)
{
    const TLibrary& library = synthesizer->Library;
    fluid_synth_t* const synth = synthesizer->Synth;
    const int channel = event.Channel();
    switch (event.Kind()) {
    case NoteOff:
        library.NoteOff(synth, channel, event.First);
        break;
    case NoteOn: // without strength it is the end of one
        library.NoteOn(synth, channel, event.First, event.Second);
        break;
    case KeyPressure:
        library.KeyPressure(synth, channel, event.First, event.Second);
        break;
    case Control:
        library.Control(synth, channel, event.First, event.Second);
        break;
    case Program:
        library.Program(synth, channel, event.First);
        break;
    case Pressure:
        library.Pressure(synth, channel, event.First);
        break;
    case PitchBend:
        library.PitchBend(synth, channel, event.Second << 7 | event.First);
        break;
    default:
        library.Exclusive(
            synth, event.Exclusive.constData(), int(event.Exclusive.size()), nullptr, nullptr, nullptr, 0);
    }
}

// The instruments are set as they would be then, and the notes that still sound begin anew.
void TMIDIDecoder::SeekTo(Time position)
{
    constexpr int notes = 128;
    std::array<const TMIDIEvent*, size_t(16 * notes)> held {};
    synthesizer->Library.Reset(synthesizer->Synth);
    for (next = 0; next < score.Events.size() && score.Events[next].At < position; next++) {
        const TMIDIEvent& event = score.Events[next];
        if (event.Kind() == NoteOn || event.Kind() == NoteOff)
            held[size_t(event.Channel() * notes + event.First)] =
                event.Kind() == NoteOn && event.Second ? &event : nullptr;
        else
            Send(event);
    }
    for (const TMIDIEvent* note : held) {
        if (note)
            Send(*note);
    }
    played = position * SampleRate / second;
}

size_t TMIDIDecoder::Read(std::span<float> to)
{
    const auto wanted = int64_t(to.size() / Channels);
    for (int64_t done = 0; done < wanted;) {
        while (next < score.Events.size() && score.Events[next].At * SampleRate / second <= played)
            Send(score.Events[next++]);
        const int64_t untilNext =
            next < score.Events.size() ? score.Events[next].At * SampleRate / second - played : wanted;
        const auto frames = int(std::min(wanted - done, untilNext));
        float* const place = &to[size_t(done * Channels)];
        synthesizer->Library.Write(synthesizer->Synth, frames, place, 0, Channels, place, 1, Channels);
        done += frames;
        played += frames;
    }
    return size_t(wanted);
}

#else // the library was missing when the player was built

struct TMIDIDecoder::TSynthesizer { };

TMIDIDecoder::TMIDIDecoder(TMIDIScore) { }
TMIDIDecoder::~TMIDIDecoder() = default;
TMIDIDecoder::operator bool() const { return false; }
MediaType TMIDIDecoder::Type() { return {}; }
Time TMIDIDecoder::Duration() const { return 0; }
void TMIDIDecoder::SeekTo(Time) { }
size_t TMIDIDecoder::Read(std::span<float>) { return 0; }

#endif
