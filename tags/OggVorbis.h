// What an Ogg Vorbis file says about itself: its first two packets, and the time on its last page.
#pragma once

#include <QString>

class QIODevice;

class TOggVorbis {
public:
    bool ReadFromFile(QIODevice& file); // false: it isn't Ogg Vorbis

    bool IsValid() const;
    int GetBitRate() const;     // kbit/s, over the whole file
    double GetDuration() const; // seconds
    const char* GetChannelModeName() const;

    int64_t FileSize = 0;
    int64_t ID3v2Size = 0; // before the first page
    int Channels = 0;
    uint32_t SampleRate = 0;
    int BitRateNominal = 0; // kbit/s
    int64_t Samples = 0;
    QString Title, Artist, Album;
    int Track = 0;
    QString Date, Genre, Comment, Vendor, Lyrics;

private:
    void ReadComments(QByteArrayView packet);
};

// "5.1Ch" for six; shared with WMA.
const char* ChannelModeName(int channels);
