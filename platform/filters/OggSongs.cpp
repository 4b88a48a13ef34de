#include "platform/filters/OggSongs.h"

#include "platform/filters/CodecTypes.h"
#include "platform/filters/OpenedFilm.h"
#include "platform/filters/SplitterBase.h"

#include <QtEndian>

#include <array>
#include <numeric>

namespace {

// https://www.rfc-editor.org/rfc/rfc3533 section 6
constexpr int64_t longestPage = 65307;

struct OggPage {
    int64_t At = 0;
    uint32_t Stream = 0;
    bool BeginsStream = false;
};

std::optional<OggPage> NextPage(IAsyncReader& reader, int64_t from)
{
    constexpr qsizetype headSize = 27;
    QByteArray bytes(longestPage + headSize, '\0');
    size_t got = 0;
    (void)reader.SyncRead(from, std::as_writable_bytes(std::span(bytes.data(), size_t(bytes.size()))), got);
    const std::string_view known(bytes.constData(), got); // is searched quicker than a QByteArray
    const auto at = qsizetype(known.find({ "OggS\0", 5 }));
    if (at < 0 || at + headSize > qsizetype(got))
        return {};
    return OggPage { from + at, qFromLittleEndian<uint32_t>(bytes.constData() + at + 14), (bytes[at + 5] & 2) != 0 };
}

// How long a song of FLAC had been running when somebody tuned in to its station. Its first page with sound states when
// that ends, and the blocks in it are equally long.
int64_t SamplesBeforeFlac(IAsyncReader& reader, int64_t begin, int64_t blockLength)
{
    constexpr size_t headSize = 27;
    constexpr int64_t longestStart = 16 << 20; // of pictures; a damaged file may have pages without sound up to its end
    const auto first = NextPage(reader, begin);
    bool holdsStart = true; // the page before, of a block that it leaves open
    for (int64_t at = first ? first->At : begin; at < begin + longestStart;) {
        std::array<uint8_t, headSize + 255> head {};
        size_t got = 0;
        (void)reader.SyncRead(at, std::as_writable_bytes(std::span(head)), got);
        if (got < headSize || !std::ranges::equal(std::span(head).first(4), std::string_view("OggS")))
            break;
        const auto end = qFromLittleEndian<int64_t>(head.data() + 6);
        const auto sizes = std::span(head).subspan(headSize, head[headSize - 1]);
        if (end > 0) {
            const bool lacksStart = (head[5] & 1) && !holdsStart;
            const auto blocks = std::ranges::count_if(sizes, [](uint8_t size) { return size < 255; }) - lacksStart;
            return std::max<int64_t>(end - blocks * blockLength, 0);
        }
        holdsStart = end < 0;
        at += std::accumulate(sizes.begin(), sizes.end(), int64_t(headSize + sizes.size()));
    }
    return 0;
}

// Who tunes in to a station gets the clock of its song. libavformat takes what was missed off the length of Vorbis and
// Speex, but not of Opus and FLAC, and lets the first page of FLAC begin at 0.
class OggSong : public Container {
public:
    explicit OggSong(std::unique_ptr<OpenedFilm> film);

private:
    int ReadPacket(AVPacket& packet) override;

    int64_t missed = 0; // of FLAC, in samples
};

OggSong::OggSong(std::unique_ptr<OpenedFilm> film)
    : Container(std::move(film))
{
    const AVStream& sound = *context->streams[0];
    const AVCodecParameters& codec = *sound.codecpar;
    if (codec.codec_id == AV_CODEC_ID_FLAC && codec.extradata_size >= 4) {
        const int64_t before =
            SamplesBeforeFlac(*source->Reader, source->Begin, qFromBigEndian<uint16_t>(codec.extradata + 2));
        const int64_t start = av_rescale_q(before, sound.time_base, { 1, AV_TIME_BASE });
        if (start <= 0 || start >= context->duration) // a damaged page states any time
            return;
        missed = before;
        context->start_time = start;
    } else if (codec.codec_id != AV_CODEC_ID_OPUS) {
        return;
    }
    if (context->start_time > 0 && context->duration > context->start_time)
        context->duration -= context->start_time;
}

int OggSong::ReadPacket(AVPacket& packet)
{
    const int error = Container::ReadPacket(packet);
    if (error >= 0 && packet.stream_index == 0 && packet.pts >= 0 && packet.pts < missed) {
        packet.pts += missed;
        packet.dts = packet.pts;
    }
    return error;
}

} // namespace

