// The servers that libavformat asks for a film's list and pieces. Each proves who it is, and gets no cookie of another.
// One that can't be reached for a while is asked again, where libavformat would pass over the piece. One thread at a
// time.
#pragma once

#include "platform/filters/Ffmpeg.h"

#include <chrono>
#include <set>

class IAddress;

class FilmServers {
public:
    explicit FilmServers(std::shared_ptr<IAddress> address);

    int Open(AVFormatContext*& film); // as avformat_open_input

    // From now on. Then whatever waits for a server gives up; so it does when the address is interrupted.
    void WaitFor(std::chrono::seconds atMost);
    bool HasGivenUp() const;
    // Before a server is asked again; false: nobody waits any longer.
    bool Rest(std::chrono::milliseconds length = std::chrono::seconds(1)) const;

    // True: since this was called last a piece broke off, and libavformat has gone on with the next one.
    bool ForgetLostPiece() { return std::exchange(hasLostPiece, false); }

    // True: since this was called last a piece wasn't to be had, and libavformat goes on behind it.
    bool ForgetLeftOutPiece() { return std::exchange(hasLeftOutPiece, false); }

private:
    struct Part { // or the film itself, as libavformat asks for them
        AVFormatContext& film;
        AVIOContext** bytes;
        QByteArray url;
        int flags;
        AVDictionary** given;   // options; null: none
        bool isFilm = !film.pb; // or its list
    };
    int OpenPart(const Part& part);
    int AskOnce(const Part& part, std::chrono::microseconds patience);
    void AddOptions(const Part& part, std::chrono::microseconds patience, AVDictionary** options) const;
    void TakeAnswer(const Part& part);
    bool RestAfter(int error, const Part& part, int attempts); // false: it isn't asked for again
    bool TryPieceBehind(const Part& part);                     // false: it doesn't come either
    void NoteWaiting();
    void NoteDoubt(const QByteArray& part, const AVIOInterruptCB& interrupt);

    const std::shared_ptr<IAddress> address;
    std::chrono::steady_clock::time_point patienceEnds;
    decltype(AVFormatContext::io_open) openPart = nullptr;
    decltype(AVFormatContext::io_close2) closePart = nullptr;
    std::set<QString> doubted;            // servers that were left while the film was opened
    QByteArray cookies;                   // each with its domain
    std::set<AVIOContext*> withoutLength; // when they were opened; the next request makes libavformat forget it
    std::set<AVIOContext*> pieces;        // and other lists, as long as they are open
    std::chrono::steady_clock::time_point lastWait, waitsSince;
    int64_t arrived = 0;               // of them, by the last wait
    bool isSilent = false;             // the connection that is waited for
    std::chrono::microseconds silence; // that a server may keep before it is asked for a piece again
    std::time_t day = 0;               // on which the server's certificate was valid; 0: today
    bool isOpen = false;               // the film
    bool hasLostPiece = false;
    bool hasLeftOutPiece = false;
    int refusals = 0;             // to wait, one after the other
    std::set<QByteArray> leftOut; // pieces, which nobody waits for again
};

// What the server of those bytes has answered: "location".
QByteArray OptionOf(AVIOContext* bytes, const char* name);
