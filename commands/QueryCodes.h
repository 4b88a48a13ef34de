// What other programs and plug-ins ask the player, by the numbers that they rely on.
#pragma once

#include <cstddef>

enum TQueryCode {               // with a number, answered by a number
    MoveButtonQuery = 0x210000, // of a DVD's menu: 1 up, 2 down, 3 left, 4 right
    PressButtonQuery,
    ButtonQuery,                // the number of the chosen one; -1: no DVD plays
    MediaStateQuery = 0x220000, // 0 idle, 1 opening, 2 a DVD, 3 sound alone, 4 anything else
    MenuOpenQuery,              //
    GraphStateQuery,            // 0 none, 1 stopped, 2 paused, 3 running
    VolumeQuery,                // 0 to 100 sets it
    RateQuery,                  // in percent. 0: the graph's, else the stored one
    GraphObjectQuery,           // for plug-ins: an object of the graph, or the window of the picture
    SetGraphRateQuery,
    SetStoredRateQuery,
    SubtitleClassQuery, // -2: the current one, -1 while all are shown; another negative number: how many there are
    SelectSubtitleClassQuery,
    SubtitleOffsetQuery = 0x22000C, // sets it, in ms
    StartVisualizationQuery = 0x22000F,
    OwnDecodersQuery = 0x220012, // for MPEG and DVD. 1: use them, more: don't
    RenderPinsQuery = 0x220100,  // for plug-ins: shows what their own graph gives out
    ReloadSettingsQuery = 0x220200,
};

enum TRecordCode { // with one of the records below
    GetPictureRecord = 0x22000A,
    SetPictureRecord,
    GetSubtitleStyleRecord = 0x22000D,
    SetSubtitleStyleRecord,
    GetEqualizerRecord = 0x220010,
    SetEqualizerRecord,
    GetMediaFormatRecord = 0x220013,
};

// A record is little-endian numbers of 32 bits and texts of a fixed size that end with a zero; menus/Queries.cpp lists
// the fields.
constexpr size_t pictureRecordSize = 20, subtitleStyleRecordSize = 288, equalizerRecordSize = 44,
                 mediaFormatRecordSize = 108;
