/*
 * Gathers the tables of a transport stream into a list of its streams and what they hold. Add
 * collects sections from the PIDs known to carry them, at first only PID 0, whose table names the
 * PIDs of the programme maps; these list the streams and may name further PIDs with object
 * descriptors. A table that comes before its PID is known is passed over, and read when it is
 * repeated. Object descriptors may arrive before or after the map that refers to them, so both
 * paths end in ApplyDescriptors.
 */
#include "demux/mpeg/ProgramTables.h"

#include "demux/DemuxTracks.h"

namespace {

using enum TListedStream::TContent;

constexpr int associationTable = 0, programMapTable = 2, objectTable = 5;
constexpr int privateType = 0x06, syncLayerType = 0x12, objectSectionsType = 0x13;
// Stops the list from growing without end when damaged or odd maps keep naming new PIDs.
constexpr size_t mostStreams = 1024;

// Section 2.6, and ETSI EN 300 468 section 6.1
constexpr int registrationTag = 0x05, languageTag = 0x0A, initialObjectTag = 0x1D, syncLayerTag = 0x1E,
              componentTag = 0x50, teletextTag = 0x56, subtitlingTag = 0x59, ac3Tag = 0x6A, enhancedAc3Tag = 0x7A,
              dtsTag = 0x7B;

// Sections, carousels, metadata, and the marks for advertisements, whose type is one of sound on a disc.
bool IsDataType(int type, bool isOfDisc)
{
    return type == 0x05 || (type >= 0x07 && type <= 0x0E) || (type >= 0x13 && type <= 0x19)
        || (type == 0x86 && !isOfDisc);
}

void ReadDescriptor(int tag, TByteReader descriptor, TListedStream& stream)
{
    // Settles only what is still open: a codec known from the type, or from an earlier descriptor,
    // isn't replaced.
    const auto say = [&](TListedStream::TContent content, Pes::TCodecs codecs = {}) {
        if (stream.Content == Private || stream.Content == Unknown) {
            stream.Content = content;
            stream.Codecs = std::move(codecs);
        }
    };
    switch (tag) {
    case registrationTag:
        switch (descriptor.ReadLE32()) {
        case FourCC("AC-3"):
            return say(Media, { ac3Codec });
        case FourCC("DTS1"):
        case FourCC("DTS2"):
        case FourCC("DTS3"):
            return say(Media, { dtsCodec });
        case FourCC("VC-1"):
            return say(Media, { vc1Codec });
        case FourCC("ID3 "):
        case FourCC("KLVA"):
            return say(Data);
        default:
            return say(Unknown);
        }
    case syncLayerTag:
        // The number matters only for streams carried as in MPEG-4. Once set, it keeps IsComplete
        // waiting for a description.
        if (stream.Type == syncLayerType || stream.Type == objectSectionsType)
            stream.EsId = descriptor.ReadBE16();
        return;
    case componentTag:
        // Behind these three bytes comes the language, as in the other descriptor.
        descriptor.Skip(3);
        [[fallthrough]];
    case languageTag:
        stream.Language = QString::fromLatin1(descriptor.View(3)).remove(u'\0');
        return;
    case teletextTag:
    case subtitlingTag:
        return say(Subtitles);
    case ac3Tag:
        return say(Media, { ac3Codec });
    case enhancedAc3Tag:
        // Set directly and not through say, since it must also overrule a stream already taken for
        // AC-3.
        stream.Content = Unknown; // its first frames may look like AC-3
        return;
    case dtsTag:
        return say(Media, { dtsCodec });
    }
}

// Hands out each descriptor as a part of its own, so `read` may stop early without upsetting the
// next one. Afterwards the parent stands behind the whole list, which the reading of a map relies
// on. The top four bits aren't part of the length: 0xF006 means 6 bytes.
template <class Read> void ForEachDescriptor(TByteReader& parent, Read read)
{
    for (TByteReader list = parent.Part(parent.ReadBE16() & 0xFFF); list.Left() >= 2;) {
        const int tag = list.ReadByte();
        read(tag, list.Part(list.ReadByte()));
    }
}

} // namespace

void TProgramTables::Add(int pid, bool beginsUnit, QByteArrayView payload)
{
    const auto found = sections.find(pid);
    if (found == sections.end())
        return;
    // A section with a wrong checksum is kept, and read only if the next doubtful one on that PID
    // has the same bytes. Reading may add PIDs to `sections`; a std::map leaves `found` valid
    // then.
    for (const QByteArray& section : found->second.Add(beginsUnit, payload)) {
        // Some muxers write no checksum. Damage doesn't repeat itself.
        if (ChecksumOfSection(section) == 0 || std::exchange(doubted[pid], section) == section)
            ReadSection(pid, section);
    }
}

