// What a DVD's tables say about its titles and streams: http://dvd.sourceforge.net/dvdinfo/ifo.html
#pragma once

#include "platform/graph/Time.h"

#include <QByteArray>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

struct DvdPicture {
    bool IsMpeg1 = false;
    bool IsPal = true;
    bool IsWide = false; // 16:9
    int Width = 720, Height = 576;
    bool operator==(const DvdPicture&) const = default;
};

struct DvdSound {
    enum Coding { Ac3 = 0, Mpeg1 = 2, Mpeg2 = 3, Lpcm = 4, Dts = 6, Sdds = 7 };

    Coding Format = Ac3;
    int Number = 0;    // as the disc's program counts it
    int Stream = 0;    // among those of its format, as it lies on the disc
    QString Language;  // two letters, or empty
    int Extension = 0; // what it is for: 1 captions, 2 for the blind, 3 and 4 the director's words
    int Rate = 48000;
    int Bits = 0; // 0: it has no fixed number
    int Channels = 2;
    bool operator==(const DvdSound&) const = default;
};

struct DvdSubpicture {
    int Stream = 0;
    QString Language;
    int Extension = 0; // 2 big, 3 for children, 5 captions, 9 forced, 13 the director's words; see the menu
};

struct DvdTitle {
    int TitleSet = 1;
    int Angles = 1;
    Time Length = 0;
    std::vector<Time> Chapters; // where each begins
    DvdPicture Picture;
    std::vector<DvdSound> Sounds; // in the order of their logical numbers
    std::vector<DvdSubpicture> Subpictures;
};

struct DvdMenuStreams {
    DvdPicture Picture;
    std::optional<DvdSound> Sound;
    unsigned Kinds = 0; // a bit for each IDvdControl::Menu that is there
};

struct DvdContents {
    std::vector<DvdTitle> Titles;
    std::vector<DvdMenuStreams> Menus; // of the disc, then of each title set
    QByteArray Id;                     // the same for each copy of the disc
    bool IsEncrypted = false;          // and this machine can't read it
    int Region = 1;                    // for which it is sold, as its program asks: a bit for each
};

// A folder that has VIDEO_TS or is it, an image, or a device. Null: it holds no DVD. It may wait for a drive.
std::shared_ptr<const DvdContents> ReadDvdContents(const QString& place);
