// Television for telephones carries its streams as MPEG-4 does: descriptors say what each is, and each packet has a
// second header, whose form they describe. ISO/IEC 14496-1 sections 7.2.6 and 7.3.2
#pragma once

#include "core/streams/ByteReader.h"
#include "demux/mpeg/Pes.h"

#include <map>

struct TSyncLayer {
    bool MarksStart = false, MarksEnd = false, MarksKey = false, MayPad = false, HasStamps = false, MayIdle = false;
    int64_t StampsPerSecond = 0;
    int StampBits = 0, ClockBits = 0, LengthBits = 0, RateBits = 0, PriorityBits = 0, UnitNumberBits = 0,
        PacketNumberBits = 0;
};

struct TEsDescriptor {
    enum TKind { Visual = 4, Audio = 5 }; // before them: descriptors, clock and scene
    int Kind = 0;
    uint32_t Codec = 0; // 0: none that is played here
    QByteArray DecoderConfig;
    TSyncLayer Layer;
};
using TEsDescriptors = std::map<int, TEsDescriptor>; // by the numbers of their streams

void ReadObjectDescriptors(TByteReader list, TEsDescriptors& into);
void ReadObjectCommands(TByteReader commands, TEsDescriptors& into); // what the stream of descriptors brings

// Takes the header off the packet. Answers its times where it begins a frame.
std::optional<Pes::THeader> ReadSyncLayerHeader(const TSyncLayer& layer, QByteArrayView& packet);
