// The oldest tag of MPEG audio: 128 bytes at the end of the file.
#pragma once

#include <QString>

class QIODevice;

class TID3v1 {
public:
    void ReadFromFile(QIODevice& file);

    bool Exists = false;
    int VersionID = 1; // 2: version 1.1, which has a track
    QString Title, Artist, Album, Year, Comment;
    int Track = -1;
    int GenreID = 255;
};
