// The tag at the start of MPEG audio and AAC: versions 2.2, 2.3 and 2.4.
#pragma once

#include <QString>

class QIODevice;

class TID3v2 {
public:
    void ReadFromFile(QIODevice& file);

    bool Exists = false;
    int VersionID = 0; // 2, 3 or 4
    int64_t Size = 0;  // of all of it; 0 when the file ends before
    QString Title, Artist, Album;
    int Track = -1;
    QString TrackString; // "3/12"
    QString Year, Genre, Comment, Composer, Encoder, Copyright, Language, Link;
    QString Lyrics; // without times
};

// How long the tag that starts here is; 0: none does, or the file ends before.
int64_t SizeOfId3v2(QIODevice& file, int64_t position = 0);
