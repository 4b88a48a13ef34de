#include "platform/filters/FilmServers.h"

#include "platform/filters/AddressReader.h"
#include "platform/filters/PieceReader.h"
#include "platform/filters/ServerTrust.h"
#include "platform/text/FileName.h"

#include <thread>

extern "C" {
#include <libavutil/opt.h>
}

using namespace std::chrono_literals;

namespace {

// How long an open connection may be silent before another one is made.
constexpr std::chrono::microseconds longestAtFirst = 15s, longestLater = 8s, longestOfAll = 16s;
constexpr std::chrono::microseconds longestWait = 64s; // for one that is being made

bool HasLogin(const QByteArray& address) { return address.split('/').value(2).contains('@'); }

// Who may get a login has to prove who it is: the film's own server, and any that is named with one; and all where the
// film's did. Answers with the day on which the certificate was valid.
std::time_t Trust(QByteArray part, const QByteArray& film, AVDictionary** options)
{
    if (part.startsWith("crypto+")) // an encrypted piece
        part.remove(0, 7);
    const QString server = ServerTrust::ServerOf(NameFromNative(part));
    const bool hasLogin = HasLogin(part);
    const bool getsLogin = server == ServerTrust::ServerOf(NameFromNative(film)) || hasLogin;
    const auto accepted = ServerTrust::Of(NameFromNative(part));
    const bool isChecked =
        accepted ? !accepted->Name.isEmpty() || hasLogin : getsLogin || film.toLower().startsWith("https:");
    av_dict_set(options, "tls_verify", isChecked ? "1" : "0", 0);
    if (accepted && isChecked) {
        av_dict_set(options, "ca_file", accepted->File.constData(), 0);
        av_dict_set(options, "verifyhost", accepted->Name.constData(), 0);
    }
    return accepted ? accepted->Day : 0;
}

// libavformat sends a cookie that names no domain to every server. It takes the port for a part of the domain.
QByteArray CookiesFrom(AVIOContext* opened, const QByteArray& url)
{
    const QByteArray place = OptionOf(opened, "location");
    const QByteArray server = (place.isEmpty() ? url : place).split('/').value(2).split('@').last();
    QByteArrayList cookies = OptionOf(opened, "cookies").split('\n');
    cookies.removeAll({});
    for (QByteArray& cookie : cookies) {
        if (!cookie.toLower().contains("domain="))
            cookie += "; domain=" + server;
    }
    return cookies.join('\n');
}

// Nothing is said to the server.
bool ShakesHands(const QString& server, const QByteArray& film, bool hasToProve, const AVIOInterruptCB& interrupt)
{
    AVDictionary* options = nullptr;
    (void)Trust(server.toLatin1(), film, &options);
    av_dict_set(&options, "tls_verify", hasToProve ? "1" : "0", 0);
    av_dict_set_int(&options, "rw_timeout", longestLater.count(), 0);
    const QByteArray address = "tls" + server.sliced(server.indexOf(':')).toLatin1();
    AVIOContext* handshake = nullptr;
    const bool isDone = avio_open2(&handshake, address.constData(), AVIO_FLAG_READ, &interrupt, &options) >= 0;
    av_dict_free(&options);
    avio_closep(&handshake);
    return isDone;
}

void SetAddress(AVFormatContext& film, const QByteArray& place)
{
    av_freep(&film.url);
    film.url = av_strdup(place.constData());
}

bool IsRefused(int error) // whoever asks again gets the same answer
{
    for (const int refusal : { AVERROR_HTTP_BAD_REQUEST, AVERROR_HTTP_UNAUTHORIZED, AVERROR_HTTP_FORBIDDEN,
             AVERROR_HTTP_NOT_FOUND, AVERROR_HTTP_OTHER_4XX, AVERROR_PROTOCOL_NOT_FOUND, AVERROR_INVALIDDATA,
             AVERROR(EINVAL), AVERROR(ENOMEM) }) {
        if (error == refusal)
            return true;
    }
    return false;
}

// Many television services allow one connection, and count the one before for a moment after it was closed. It may have
// been this address's own, when somebody looked what it is.
bool MayStillCount(int error)
{
    return error == AVERROR_HTTP_FORBIDDEN || error == AVERROR_HTTP_OTHER_4XX || error == AVERROR_HTTP_SERVER_ERROR;
}

// Some servers send AAC as MP3, or a list of pieces as text. Newer versions of libavformat trust the type that they
// name more than the bytes, so it is hidden here.
int LookAtFormat(AVIOContext& bytes, const AVInputFormat*& format, const char* name, unsigned from, unsigned to)
{
    const AVClass* const type = std::exchange(bytes.av_class, nullptr);
    const int score = av_probe_input_buffer2(&bytes, &format, name, nullptr, from, to);
    bytes.av_class = type;
    return score;
}

// A few bytes, which stay there for who reads next.
QByteArray StartOf(AVIOContext& bytes)
{
    constexpr int enough = 15;
    (void)avio_r8(&bytes);
    if (bytes.eof_reached) // a seek would make libavformat wait for a silent server once more
        return {};
    avio_seek(&bytes, 0, SEEK_SET);
    if (bytes.buf_end - bytes.buf_ptr < enough) { // reading on and seeking back might take another connection
        const AVInputFormat* format = nullptr;
        (void)LookAtFormat(bytes, format, nullptr, 0, 2 << 10);
    }
    return QByteArray(reinterpret_cast<const char*>(bytes.buf_ptr), bytes.buf_end - bytes.buf_ptr).left(enough);
}

// In the place of a piece: a train's or a hotel's network wants a login first.
bool IsWebPage(AVIOContext& bytes)
{
    if (!OptionOf(&bytes, "mime_type").startsWith("text/html"))
        return false;
    const QByteArray text = StartOf(bytes).trimmed().toLower();
    return text.startsWith("<!doctype html") || text.startsWith("<html");
}

// Newer versions of libavformat take the end of an answer in chunks for a break, and then refuse the list of a DASH
// film.
void TakeWholeList(AVIOContext& bytes)
{
    constexpr unsigned longest = 1 << 20;
    const AVInputFormat* format = nullptr;
    (void)LookAtFormat(bytes, format, nullptr, longest - 1, longest);
    if (bytes.error == AVERROR(EIO)) {
        bytes.error = 0;
        bytes.eof_reached = 1;
    }
}

// A station begins within a frame. libavformat then wants 128 KB of an MP3, and they come hardly faster than they play.
bool IsMP3Station(AVIOContext& bytes)
{
    constexpr int fourFrames = 8 << 10; // of the longest; libavformat is half sure then
    if (avio_size(&bytes) >= 0)
        return false;
    // By chance that much may look like another format, too. Hardly both of its halves do.
    for (const auto& [from, to] : { std::pair(0, fourFrames), { 0, fourFrames / 2 }, { fourFrames / 2, fourFrames } }) {
        const AVInputFormat* format = nullptr;
        const int score = LookAtFormat(bytes, format, nullptr, unsigned(from), unsigned(to));
        if (score >= AVPROBE_SCORE_RETRY && format == av_find_input_format("mp3"))
            return true;
    }
    return false;
}

// Null: libavformat finds it out.
const AVInputFormat* FormatOf(AVIOContext& bytes, const char* address)
{
    const QByteArray start = StartOf(bytes);
    const bool isXml = start.contains("<?xml") || start.contains("<MPD"); // '<' alone may be a station's first byte
    const AVInputFormat* format = nullptr;
    if (start.startsWith("#EXTM3U")) // what tells a list of pieces from one of songs may come late
        (void)LookAtFormat(bytes, format, "list.m3u8", 0, 0);
    else if (isXml && avio_size(&bytes) < 0)
        (void)LookAtFormat(bytes, format, address, 0, 0);
    if (format && format == av_find_input_format("hls"))
        return format;
    if (format && format == av_find_input_format("dash")) {
        TakeWholeList(bytes);
        return format;
    }
    const QByteArray type = OptionOf(&bytes, "mime_type");
    if (!type.startsWith("audio/mpeg") && !type.startsWith("audio/mp3"))
        return nullptr;
    if (IsMP3Station(bytes))
        return av_find_input_format("mp3");
    format = nullptr;
    (void)LookAtFormat(bytes, format, address, 0, 0);
    return format;
}

} // namespace

