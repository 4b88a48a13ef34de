// Which of a film's tracks of one kind plays until a person chooses another.
#pragma once

#include <QStringList>

#include <span>

struct TrackFlags { // as the file has them
    bool isDefault = false;
    bool isForced = false; // subtitles of signs and foreign words, for those who understand the sound
    bool isComment = false;
    bool isCover = false; // the picture of an album

    bool operator==(const TrackFlags&) const = default;
};

struct TrackFacts {
    QString title;    // may be empty
    QString language; // "eng", "pt-BR", or empty
    TrackFlags flags;
};

// The file's default among those that fit the best of the wishes: languages in two or three letters, or words of a
// title. Forced subtitles come last. Answers an index; -1: none fits. Without wishes every track does.
int ChooseTrack(std::span<const TrackFacts> tracks, const QStringList& wishes = {});