void TProgramTables::ReadSection(int pid, QByteArrayView section)
{
    const int table = uint8_t(section[0]);
    // The section must be at least as long as its head and checksum together.
    TByteReader body(section.sliced(TTableSections::HeadSize).chopped(TTableSections::ChecksumSize));
    // The association counts only on PID 0, and a map only elsewhere. Bytes 3 and 4 of a map's
    // head are the number of its programme.
    if (pid == 0 && table == associationTable)
        ReadAssociation(std::move(body));
    else if (pid != 0 && table == programMapTable)
        ReadProgramMap(PeekBE16(section, 3), std::move(body));
    else if (const TListedStream* carrier = Find(pid); carrier && table == objectTable)
        ReadObjectSection(*carrier, body.View(body.Left()));
}

void TProgramTables::ReadAssociation(TByteReader entries)
{
    while (entries.Left() >= 4) {
        const int programme = entries.ReadBE16(), pid = entries.ReadBE16() & 0x1FFF;
        if (programme != 0) { // that is the network's table
            // The table is repeated all the time. Neither line may replace an entry, or a
            // programme would be undescribed again and half a section lost.
            isDescribed.try_emplace(programme, false);
            sections.try_emplace(pid);
        }
    }
}

void TProgramTables::ReadProgramMap(int programme, TByteReader map)
{
    isDescribed[programme] = true;
    map.Skip(2); // which stream carries the clock
    bool isOfDisc = false;
    ForEachDescriptor(map, [&](int tag, TByteReader descriptor) {
        if (tag == initialObjectTag && descriptor.Skip(2)) // its scope and label
            return ReadObjectDescriptors(std::move(descriptor), descriptors[programme]);
        const uint32_t format = descriptor.ReadLE32();
        isOfDisc |= tag == registrationTag && (format == FourCC("HDMV") || format == FourCC("HDPR"));
    });
    // An entry takes at least five bytes: type, PID and the length of its descriptors.
    while (map.Left() >= 5 && streams.size() < mostStreams) {
        TListedStream stream;
        stream.Programme = programme;
        stream.Type = map.ReadByte();
        stream.Pid = map.ReadBE16() & 0x1FFF;
        stream.Codecs = Pes::CodecsOfType(stream.Type);
        // Needs isOfDisc, so the programme's own descriptors have to be read before the streams.
        stream.Content = !stream.Codecs.empty() ? Media
            : stream.Type == privateType        ? Private
            : IsDataType(stream.Type, isOfDisc) ? Data
                                                : Unknown;
        ForEachDescriptor(map, [&](int tag, TByteReader one) { ReadDescriptor(tag, std::move(one), stream); });
        // Discs wrap a core of AC-3 or DTS in something better, and register the core.
        if (stream.Type >= 0x83 && stream.Type <= 0x87 && stream.Content != Data)
            stream.Content = Unknown;
        if (stream.Type == objectSectionsType)
            sections.try_emplace(stream.Pid);
        // A repeated map adds nothing, and a PID that two programmes share stays with the first.
        if (!Find(stream.Pid))
            streams.push_back(std::move(stream));
    }
    ApplyDescriptors(programme);
}

void TProgramTables::ReadObjectSection(const TListedStream& carrier, QByteArrayView packet)
{
    TEsDescriptors& known = descriptors[carrier.Programme];
    // Other packets have a header whose layout is in the carrier's own descriptor. Until that has
    // been found they are dropped.
    if (packet.startsWith('\1')) // descriptors alone, with neither a header nor a command
        ReadObjectDescriptors(TByteReader(packet), known);
    else if (carrier.Described && ReadSyncLayerHeader(carrier.Described->Layer, packet))
        ReadObjectCommands(TByteReader(packet), known);
    ApplyDescriptors(carrier.Programme);
}

void TProgramTables::ApplyDescriptors(int programme)
{
    const TEsDescriptors& known = descriptors[programme];
    for (TListedStream& stream : streams) {
        if (stream.Programme != programme || !stream.EsId || !known.contains(*stream.EsId))
            continue;
        const TEsDescriptor& about = stream.Described.emplace(known.at(*stream.EsId));
        const bool isMedia = about.Kind == TEsDescriptor::Visual || about.Kind == TEsDescriptor::Audio;
        // Relies on the order of the kinds: those before Visual carry nothing to play. A picture
        // or sound stream without a known codec stays Unknown.
        if (stream.Type == syncLayerType)
            stream.Content = about.Kind < TEsDescriptor::Visual ? Data : isMedia && about.Codec ? Media : Unknown;
        stream.Codecs = { about.Codec };
    }
}

bool TProgramTables::IsComplete() const
{
    // Without the first test an empty list would count as complete before any table was read.
    return !isDescribed.empty() && std::ranges::all_of(isDescribed, [](const auto& each) { return each.second; })
        && std::ranges::none_of(streams, [](const TListedStream& one) { return one.EsId && !one.Described; });
}

// The pointer leads into `streams` and is good only until a stream is added.
const TListedStream* TProgramTables::Find(int pid) const
{
    const auto found = std::ranges::find(streams, pid, &TListedStream::Pid);
    return found == streams.end() ? nullptr : &*found;
}
