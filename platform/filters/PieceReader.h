// A film in pieces, as an HLS list names them, read on from any of them. libavformat can't lead all films elsewhere:
// its MP4 reader goes on looking for what came next before, behind an advertisement it looks for times that the pieces
// don't have, and where the sound has a list of its own it passes over the key frame that is decoded before the sound
// begins. So it gets lists that begin at the piece.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/Time.h"

class PieceReader {
public:
    // The film was opened from its list. `openList` stands for its io_open where lists are fetched another way.
    explicit PieceReader(AVFormatContext& film, decltype(AVFormatContext::io_open) openList = nullptr);
    ~PieceReader();

    bool AskIfNeededFor(const AVStream& stream);

    // So much a list that was still growing had before the place where the film was joined. The film has been read up
    // to `reached`, and `shift` is added to the pieces' own times there.
    Time Before(const AVStream& stream, Time reached, Time shift);

    // Looks in the first list that names the piece. Empty: none does, or it is the last one.
    QByteArray PieceBehind(const QByteArray& piece);

    // To the piece of `stream` that plays at `position`, in seconds from the list's start, with the other streams that
    // aren't discarded. False: a list or a piece can't be read.
    bool GoTo(double position, const AVStream& stream);

    double LatestPiece() const { return latestPiece; } // that the list had then

    int Read(AVPacket& packet); // as av_read_frame from the film

private:
    struct List;
    struct Part;

    bool HasGrown(const List& list) const; // since the film was opened
    void Fetch(List& list) const;
    void FindLists();
    const List* Find(size_t number);
    bool Open(size_t number, double position);
    int ReadNext(Part& part) const;
    Time TimeOfNext(const Part& part) const;
    void MendTimes(Part& part) const;

    AVFormatContext& film;
    const decltype(AVFormatContext::io_open) openList;
    std::vector<List> lists;                  // of qualities and sound tracks, as libavformat counts them
    std::vector<std::unique_ptr<Part>> parts; // empty: the last jump has failed
    double wantedPosition = 0;
    double latestPiece = 0;
    const AVStream* wantedStream = nullptr;
};

// When each piece of a list begins, in seconds.
std::vector<double> PiecesIn(const QByteArray& list);

// The list as if it began with that piece.
QByteArray ListFrom(const QByteArray& list, size_t piece);

// What a list of qualities and sound tracks leads to, in its order.
QByteArrayList ListsIn(const QByteArray& list, bool withSubtitles = false);

bool IsListOfSubtitles(const AVStream& stream); // which only newer versions of libavformat know
