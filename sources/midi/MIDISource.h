// Plays MIDI files.
#pragma once

#include "filterbase/graph/ThreadedSource.h"
#include "platform/graph/Roles.h"

inline constexpr Guid CLSID_MIDISource = "{6C1C3E0B-5F0E-4E0B-9E54-0E3C7A52B1D4}"_guid;
constexpr Result E_NO_INSTRUMENTS = Code(0x8004D001); // FluidSynth or a sound font isn't there

class TMIDISource : public TThreadedSource, public IFileSourceFilter {
public:
    TMIDISource();
    Result Load(const QString& name, const MediaType* type = nullptr) override; // once
    QString FileName() const override { return fileName; }

private:
    QString fileName;
};