QByteArray OptionOf(AVIOContext* bytes, const char* name)
{
    uint8_t* value = nullptr;
    av_opt_get(bytes, name, AV_OPT_SEARCH_CHILDREN, &value);
    const QByteArray text(reinterpret_cast<const char*>(value));
    av_free(value);
    return text;
}

FilmServers::FilmServers(std::shared_ptr<IAddress> address)
    : address(std::move(address))
    , silence(longestLater)
{
}

void FilmServers::WaitFor(std::chrono::seconds atMost) { patienceEnds = std::chrono::steady_clock::now() + atMost; }

bool FilmServers::HasGivenUp() const
{
    return address->IsInterrupted() || std::chrono::steady_clock::now() > patienceEnds;
}

bool FilmServers::Rest(std::chrono::milliseconds length) const
{
    const auto end = std::chrono::steady_clock::now() + length;
    while (!HasGivenUp() && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(50ms);
    return !HasGivenUp();
}

int FilmServers::Open(AVFormatContext*& film)
{
    film->interrupt_callback.opaque = this;
    film->interrupt_callback.callback = [](void* opaque) { // also while it connects, in the thread that does
        auto& self = *static_cast<FilmServers*>(opaque);
        ServerTrust::Day = self.day;
        self.NoteWaiting();
        // While it hears nothing but yes, libavformat 9 asks on and on for the next packet of a DASH film.
        constexpr int tooOften = 1000;
        self.refusals = self.HasGivenUp() ? self.refusals + 1 : 0;
        return int(self.refusals % tooOften != 0);
    };
    film->opaque = this;
    openPart = film->io_open;
    film->io_open = [](AVFormatContext* opened, AVIOContext** bytes, const char* url, int flags, AVDictionary** given) {
        return static_cast<FilmServers*>(opened->opaque)->OpenPart({ *opened, bytes, url, flags, given });
    };
    closePart = film->io_close2;
    film->io_close2 = [](AVFormatContext* opened, AVIOContext* bytes) {
        auto& self = *static_cast<FilmServers*>(opened->opaque);
        self.pieces.erase(bytes);
        // Each of these seems to break off at its end.
        const bool isWhole = self.withoutLength.erase(bytes) && bytes->error == AVERROR(EIO);
        if (bytes->error < 0 && bytes->error != AVERROR_EOF && bytes->error != AVERROR_EXIT && !isWhole) {
            self.hasLostPiece = true;
            self.silence = std::min<std::chrono::microseconds>(self.silence * 2, longestOfAll); // it may need its time
        }
        return self.closePart(opened, bytes);
    };
    AVDictionary* options = nullptr;
    av_dict_set(&options, "extension_picky", "0", 0); // many name the pieces .jpg, .php or not at all
    av_dict_set(&options, "protocol_whitelist", IAddress::allowedProtocols, 0);
    av_dict_set(&options, "reconnect", "1", 0); // where the connection broke
    av_dict_set(&options, "reconnect_streamed", "1", 0);
    av_dict_set(&options, "reconnect_delay_max", "30", 0);
    av_dict_set(&options, "http_multiple", "0", 0);       // pieces that come at the same time delay each other
    av_dict_set(&options, "rtsp_flags", "prefer_tcp", 0); // hardly any firewall lets the other way through
    av_dict_set(&options, "tls_verify", "0", 0); // of a camera: nobody vouches for one. Trust says it for all others
    const int error = avformat_open_input(&film, address->Address().constData(), nullptr, &options);
    av_dict_free(&options);
    isOpen = error >= 0;
    if (isOpen && film->iformat != av_find_input_format("dash")) // others are asked for anew where they were found
        SetAddress(*film, address->Address());
    if (isOpen && film->pb)
        av_opt_set_int(film->pb, "reconnect", 1, AV_OPT_SEARCH_CHILDREN);
    if (isOpen && film->iformat == av_find_input_format("hls"))
        film->pb->error = 0; // of its list, see TakeWholeList. The film's end would look like a break, too.
    return error;
}

int FilmServers::OpenPart(const Part& part)
{
    auto patience = part.isFilm ? longestAtFirst : silence;
    for (int attempts = 1;; attempts++, patience = std::min<std::chrono::microseconds>(patience * 2, longestWait)) {
        const int error = AskOnce(part, patience);
        if (error >= 0 || !RestAfter(error, part, attempts))
            return error;
    }
}

int FilmServers::AskOnce(const Part& part, std::chrono::microseconds patience)
{
    AVDictionary* options = nullptr;
    if (part.given)
        av_dict_copy(&options, *part.given, 0);
    day = Trust(part.url, address->Address(), &options);
    AddOptions(part, patience, &options);
    const int error = openPart(&part.film, part.bytes, part.url.constData(), part.flags, &options);
    av_dict_free(&options);
    // Many servers that once sent Windows Media in chunks have plain files today. Only for those libavformat takes a
    // login along.
    const bool mayBePlain = error == AVERROR_INVALIDDATA || (error == AVERROR_HTTP_UNAUTHORIZED && HasLogin(part.url));
    if (constexpr QByteArrayView inChunks("mmsh:"); mayBePlain && part.url.startsWith(inChunks)) {
        Part plain = part;
        plain.url.replace(0, inChunks.size(), "http:");
        return AskOnce(plain, patience);
    }
    if (error >= 0 && isOpen && IsWebPage(**part.bytes)) {
        (void)closePart(&part.film, *part.bytes);
        *part.bytes = nullptr;
        return AVERROR(EIO);
    }
    if (error >= 0)
        TakeAnswer(part);
    else if (error == AVERROR(EIO) && !isOpen)
        NoteDoubt(part.url, part.film.interrupt_callback);
    return error;
}

// The parts of a film are fetched without the options of its list.
void FilmServers::AddOptions(const Part& part, std::chrono::microseconds patience, AVDictionary** options) const
{
    if (const QByteArray proxy = address->Proxy(); !proxy.isEmpty())
        av_dict_set(options, "http_proxy", proxy.constData(), 0);
    // In an encrypted piece libavformat takes a break for the end, and makes noise of what still comes.
    const auto wait = part.url.startsWith("crypto") ? std::max(patience, longestOfAll) : patience;
    av_dict_set_int(options, "rw_timeout", wait.count(), 0);
    if (!part.isFilm)
        av_dict_set(options, "reconnect_delay_max", "3", 0);
    if (!cookies.isEmpty())
        av_dict_set(options, "cookies", cookies.constData(), 0);
}

void FilmServers::TakeAnswer(const Part& part)
{
    AVIOContext* const bytes = *part.bytes;
    cookies = CookiesFrom(bytes, part.url);
    if (!cookies.isEmpty())
        av_opt_set(bytes, "cookies", cookies.constData(), AV_OPT_SEARCH_CHILDREN);
    const bool hasLength = avio_size(bytes) >= 0;
    if (!hasLength)
        withoutLength.insert(bytes);
    leftOut.erase(part.url);
    if (!part.isFilm) {
        if (!hasLength && part.film.iformat == av_find_input_format("dash") && part.url == part.film.url)
            TakeWholeList(*bytes); // of a channel, once more
        pieces.insert(bytes);
        return;
    }
    // Behind redirects. libavformat seeks the pieces of a DASH film beside the address that it was given.
    if (const QByteArray place = OptionOf(bytes, "location"); !place.isEmpty())
        SetAddress(part.film, place);
    // For what it connects to later, and for all pieces of a DASH film.
    av_opt_set_int(bytes, "rw_timeout", silence.count(), AV_OPT_SEARCH_CHILDREN);
    if (!hasLength) // a list may end here
        av_opt_set_int(bytes, "reconnect", 0, AV_OPT_SEARCH_CHILDREN);
    if (const AVInputFormat* const format = FormatOf(*bytes, part.url.constData()))
        part.film.iformat = format;
}

bool FilmServers::RestAfter(int error, const Part& part, int attempts)
{
    if (!isOpen) {
        constexpr auto longestCounted = 800ms;
        if (!part.isFilm || !MayStillCount(error) || address->HasRefused)
            return false;
        const auto counted = 50ms * (1 << attempts);
        if (counted <= longestCounted && Rest(counted))
            return true;
        address->HasRefused = true; // another splitter may try, which needn't wait again
        return false;
    }
    // Newer versions of libavformat ask here for the pieces of DASH films, too. FilmInPieces leads back to those.
    if (part.film.iformat == av_find_input_format("dash"))
        return false;
    constexpr int enoughAttempts = 3; // where only this piece fails
    if (IsRefused(error) || leftOut.contains(part.url)) {
        hasLeftOutPiece = true;
        leftOut.insert(part.url);
        return false;
    }
    if (attempts < enoughAttempts || !TryPieceBehind(part))
        return Rest();
    leftOut.insert(part.url); // unless it comes now
    return true;
}

// Ten times a second while a server keeps somebody waiting, and with every request. Whatever breaks off then goes on
// where it was. libavformat would ask for the next piece over the same connection, and take what still comes of the old
// one for its answer. At other times that is off: it would take the end of a piece without a length for a break.
void FilmServers::NoteWaiting()
{
    constexpr auto shortRest = 1s, shortSilence = 2s;
    const auto now = std::chrono::steady_clock::now();
    const int64_t before = std::exchange(arrived, 0);
    for (AVIOContext* piece : pieces) {
        int64_t place = 0; // a new request begins there
        av_opt_get_int(piece, "offset", AV_OPT_SEARCH_CHILDREN, &place);
        arrived += piece->pos + place;
    }
    if (arrived != before || now - std::exchange(lastWait, now) > shortRest)
        waitsSince = now;
    if (std::exchange(isSilent, now - waitsSince > shortSilence) == isSilent)
        return;
    for (AVIOContext* piece : pieces) {
        av_opt_set_int(piece, "reconnect", isSilent && !withoutLength.contains(piece), AV_OPT_SEARCH_CHILDREN);
        av_opt_set_int(piece, "rw_timeout", longestOfAll.count(), AV_OPT_SEARCH_CHILDREN); // of a new connection
    }
}

// Nobody waits for it, nor for the lists that name it.
bool FilmServers::TryPieceBehind(const Part& part)
{
    if (part.film.iformat != av_find_input_format("hls"))
        return false;
    const auto askOnce = [](AVFormatContext* film, AVIOContext** bytes, const char* url, int flags,
                             AVDictionary** given) {
        auto& self = *static_cast<FilmServers*>(film->opaque);
        return self.AskOnce({ *film, bytes, url, flags, given }, self.silence);
    };
    AVIOContext* bytes = nullptr;
    const QByteArray next = PieceReader(part.film, askOnce).PieceBehind(part.url);
    const bool isThere = !next.isEmpty() && askOnce(&part.film, &bytes, next.constData(), AVIO_FLAG_READ, nullptr) >= 0;
    if (isThere)
        (void)part.film.io_close2(&part.film, bytes);
    return isThere;
}

// libavformat doesn't say why it has left a server, and goes on with the next piece of the same.
void FilmServers::NoteDoubt(const QByteArray& part, const AVIOInterruptCB& interrupt)
{
    const QString place = NameFromNative(part.sliced(part.startsWith("crypto+") ? 7 : 0));
    const QString server = ServerTrust::ServerOf(place);
    if (!server.startsWith(u"https:") || !doubted.insert(server).second)
        return;
    ServerTrust::LeftPlace = place;
    if (!ShakesHands(server, address->Address(), true, interrupt)
        && ShakesHands(server, address->Address(), false, interrupt))
        WaitFor(0s);
}
