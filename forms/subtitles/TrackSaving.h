// A subtitle track as it is now, to be written to a file by a worker: the item may be another one when a dialog is
// answered. Once a file holds all of the track, that is the track's own, and no shift is in force any more.
#pragma once

#include "subtitles/SubtitleSaving.h"

#include <functional>

struct TPlayer;

class TTrackSaving {
public:
    explicit TTrackSaving(TPlayer& player); // the current one
    TTrackSaving(TPlayer& player, std::shared_ptr<TSubtitleTrack> track, const QString& film, int shift);

    void DoAs(const QString& row) const; // of CaptionSaveMenu
    void IntoItsFile() const;            // where that can't be, a person is asked for another
    void AskForName(TSubtitleText text) const;
    void UnderFilmsName(TSubtitleText text) const;
    void CopyUnderFilmsName() const; // its file as it is

    std::function<void()> Then = [] {}; // once the track is written, to whatever file
    std::function<void()> IfKept = {};  // its file, which another program has changed

private:
    struct TWritten {
        QByteArray Bytes;
        std::optional<TCaptionNumbers> Captions; // its lines' in it
        QByteArray Before {};                    // what the same file said, if that is known
    };

    void Write(const QString& name, TSubtitleText text) const;
    void HasWritten(const QString& name, const TWritten& written) const;

    TPlayer& player;
    std::shared_ptr<TSubtitleTrack> track;
    std::shared_ptr<TSubtitleTrack> content; // as it was; only the worker touches it
    QString film;                            // empty unless it is a file
    QString file;                            // the track's; empty for a stream, an address and lyrics
    int shift;                               // ms
    int state;                               // of its lines
};

QString FileOfTrack(const TSubtitleTrack& track); // the same
QString FileOfFilm(const TPlayer& player);
