// A film that libavformat has opened, with what it reads: the bytes of a reader, or servers.
#pragma once

#include "platform/filters/FilmServers.h"
#include "platform/graph/Roles.h"

#include <limits>

struct OpenedFilm {
    explicit OpenedFilm(std::shared_ptr<IAsyncReader> reader);
    ~OpenedFilm();
    int Open(const QString& name); // answers as libavformat does

    bool Is(const char* format) const; // "matroska", by libavformat's names
    void NoteEnd(int error);           // of reading

    // What comes in order is opened and read like a stream without an end, so that nobody waits for what stands far
    // ahead. For a seek it is a file that ends where it has come to.
    void LookAround(bool looks);
    bool IsCutOff() const { return Visible < Total && Context->pb->eof_reached; }

    const std::shared_ptr<IAsyncReader> Reader;
    const std::shared_ptr<IAddress> Address;                           // null unless the reader only names one
    std::unique_ptr<FilmServers> Servers;                              // of the address
    static constexpr std::chrono::seconds ToGoOn { 60 }, ToPart { 1 }; // so long they may take
    AVFormatContext* Context;

    // How a reader's bytes come.
    bool AreAtHand = false;                                // not on their way from a server
    bool ComeInOrder = false;                              // from their start on; what has come can be read again
    int64_t Total = 0;                                     // then
    int64_t Visible = std::numeric_limits<int64_t>::max(); // they seem to end there
    int64_t At = 0;                                        // where they are read next
    int64_t Begin = 0;                                     // all these count from there

    // Nothing ends where another program is still writing: of what breaks off there, some formats give out half a
    // picture.
    bool AwaitsWriter = false;

    bool IsLost = false; // the server, so there was more

    unsigned StreamsAtStart = 0; // of a reader's bytes; others were first named further on

private:
    bool GoesOnAnew() const;
    int OpenBytes(const QString& name);
    int OpenAddress();
    int MostRests() const;
    static int Read(void* self, uint8_t* to, int count);
    static int64_t Seek(void* self, int64_t to, int whence);

    AVIOContext* bytes = nullptr;
    int64_t lengthAtStart = 0;
    int64_t endAwaited = -1; // nothing came there for long
};
