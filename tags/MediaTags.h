// What a sound file says about itself, whatever it is: the first reader that knows it answers.
#pragma once

#include <QString>

#include <optional>

class QIODevice;

struct TMediaTags {
    QString Title, Artist, Album;
    QString TrackNumber; // "3"; empty without one
    QString TrackText;   // "3/12", where the tag has it
    QString Year, Genre, Comment;
    QString Lyrics; // as written; lines may begin with their times, "[01:30.50]"
    int Channels = 0;
    int BitRate = 0;             // kbit/s
    std::optional<int> Duration; // ms; plain AAC doesn't say
};

std::optional<TMediaTags> ReadMediaTags(QIODevice& file);
// `isSong`: its name says so, where its first bytes don't tell it from a film.
std::optional<TMediaTags> ReadMediaTags(const QString& fileName, bool isSong = false);
