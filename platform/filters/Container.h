// A media file as libavformat reads it, over any IAsyncReader, or from the server that an address names. One thread at
// a time.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/filters/Qualities.h"
#include "platform/filters/TimeLine.h"
#include "platform/graph/Roles.h"

#include <deque>
#include <limits>

class FilmServers;
class IAddress;
class PieceReader;

class Container {
public:
    // S_OK, VFW_E_INVALID_FILE_FORMAT when nothing knows the format, E_ACCESSDENIED when the server wants a login, or
    // what the reader answered.
    static std::unique_ptr<Container> Open(std::shared_ptr<IAsyncReader> reader, const QString& name, Result& result);
    ~Container();

    std::span<AVStream* const> Streams() const { return { context->streams, context->nb_streams }; }
    Time Duration() const;            // 0: unknown. What a recording leaves out is found, and taken off, as it is read.
    Time StartTime() const;           // on the container's time line; media time counts from here
    void BeginWith(Time firstPacket); // of a song, in media time, where that is known better
    std::vector<Chapter> Chapters() const;
    bool CanSeek() const;
    bool IsMatroskaFile() const;
    bool IsTransportFile() const; // of MPEG
    bool IsMp4Song() const;       // with no more than a cover
    bool CanReadAhead() const;    // from a server
    bool IsInPieces() const;      // there, as HLS and DASH have them
    Qualities OfferedQualities() const { return IsInPieces() ? Qualities(*context) : Qualities(); }
    int64_t BitRate() const { return context->bit_rate; }                // 0: unknown
    bool IsLive() const { return address && !CanSeek() && !Duration(); } // a station or a camera

    QString Tag(const char* name) const; // "title", "artist"
    const QString& StreamTitle();        // of a station: what it plays, or its own name

    bool IsStation() const;

    void Select(const std::vector<int>& streams); // packets of others are left out

    // Null at the end, or when the reader was interrupted.
    PacketPtr Read();
    Time TimeOf(const AVPacket& packet) const; // media time; the smallest Time when it has none
    std::optional<Time> DecodingTimeOf(const AVPacket& packet) const;
    bool HasLostServer() const { return isLost; } // so Read gave nothing, though there is more

    // To the last key frame at or before `position` (media time), or to the next one from there; Read goes on with it.
    // Answers its time, or nothing when the container can't.
    enum class KeyFrame { Before, After };
    std::optional<Time> Seek(Time position, KeyFrame which = KeyFrame::Before);
    bool HasCome() const { return hasCome; } // what was sought last. Else that was the last key frame that has arrived.

    // Of Matroska, after a seek: the index names every subtitle. That of old files only has those that were read.
    bool ListsSubtitles() const { return listsSubtitles.value_or(false); }
    // To a little before that entry of a subtitle stream's index. A Seek must follow before the film goes on.
    bool JumpToSubtitle(AVStream& stream, int entry);

    // A second reader of the same file, for a look elsewhere while this one goes on. Null: it can't be opened.
    std::unique_ptr<Container> Twin() const;
    void Follow(const Container& other); // reads the same streams, and knows where their times jump

    int64_t ReadUpTo() const { return std::max<int64_t>(at, 1); } // in bytes
    // After the end: the file has grown. Goes on behind what was read.
    void GoOn();

private:
    Container() = default;
    int OpenBytes(const QString& name);
    int OpenAddress();
    bool IsFlash() const;
    bool Reopen();
    void LookAround(bool looks);
    void GuessDuration(Time time, int64_t byte);
    Time LastArrived(Time position);
    Time SkimTo(Time from, Time position);
    void ForgetEnd();
    void ForgetRead();
    bool Jump(Time position, KeyFrame which);
    bool ListsUnreadSubtitles() const;
    bool MoveTo(Time position, KeyFrame which);
    bool GoToFirstByte();
    bool GoToFirstPiece();
    bool NeedsPieces();
    PacketPtr ReadNext(); // in a seek: nobody waits for what hasn't come
    int ReadPacket(AVPacket& packet);
    bool MissesPieces(const AVPacket* next);
    bool GoBackToPieces();
    bool HasComeBefore(const AVPacket& packet);
    void MendTimes(AVPacket& packet);
    std::optional<Time> ReadToKeyFrame(Time from = std::numeric_limits<Time>::min());
    std::optional<Time> SeekLast(Time there, Time missing);

    std::shared_ptr<IAsyncReader> reader;
    int atOnce = 0;                                        // bytes that are asked of it
    bool comesInOrder = false;                             // from its start on; what has come can be read again
    bool hasCome = true;                                   // what was sought last
    Time nextGuess = 3 * second;                           // at its length
    int64_t total = 0;                                     // bytes
    int64_t visible = std::numeric_limits<int64_t>::max(); // it seems to end there
    int64_t at = 0;                                        // where it is read next
    AVFormatContext* context = nullptr;
    AVIOContext* bytes = nullptr; // of the reader

    // Null unless the reader only names an address.
    std::shared_ptr<IAddress> address;
    std::unique_ptr<FilmServers> servers;
    std::unique_ptr<PieceReader> pieces; // reads the film since the first seek, where it is needed
    std::optional<bool> needsPieces;

    // Of a film in pieces.
    struct Front {
        Time Start = 0, End = 0; // of the last packet's decoding
    };
    std::map<int, Front> fronts; // of its streams, since the last seek
    Time soughtLast = 0;
    int returns = 0;         // to pieces that are missing, since the last new packet
    int answeredReturns = 0; // those after which known packets came again
    bool isAnswered = false; // the last one
    bool hasGaps = false;    // of its own

    bool isLost = false; // the server
    QByteArray stationNews;
    QString streamTitle;

    int mainStream = -1;           // the one that seeking goes by: of the selected ones, the film
    std::deque<PacketPtr> ready;   // read while seeking, given out first
    std::vector<int64_t> lastTime; // for each stream, the dts that was read last
    bool skipsKnown = false;       // after GoOn: drops what was given out before
    int64_t furthestByte = 0;      // of the packets that were read
    std::optional<bool> listsSubtitles;

    // Of formats whose times may jump. Where they do, they lead no seek: the key frames that were read do.
    TimeLine timeLine;
    bool isPadded = false; // its sound has empty packets
    struct Mark {
        int64_t Byte = 0;
        Time Shift = 0;
    };
    std::map<Time, Mark> marks;
};
