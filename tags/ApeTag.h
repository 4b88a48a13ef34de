// The tag that Monkey's Audio brought, also found at the end of MPEG audio.
#pragma once

#include <QString>

class QIODevice;

class TAPEtag {
public:
    void ReadFromFile(QIODevice& file);

    bool Exists = false;
    int Version = 0;  // 1000 or 2000
    int64_t Size = 0; // items and footer
    QString Title, Artist, Album;
    int Track = 0;
    QString Year, Genre, Comment, Copyright;
};
