// What program and transport streams share. Neither has a header: tracks, formats, start and length are found by
// reading the beginning, a few places on the way, and the end.
#pragma once

#include "demux/SearchingParser.h"
#include "demux/mpeg/FrameAssembler.h"
#include "demux/mpeg/Pes.h"
#include "platform/filters/TimeLine.h"

std::unique_ptr<TDemuxParser> ProbeMpegPSParser(TDemuxContext& context);
std::unique_ptr<TDemuxParser> ProbeMpegTSParser(TDemuxContext& context);

class TMpegParser : public TSearchingParser {
public:
    int ProgrammeOf(int track) const override;

protected:
    using TSearchingParser::TSearchingParser;

    struct TPiece {
        int Track = 0;
        int64_t Position = 0;
        std::optional<Pes::THeader> Header; // it begins a packet
        QByteArrayView Data;                // lasts until the next read
    };

    struct TTrackKind {
        Pes::TCodecs Codecs;
        int Programme = 0;
        QString Language;
        QByteArray AacConfig;
    };

    // The next piece of a picture, sound or subtitle stream that begins before `limit`.
    virtual std::optional<TPiece> NextPiece(int64_t limit) = 0;
    virtual void MoveTo(int64_t position) = 0;
    virtual TTrackKind KindOf(int track) const = 0;
    virtual bool MayHaveMoreTracks(Time read) const = 0;

    bool FindTracks(); // all of Open that is the same
    bool IsOpening() const { return isOpening; }
    bool HasTrack(int track) const { return tracks.contains(track); }

private:
    // Each programme has a clock of its own.
    struct TClock {
        std::optional<int64_t> Origin;  // the stamp of time 0
        std::optional<TimeLine> Line;   // mends the jumps that Open didn't come upon
        int StampsOnLine = 0;           // of the first few
        std::map<int64_t, Time> Shifts; // by which it has mended them, from each place on
        Time TimeOf(int64_t stamp);
        Time ShiftAt(int64_t position) const;
    };

    struct TTrack {
        TTrackKind Kind;
        TElementaryStream Stream;
        std::optional<Time> LastStamp;
    };

    void RestartAt(int64_t position) override;
    bool ReadFrames(TFrames& frames) override;
    std::optional<TLandmark> FindLandmark(int track, int64_t from, int64_t to) override;

    TTrack* TrackOf(const TPiece& piece);
    void Assemble(TTrack& track, const TPiece& piece, TFrames& frames);
    std::optional<Time> ShiftOf(TTrack& track, const TPiece& piece, Time decoded);
    TPacketStart StartOf(TTrack& track, const TPiece& piece);
    void Finish(int number, TTrack& track, TFrames& frames);

    void ReadHead();
    void DescribeTracks();
    TLandmark ReadTail();
    void CheckClock(TLandmark last);
    void RefuseJumps() const;

    std::map<int, TTrack> tracks;
    std::map<int, TClock> clocks;
    bool isOpening = true;
    bool takesNewTracks = true;
};
