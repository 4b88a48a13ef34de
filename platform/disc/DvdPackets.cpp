// What is read of a DVD's film, as packets: the pieces of a picture are joined, and each stream says what it is.
#include "platform/disc/DvdNavigator.h"
#include "platform/disc/DvdTypes.h"

#include <algorithm>

namespace {

constexpr size_t largestMenu = 8 << 20;

// Empty bytes make a packet without data, as ShowLastPicture needs it. A missing decoding time is
// taken from the time of showing. Null means that memory ran out; Add passes over it.
PacketPtr PacketOf(std::span<const uint8_t> bytes, const DvdPiece& piece)
{
    PacketPtr packet(av_packet_alloc());
    if (!packet || (!bytes.empty() && av_new_packet(packet.get(), int(bytes.size())) < 0))
        return nullptr;
    std::ranges::copy(bytes, packet->data);
    packet->pts = piece.ShownAt.value_or(AV_NOPTS_VALUE);
    packet->dts = piece.DecodedAt.value_or(packet->pts);
    return packet;
}

DvdSound::Coding FormatOf(const DvdPiece& piece)
{
    return piece.Of == DvdPiece::Lpcm     ? DvdSound::Lpcm
        : piece.Of == DvdPiece::Dts       ? DvdSound::Dts
        : piece.Of == DvdPiece::MpegSound ? DvdSound::Mpeg1
                                          : DvdSound::Ac3;
}

// Sounds of different formats may have the same number. Where there is but one, a wrong table does no harm.
bool IsOther(const DvdPiece& piece, const DvdSound& sound, const DvdTitle& title)
{
    // FormatOf knows MPEG sound only as Mpeg1, so a table that says Mpeg2 has to be compared as
    // that, or its pieces would seem foreign.
    const DvdSound::Coding wanted = sound.Format == DvdSound::Mpeg2 ? DvdSound::Mpeg1 : sound.Format;
    return FormatOf(piece) != wanted && std::ranges::count(title.Sounds, sound.Stream, &DvdSound::Stream) > 1;
}

void Move(AVPacket& packet, int64_t by)
{
    // AV_NOPTS_VALUE is a number too, so shifting it would turn a missing time into a wrong one.
    for (int64_t* time : { &packet.pts, &packet.dts }) {
        if (*time != AV_NOPTS_VALUE)
            *time += by;
    }
}

} // namespace

void DvdNavigator::TakeSector(const Event& event)
{
    const DvdPiece piece = ReadDvdPack(event.Bytes);
    switch (piece.Of) {
    case DvdPiece::Other:
        break;
    case DvdPiece::Picture:
        AddPicture(piece);
        break;
    case DvdPiece::Subpicture: {
        const DvdTitle* title = TitleOf(place);
        const int chosen = title ? SubpictureIn(*title, subpictureOfDisc) : -1;
        const int stream = chosen >= 0 ? title->Subpictures[size_t(chosen)].Stream : subpictureOfDisc;
        if (piece.Stream == stream)
            Add(SubpictureStream, PacketOf(piece.Bytes, piece));
        break;
    }
    default:
        AddSound(piece);
    }
}

// Sectors cut a picture anywhere. Those that begin one say its time.
void DvdNavigator::AddPicture(const DvdPiece& piece)
{
    if (piece.ShownAt || !picture) {
        EndPicture();
        picture = PacketOf(piece.Bytes, piece);
        return;
    }
    // Growing changes the size and may move the data: the old size is where the new bytes go, and
    // `data` is read only afterwards.
    const int filled = picture->size;
    if (av_grow_packet(picture.get(), int(piece.Bytes.size())) >= 0)
        std::ranges::copy(piece.Bytes, picture->data + filled);
}

void DvdNavigator::EndPicture()
{
    if (!picture)
        return;
    hasPicture = true;
    Add(PictureStream, std::move(picture));
}

// Without a successor a picture would stay in the decoder. False: there is none.
bool DvdNavigator::ShowLastPicture()
{
    // The growing picture has to be queued first, so that the empty packet comes behind it.
    // Clearing hasPicture makes a second call answer false until another picture has come.
    EndPicture();
    if (!std::exchange(hasPicture, false))
        return false;
    Add(PictureStream, PacketOf({}, {}));
    return true;
}

