#include "platform/filters/OpenedFilm.h"

#include "platform/filters/AddressReader.h"
#include "platform/filters/SplitterBase.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/filters/WavLength.h"
#include "platform/text/FileName.h"

#include <QtEndian>

#include <algorithm>
#include <thread>

extern "C" {
#include <libavutil/avstring.h>
#include <libavutil/opt.h>
}

namespace {

constexpr std::chrono::milliseconds rest { 50 }; // of another program that writes a file

constexpr int readSize = 64 * 1024;
constexpr int smallRead = 4 * 1024; // of what is still arriving: nobody waits for more than is needed

// In MP4 files they are a track of text, and would play as subtitles. libavformat knows them only where it can look
// around.
void TakeOutChapters(const AVFormatContext& film, IAsyncReader& reader, int64_t tableEnd)
{
    constexpr int64_t atOnce = 1 << 20, longestReference = 8; // the table may be any size
    QByteArray table;
    for (int64_t at = 0; at < tableEnd; at += atOnce) {
        table.resize(qsizetype(std::min(atOnce + longestReference - 1, tableEnd - at)));
        size_t got = 0;
        (void)reader.SyncRead(at, std::as_writable_bytes(std::span(table.data(), size_t(table.size()))), got);
        table.truncate(qsizetype(got));
        for (AVStream* stream : std::span(film.streams, film.nb_streams)) {
            QByteArray reference = "chap....";
            qToBigEndian(int32_t(stream->id), reference.data() + 4);
            if (!table.contains(reference))
                continue;
            stream->codecpar->codec_type = AVMEDIA_TYPE_DATA;
            stream->codecpar->codec_id = AV_CODEC_ID_BIN_DATA;
            stream->discard = AVDISCARD_ALL;
        }
    }
}

// An AVI film may carry whole files of subtitles. One behind another is only recognised when it is read again.
void FindMissedSubtitles(AVFormatContext& film)
{
    constexpr int mostPackets = 100; // they stand at the beginning
    const std::span streams(film.streams, film.nb_streams);
    const auto find = [streams](bool known) {
        return std::ranges::find_if(streams, [known](const AVStream* stream) {
            const AVCodecParameters& track = *stream->codecpar;
            return track.codec_type == AVMEDIA_TYPE_SUBTITLE && (track.codec_id != AV_CODEC_ID_NONE) == known
                && avformat_index_get_entries_count(stream) > 0;
        });
    };
    const auto missed = find(false);
    if (missed == streams.end() || find(true) == streams.end())
        return;
    // By its own index: a film may begin without a key frame, or its sound later than its pictures.
    const auto goToStart = [&] { av_seek_frame(&film, (*missed)->index, 0, AVSEEK_FLAG_ANY); };
    goToStart();
    const PacketPtr packet(av_packet_alloc());
    for (int i = 0; i < mostPackets && find(false) != streams.end(); i++) {
        if (av_read_frame(&film, packet.get()) < 0)
            break;
        av_packet_unref(packet.get());
    }
    goToStart();
}

} // namespace

OpenedFilm::OpenedFilm(std::shared_ptr<IAsyncReader> reader)
    : Reader(std::move(reader))
    , Address(std::dynamic_pointer_cast<IAddress>(Reader))
    , Context(avformat_alloc_context())
{
}

OpenedFilm::~OpenedFilm()
{
    if (Servers)
        Servers->WaitFor(ToPart);
    avformat_close_input(&Context);
    if (bytes)
        av_freep(&bytes->buffer);
    avio_context_free(&bytes);
}

int OpenedFilm::Open(const QString& name) { return Address ? OpenAddress() : OpenBytes(name); }

int OpenedFilm::OpenAddress()
{
    constexpr std::chrono::seconds toAnswer { 20 };
    Servers = std::make_unique<FilmServers>(Address);
    Servers->WaitFor(toAnswer);
    const int error = Servers->Open(Context);
    if (error < 0)
        return error;
    if (!GoesOnAnew())
        av_opt_set_int(Context->pb, "reconnect_streamed", 0, AV_OPT_SEARCH_CHILDREN);
    Address->HasLength = Context->pb && avio_size(Context->pb) > 0;
    Servers->WaitFor(ToGoOn);
    Context->use_wallclock_as_timestamps = Is("mpjpeg"); // a camera sends at any rate, and states none
    return avformat_find_stream_info(Context, nullptr);
}