std::optional<int64_t> NextOggSong(IAsyncReader& reader, int64_t begin)
{
    const int64_t total = FreshLengthOf(reader); // a station may still be recorded
    const auto first = NextPage(reader, begin);
    auto next = first ? NextPage(reader, first->At + 1) : std::nullopt;
    if (!next || next->BeginsStream)
        return {};
    // Most files hold only one, which their last page tells.
    int64_t from = next->At, to = total;
    for (int64_t middle = std::max(from, to - longestPage); from < to; middle = std::midpoint(from, to)) {
        const auto page = NextPage(reader, middle);
        const bool isOwn = page && page->Stream == first->Stream;
        (isOwn ? from : to) = isOwn ? page->At + 1 : middle;
        next = isOwn ? next : page;
    }
    return next && next->BeginsStream ? std::optional(next->At) : std::nullopt;
}

OggSongs::OggSongs(std::unique_ptr<OpenedFilm> film)
    : Container(std::move(film))
{
    context->streams[0]->time_base = graphTime;
    context->start_time = 0;
    context->duration_estimation_method = AVFMT_DURATION_FROM_BITRATE; // it is that of the last song
    // Their lengths make up that of the whole, which is guessed where they are many, or the disk is slow.
    constexpr std::chrono::milliseconds patience { 50 };
    const auto begun = std::chrono::steady_clock::now();
    while (OpenNext() && std::chrono::steady_clock::now() - begun < patience) { }
    if (start > 0)
        Open(0, songs.at(0));
}

bool OggSongs::Open(Time from, int64_t byte)
{
    std::unique_ptr<OpenedFilm> film;
    std::optional<int64_t> next = byte;
    do {
        if (!next)
            return false;
        byte = *next;
        film = std::make_unique<OpenedFilm>(source->Reader);
        next = NextOggSong(*source->Reader, byte);
        film->Begin = byte;
        film->Visible = next ? *next - byte : film->Visible;
    } while (film->Open({}) < 0); // stations send some without sound
    songs[from] = byte;
    song = std::make_unique<OggSong>(std::move(film));
    song->Select({ 0 });
    start = from;

    const AVStream& sound = *song->Streams().front();
    auto own = TypesOf(sound);
    for (MediaType& type : own)
        type.sampleSize += uint32_t(byte); // else a decoder would go on from one song to the next
    types = std::make_shared<const std::vector<MediaType>>(std::move(own));
    const Time lead = av_rescale_q(sound.codecpar->initial_padding, sound.time_base, graphTime); // isn't heard
    const Time end = from + std::max<Time>(song->Duration() - lead, 1);
    if (next) {
        songs[end] = *next;
        GuessDuration(end, *next);
    } else { // the last one tells it
        context->duration = av_rescale_q(end, graphTime, { 1, AV_TIME_BASE });
    }
    return true;
}

bool OggSongs::OpenNext()
{
    const auto next = songs.upper_bound(start);
    return next != songs.end() && Open(next->first, next->second);
}

PacketPtr OggSongs::Read()
{
    PacketPtr packet;
    do
        packet = song ? song->Read() : nullptr;
    while (packet ? packet->stream_index > 0 : OpenNext()); // a cover, or the end
    if (packet) {
        packet->duration = av_rescale_q(packet->duration, song->Streams().front()->time_base, graphTime);
        const Time time = song->TimeOf(*packet);
        packet->pts = packet->dts = time == noTime ? AV_NOPTS_VALUE : start + time;
    }
    return packet;
}

std::optional<Time> OggSongs::Seek(Time position, KeyFrame which)
{
    for (;;) {
        const auto [from, byte] = *std::prev(songs.upper_bound(std::max<Time>(position, 0)));
        if (from == start) {
            const auto reached = song->Seek(std::max<Time>(position - start, 0), which);
            return reached ? std::optional(start + *reached) : reached;
        }
        if (!Open(from, byte))
            return {};
    }
}

void OggSongs::GoOn()
{
    if (song)
        song->GoOn();
}