void DvdNavigator::AddSound(const DvdPiece& piece)
{
    constexpr size_t formatBytes = 3;
    const DvdTitle* title = TitleOf(place);
    const int chosen = title ? SoundIn(*title, soundNumber) : -1;
    DvdSound sound = chosen >= 0                    ? title->Sounds[size_t(chosen)]
        : size_t(titleSet) < contents->Menus.size() ? contents->Menus[size_t(titleSet)].Sound.value_or(DvdSound())
                                                    : DvdSound();
    const int stream = chosen >= 0 ? sound.Stream : soundOfDisc;
    // Pieces of three bytes or fewer are dropped, so plain sound still has something left when its
    // format is cut off.
    if (piece.Stream != stream || piece.Bytes.size() <= formatBytes || (chosen >= 0 && IsOther(piece, sound, *title)))
        return;
    DvdPiece payload = piece;
    if (piece.Of == DvdPiece::Lpcm) { // http://dvd.sourceforge.net/dvdinfo/lpcm.html
        static constexpr int bits[] = { 16, 20, 24, 16 };
        // 0x91, for example, is 24 bits, 96000 Hz and two channels: its top two bits are 2, the
        // next two 1 and the last three 1.
        const uint8_t format = piece.Bytes[1];
        sound.Bits = bits[format >> 6];
        sound.Rate = format >> 4 & 3 ? 96000 : 48000;
        sound.Channels = (format & 7) + 1;
        payload.Bytes = piece.Bytes.subspan(formatBytes);
    }
    sound.Format = FormatOf(piece);
    if (knownSound != sound) {
        knownSound = sound;
        soundTypes = Share(TypesOf(sound));
    }
    hasSound = true;
    Add(SoundStream, PacketOf(payload.Bytes, payload));
}

void DvdNavigator::Add(Stream stream, PacketPtr packet)
{
    if (!packet)
        return;
    if (stream == PictureStream) {
        const DvdTitle* title = TitleOf(place);
        const DvdMenuStreams menu =
            size_t(titleSet) < contents->Menus.size() ? contents->Menus[size_t(titleSet)] : DvdMenuStreams();
        if (const DvdPicture about = title ? title->Picture : menu.Picture; knownPicture != about) {
            knownPicture = about;
            pictureTypes = Share(TypesOf(about));
        }
    }
    packet->stream_index = stream;
    packet->time_base = discTime;
    // With `zero` at 90000 a time of 180000 becomes 90000, one second into the graph's film. This
    // comes before the copy for the menu, so ReplayMenu finds its packets already on that clock.
    Move(*packet, -zero);
    Packet made { std::move(packet), 0, false };
    if (stream != SubpictureStream)
        made.types = stream == PictureStream ? pictureTypes : soundTypes;
    // The limit is asked before the packet is added, so the last one may go beyond it. From then
    // on nothing more is kept, and a replay has only the beginning.
    if (place.Domain == DvdPlace::Menu && menuBytes < largestMenu) {
        menuBytes += size_t(made.bytes->size);
        menuPackets.push_back({ PacketPtr(av_packet_clone(made.bytes.get())), made.zero, made.isFramed, made.types });
    }
    ready.push_back(std::move(made));
}

// Somebody else has flushed the graph: the menu's film begins again, and the disc's program stays where it is.
void DvdNavigator::ReplayMenu(Time target)
{
    // From a menuStart of 5 s to a target of 12 s each packet moves by 7 s, or 630000 ticks of the
    // disc. `zero` falls by the same, so what the disc delivers next lands behind the replayed
    // film and not 7 s too early.
    const Time by = target - menuStart;
    for (const Packet& packet : menuPackets) {
        PacketPtr again(av_packet_clone(packet.bytes.get()));
        hasPicture |= packet.bytes->stream_index == PictureStream;
        hasSound |= packet.bytes->stream_index == SoundStream;
        if (!again)
            continue;
        Move(*again, ToDisc(by));
        ready.push_back({ std::move(again), 0, packet.isFramed, packet.types });
    }
    // The kept packets move along with menuStart, so that another replay again measures its shift
    // from where they stand.
    for (Packet& packet : menuPackets)
        Move(*packet.bytes, ToDisc(by));
    zero -= ToDisc(by);
    runningEnd += by;
    menuStart = target;
}
