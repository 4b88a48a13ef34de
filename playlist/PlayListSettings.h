// What a person has chosen about lists, as it is at the moment of a decision.
#pragma once

#include "playlist/PlayListReader.h"

#include <functional>
#include <vector>

struct TPlayListSettings {
    enum TDirPlayMode { Forward, Backward, Random, RepeatItem };
    TDirPlayMode DirPlayMode = Forward;
    bool RepeatAlbum = false;     // the album-end mode is "repeat"
    bool FindPrevNextFile = true; // at the ends of the list, go on with the file's neighbours in its folder
    bool CheckPlayListDuplicate = true;
    bool AutoGetPlayListTitle = false;
    QString MediaFileMask; // "*.AVI;*.MKV": what is taken from a folder
    QString PlayListExtFilterMsg = QStringLiteral("ZIP;RAR;LNK;ASX;WAX;M3U;M3U8;PLS;VPL;LNK;CUE;WVX;WMX");

    // Of a list that is opened: music and films have an order each, and what plays now may be of the other kind.
    std::function<bool(const QString& first)> IsShuffled;

    std::function<bool(const QString& fileName)> IsSong = [](const QString&) { return false; };

    // What a list holds; nothing: it is an item itself. The engine puts its own reader here, which knows archives too.
    std::function<std::vector<TPlayListEntry>(const QString& fileName)> ReadList = EntriesOfListFile;

    // An archive of subtitles lies beside its film, and is no entry itself.
    std::function<bool(const QString& fileName)> IsSubtitleArchive = [](const QString&) { return false; };
};
