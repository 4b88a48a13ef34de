// Cuts what a station sends into frames of layer 3. It begins anywhere, and may be damaged.
#pragma once

#include "filterbase/formats/AudioFrameHeader.h"

#include <QByteArray>

struct TMP3Sound {
    int SampleRate = 0, Channels = 0, BitRate = 0;
};

class TMP3Frames {
public:
    void Add(QByteArrayView bytes) { buffer += bytes; }
    QByteArray Next(TMP3Sound& sound, int& samples); // empty: more must come first

private:
    bool FollowsAt(qsizetype at, const TMpegAudioHeader& before) const;

    QByteArray buffer;
    bool isInStep = false;
};