int OpenedFilm::OpenBytes(const QString& name)
{
    const auto pin = std::dynamic_pointer_cast<Pin>(Reader);
    AreAtHand = !pin || !Query<IAMOpenProgress>(&pin->filter);
    PassOverSpots(*Reader);
    bytes = avio_alloc_context(static_cast<uint8_t*>(av_malloc(readSize)), readSize, 0, this, Read, nullptr, Seek);
    bytes->seekable = Reader->CanSeek() ? AVIO_SEEKABLE_NORMAL : 0;
    int64_t arrived = 0;
    (void)Reader->Length(lengthAtStart, arrived);
    ComeInOrder = !Reader->CanSeek() && Reader->Length(Total, arrived) == S_OK && Total > 0;
    Context->pb = bytes;
    Context->flags |= AVFMT_FLAG_CUSTOM_IO;
    AVDictionary* options = nullptr;
    av_dict_set(&options, "extension_picky", "0", 0); // for a list of pieces on a server
    // The name helps where the bytes alone leave two formats open.
    int error = avformat_open_input(&Context, NativeName(name).constData(), nullptr, &options);
    av_dict_free(&options);
    if (error < 0)
        return error;
    StreamsAtStart = Context->nb_streams;
    const int64_t headerEnd = avio_tell(bytes);
    error = avformat_find_stream_info(Context, nullptr);
    if (error >= 0 && ComeInOrder && Is("mov"))
        TakeOutChapters(*Context, *Reader, headerEnd);
    if (error >= 0 && bytes->seekable && Is("avi"))
        FindMissedSubtitles(*Context);
    return error;
}

int OpenedFilm::Read(void* opaque, uint8_t* to, int count)
{
    auto& self = *static_cast<OpenedFilm*>(opaque);
    const int most = std::min(count, self.AreAtHand ? readSize : smallRead);
    const size_t wanted = size_t(std::clamp<int64_t>(self.Visible - self.At, 0, most));
    if (wanted == 0)
        return AVERROR_EOF;
    size_t actual = 0;
    const auto read = [&] {
        return self.Reader->SyncRead(self.Begin + self.At, { reinterpret_cast<std::byte*>(to), wanted }, actual);
    };
    Result result = read();
    const bool mayGrow = self.AwaitsWriter && self.endAwaited != self.At;
    for (int rests = 0; mayGrow && !actual && !Failed(result) && rests < self.MostRests(); rests++) {
        std::this_thread::sleep_for(rest);
        result = read();
    }
    if (mayGrow && !actual)
        self.endAwaited = self.At;
    if (self.At == 0)
        MendWavLength({ to, actual }, self.lengthAtStart);
    self.At += int64_t(actual);
    if (actual)
        return int(actual);
    self.IsLost = result == VFW_E_TIMEOUT; // the reader has given its server up
    return Failed(result) ? AVERROR_EXIT : AVERROR_EOF;
}

// Who has had the file open without writing may have finished it long ago.
int OpenedFilm::MostRests() const
{
    constexpr int ofWriter = 60, ofOthers = 20;
    if (!AreAtHand || !IsBeingWritten(Reader.get()))
        return 0;
    int64_t length = 0, available = 0;
    (void)Reader->Length(length, available);
    return length > lengthAtStart ? ofWriter : ofOthers;
}

int64_t OpenedFilm::Seek(void* opaque, int64_t to, int whence)
{
    auto& self = *static_cast<OpenedFilm*>(opaque);
    int64_t total = 0, available = 0;
    if (Failed(self.Reader->Length(total, available)) || total < 0)
        return AVERROR(ENOSYS);
    constexpr int64_t unknownSize = int64_t(1) << 50; // else libavformat cuts the last packet off there
    if (whence & AVSEEK_SIZE)
        return self.AwaitsWriter && self.MostRests() ? unknownSize
            : self.ComeInOrder                       ? total
                                                     : std::min(total - self.Begin, self.Visible);
    const int from = whence & ~AVSEEK_FORCE;
    return self.At = from == SEEK_SET ? to : from == SEEK_CUR ? self.At + to : total + to;
}

void OpenedFilm::LookAround(bool looks)
{
    Visible = std::numeric_limits<int64_t>::max();
    bytes->seekable = looks ? AVIO_SEEKABLE_NORMAL : 0;
    if (looks)
        (void)Reader->Length(Total, Visible);
    else
        bytes->eof_reached = bytes->error = 0;
}

bool OpenedFilm::Is(const char* format) const { return av_match_name(format, Context->iformat->name); }

void OpenedFilm::NoteEnd(int error)
{
    if (!Address)
        return;
    const bool isAtEnd = error == AVERROR_EOF || !(GoesOnAnew() || avio_size(Context->pb) >= 0);
    IsLost = !Address->IsInterrupted() && (Servers->HasGivenUp() || !isAtEnd);
}

// A station or a camera that breaks off goes on when the server is asked again. Any other item that can't be sought
// would begin anew, even after its end, which nobody can tell from a fault where the server gives no length.
bool OpenedFilm::GoesOnAnew() const
{
    return !Context->pb || !OptionOf(Context->pb, "icy_metadata_headers").isEmpty()
        || av_match_name(Context->iformat->name, "dash,flv,h264,hevc,hls,mjpeg,mpegts,mpjpeg");
}
