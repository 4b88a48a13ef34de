// Images of CDs. An audio CD is written here; video CDs are made by vcdimager.
#pragma once

#include "tests/Media.h"

// Three songs with texts, of 3, 4 and 5 seconds; the sheet names its image as other systems might. Each sector holds
// its own number, so every byte has one place.
constexpr int SmallCdSeconds[] = { 3, 4, 5 };

inline QByteArray SectorsOfSong(int song)
{
    constexpr int sectorSize = 2352, sectorsOfSecond = 75;
    int first = 0;
    for (int i = 0; i < song; i++)
        first += SmallCdSeconds[i] * sectorsOfSecond;
    QByteArray bytes;
    for (int sector = first; sector < first + SmallCdSeconds[song] * sectorsOfSecond; sector++)
        bytes += QByteArray::number(sector).rightJustified(8, '0').repeated(sectorSize / 8);
    return bytes;
}

inline QString SmallCd()
{
    const QString sheet = Folder() + "/cd.cue";
    QFile image(Folder() + "/image.bin"), text(sheet);
    if (text.exists() || !image.open(QIODevice::WriteOnly) || !text.open(QIODevice::WriteOnly))
        return sheet;
    text.write("TITLE \"Album\"\nPERFORMER \"Band\"\nFILE \"IMAGE.BIN\" BINARY\n");
    int at = 0;
    for (int song = 0; song < 3; song++) {
        image.write(SectorsOfSong(song));
        text.write(QString::asprintf(
            "TRACK %02d AUDIO\nTITLE \"Song %d\"\nPERFORMER \"Singer\"\nINDEX 01 00:%02d:00\n", song + 1, song + 1, at)
                       .toUtf8());
        at += SmallCdSeconds[song];
    }
    return sheet;
}

// `kind`: "vcd" or "svcd". Two films; as vcdxrip takes them off again, they are "avseq01.mpg" and "avseq02.mpg" beside
// it.
inline QString VideoCd(const QString& kind)
{
    const QString folder = Folder() + "/" + kind;
    const QString size = kind == u"vcd" ? "352x288" : "480x576";
    const auto film = [&](const char* name, int tone) {
        return Media(kind + name,
            QStringLiteral("-f lavfi -i testsrc=s=%1:r=25:d=4 -f lavfi -i sine=%2:r=44100:d=4 -target pal-%3")
                .arg(size)
                .arg(tone)
                .arg(kind));
    };
    if (!QFile::exists(folder + "/disc.cue")) {
        const QString one = film("1.mpg", 440), two = film("2.mpg", 880);
        Shell("mkdir -p '" + folder + "' && cd '" + folder + "' && vcdimager -q -t " + (kind == u"vcd" ? "vcd2" : kind)
            + " -c disc.cue -b disc.bin '" + one + "' '" + two + "' && vcdxrip -q --bin-file=disc.cue");
    }
    return folder + "/disc.cue";
}
