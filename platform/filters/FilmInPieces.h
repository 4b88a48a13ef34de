// An HLS or DASH film. libavformat passes over the pieces that it can't get from a server, and is led back to them.
// Where it can't lead an HLS film to a place, PieceReader does and reads on from there.
#pragma once

#include "platform/filters/Container.h"

class PieceReader;

class FilmInPieces : public Container {
public:
    explicit FilmInPieces(std::unique_ptr<OpenedFilm> film);
    ~FilmInPieces() override;
    bool CanSeek() const override;
    bool CanReadAhead() const override;
    bool IsInPieces() const override;
    void Select(const std::vector<int>& streams) override;
    std::optional<Time> Seek(Time position, KeyFrame which) override;
    Time LatestPiece() const override;
    Time LeftOutBefore(Time place) const override;

protected:
    bool GoTo(Time position, KeyFrame which) override;
    bool Jump(Time position, KeyFrame which) override;
    void ForgetRead() override;
    int ReadPacket(AVPacket& packet) override;
    bool NoteProgress(const AVPacket& packet) override;

private:
    void CountFromWhereItWasJoined();
    Time TakeInWhatWasBefore();
    bool HasComeLongAgo() const;
    bool MakeReaderIfNeeded(); // true: it reads the film
    bool GoToFirstPiece();
    bool NoteLoss(const AVPacket* next); // true: what is missing before that packet may still come
    bool IsBehindGap(const AVPacket* next) const;
    bool GoBack();
    void NoteLeap(const AVStream& stream, Time from, Time to);

    const bool isHls;
    PacketPtr first;                     // read when it was opened
    int64_t length;                      // as it was stated then
    std::unique_ptr<PieceReader> reader; // null: libavformat reads the film
    std::optional<bool> needsReader;
    Time movedBy = 0, movedAt = 0; // see `TakeInWhatWasBefore`; by and on the machine's clock
    Time wantedBefore = 0;         // by the first jump, as places were counted until then

    struct Front {
        Time Start = 0, End = 0; // of the last packet's decoding
        bool ComesAgain = false; // the film was led back, and the stream hasn't passed it since
    };
    std::map<int, Front> fronts; // of its streams, since the last seek
    Time soughtLast = 0;
    int returns = 0;            // to pieces that are missing, since the last new packet
    int answeredReturns = 0;    // those after which known packets came again
    bool isAnswered = false;    // the last one
    bool hasGaps = false;       // of its own
    bool mayLeap = false;       // a piece was left out, and nothing behind it has come yet
    std::map<Time, Time> leaps; // how much was left out, by where the film goes on
    std::vector<int> selected;  // streams
};
