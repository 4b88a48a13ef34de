// What the header of a Windows Media audio file says.
#pragma once

#include <QString>

class QIODevice;

class TWMAfile {
public:
    void ReadFromFile(QIODevice& file);
    const char* GetChannelModeName() const;

    bool Valid = false;
    int64_t FileSize = 0;
    int Channels = 0;
    int SampleRate = 0;
    double Duration = 0; // seconds
    int BitRate = 0;     // kbit/s, over the whole file
    QString Title, Artist, Album;
    int Track = 0;
    QString Year, Genre, Comment;
};
