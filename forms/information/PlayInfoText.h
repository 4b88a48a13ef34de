// How the open item is played, in words. Nothing here waits.
#pragma once

#include <QStringList>

#include <memory>

class Filter;
struct TPlayer;

// The picture's way, or the sound's. Empty: the item has none.
struct TChainInfo {
    std::weak_ptr<Filter> Decoder;
    QString DecoderText; // "(H264) FFmpeg Video Decoder", and the transform behind it
    QString TypeText;    // two lines about what the renderer gets
};

struct TPlayInfo {
    TChainInfo Video, Audio;
    QStringList Lines; // they end with the heading under which ProgramLines belong
};
TPlayInfo GetPlayInfoText(const TPlayer& player);

// The file, its subtitles and the time, for the screen.
QString BuildSimplePlayInfoText(const TPlayer& player);
