// A media file as libavformat reads it, over any IAsyncReader, or from the server that an address names. One thread at
// a time.
//
// Most films are led to a place by their index, by their times or by the bytes of key frames that were read. Those that
// need another way have a class of their own, which Open chooses:
//   ArrivingFilm      from a server that gives no parts: as far as it has come
//   DistantSound      MP3 and AAC on a server
//   FilmInPieces      HLS and DASH
//   FilmWithoutTimes  bare H.264, HEVC and VVC: by counted times
//   FlvFilm           by the times of its tags
//   MpegFilm          recordings on the disk: by the places where their times jump
//   OggSongs          Ogg files of several songs: each like a file of its own
//   SwfFilm           always from its start
// Cameras have one too, since what they send may stop, or come late: RtspCamera, MjpegCamera.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/filters/Qualities.h"
#include "platform/filters/TimeLine.h"
#include "platform/graph/Roles.h"

#include <deque>
#include <limits>

struct OpenedFilm;

class Container {
public:
    // S_OK, VFW_E_INVALID_FILE_FORMAT when nothing knows the format, E_ACCESSDENIED when the server wants a login, or
    // what the reader answered.
    static std::unique_ptr<Container> Open(std::shared_ptr<IAsyncReader> reader, const QString& name, Result& result);
    explicit Container(std::unique_ptr<OpenedFilm> film); // for Open
    virtual ~Container();

    std::span<AVStream* const> Streams() const { return { context->streams, context->nb_streams }; }
    bool IsNamedLater(const AVStream& stream) const; // than at the file's start, as those of a recording's second film
    std::vector<int> ProgrammesOf(const AVStream& stream) const; // of a broadcast
    bool HoldsSeveralStations() const;
    Time Duration() const;            // 0: unknown. What a recording leaves out is found, and taken off, as it is read.
    Time StartTime() const;           // on the container's time line; media time counts from here
    void BeginWith(Time firstPacket); // of a song, in media time, where that is known better
    std::vector<Chapter> Chapters() const;
    int64_t BitRate() const { return context->bit_rate; } // 0: unknown
    bool IsFile(const char* format) const;                // of that format, and any part of it can be read: "matroska"
    virtual bool CanSeek() const;

    bool IsLive() const;                              // a station or a camera
    virtual bool CanReadAhead() const;                // from a server
    virtual bool IsInPieces() const { return false; } // there, as HLS and DASH have them
    Qualities OfferedQualities() const { return IsInPieces() ? Qualities(*context) : Qualities(); }

    QString Tag(const char* name) const; // "title", "artist"
    const QString& ReadStreamTitle();    // of a station: what it plays, or its own name
    bool IsStation() const;

    virtual void Select(const std::vector<int>& streams); // packets of others are left out

    // Null at the end, or when the reader was interrupted.
    virtual PacketPtr Read();
    Time TimeOf(const AVPacket& packet) const; // media time; the smallest Time when it has none
    std::optional<Time> DecodingTimeOf(const AVPacket& packet) const;
    // So much of the film before that place isn't to be had, since the last seek. No film waits there.
    virtual Time LeftOutBefore(Time /*place*/) const { return 0; }
    bool HasLostServer() const; // so Read gave nothing, though there is more

    // To the last key frame at or before `position` (media time), or to the next one from there; Read goes on with it.
    // Answers its time, or nothing when the container can't.
    enum class KeyFrame { Before, After };
    virtual std::optional<Time> Seek(Time position, KeyFrame which = KeyFrame::Before);
    bool HasCome() const { return hasCome; } // what was sought last. Else that was the last key frame that has arrived.
    virtual Time LatestPiece() const { return 0; } // of a match on the air, at the last seek

    // Says whether the index of a Matroska file names every subtitle, after a seek. That of old files only has those
    // that were read.
    bool ListsSubtitles() const { return listsSubtitles.value_or(false); }
    // To a little before that entry of a subtitle stream's index. A Seek must follow before the film goes on.
    bool JumpToSubtitle(AVStream& stream, int entry);

    // A second reader of the same file, for a look elsewhere while this one goes on. Null: it can't be opened.
    std::unique_ptr<Container> Twin() const;
    void Follow(const Container& other); // reads the same streams, and knows where their times jump

    virtual int64_t ReadUpTo() const; // in bytes
    // After the end: the file has grown. Goes on behind what was read.
    virtual void GoOn();

    // Of the last packet, where a file holds several songs. Else null: it is what its stream says.
    virtual std::shared_ptr<const std::vector<MediaType>> SongTypes() const { return nullptr; }

protected:
    // Each kind of film has its own way with some of these.
    virtual bool GoTo(Time position, KeyFrame which); // or thereabouts
    virtual bool Jump(Time position, KeyFrame which); // the same by the file's own times, which may jump
    virtual Time SkimTo(Time /*position*/, Time from) { return from; } // from a key frame to the last one before it
    virtual void ForgetRead();                                         // before each jump
    virtual int ReadPacket(AVPacket& packet);                          // as av_read_frame
    virtual bool NoteProgress(const AVPacket&) { return true; }        // false: the packet has come before
    virtual bool MayTimesJump() const;                                 // as those of broadcasts and joined files
    virtual void FindJumps() { }                                       // by Open. A twin is told of them.

    bool Reopen();
    PacketPtr ReadNext(); // in a seek: nobody waits for what hasn't come
    std::optional<Time> ReadToKeyFrame(Time from = noTime);
    void ForgetEnd();
    void GuessDuration(Time time, int64_t byte);

    static constexpr Time noTime = std::numeric_limits<Time>::min();

    std::unique_ptr<OpenedFilm> source;
    AVFormatContext* context;      // of the source
    int mainStream = -1;           // the one that seeking goes by: of the selected ones, the film
    std::deque<PacketPtr> ready;   // read while seeking, given out first
    std::vector<int64_t> lastTime; // for each stream, the dts that was read last
    TimeLine timeLine;             // of formats whose times may jump
    bool hasCome = true;           // what was sought last

    // Where times jump they lead no seek: places in the file do, of which their shift is known.
    struct Mark {
        int64_t Byte = 0;
        Time Shift = 0;
    };
    std::map<Time, Mark> marks;
    bool hasJumps = false; // found when it was opened

private:
    static std::unique_ptr<Container> OpenPlain(
        std::shared_ptr<IAsyncReader> reader, const QString& name, Result& result);
    void CountFromProgramme();
    Time LastArrived(Time position);
    std::optional<Time> LookBack(Time latest, Time position);
    bool IsShownBy(Time position);
    bool ListsUnreadSubtitles() const;
    bool GoToFirstByte();
    void MendTimes(AVPacket& packet);
    std::optional<Time> SeekLast(Time there, Time missing);

    QByteArray stationNews;
    QString streamTitle;

    bool skipsKnown = false;  // after GoOn: drops what was given out before
    int64_t furthestByte = 0; // of the packets that were read
    Time soughtPlace = 0;
    bool isShort = false; // no packet of that place has been read yet
    std::optional<bool> listsSubtitles;
    bool lacksLength = false;    // it states none, and its last packet doesn't tell it
    Time nextGuess = 3 * second; // at its length, or that of what comes in order
    bool isPadded = false;       // its sound has empty packets
};
