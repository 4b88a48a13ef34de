// Times and durations as a person reads them.
#pragma once

#include <QString>

#include <cstdint>

// "01:02:05"; with minutesOnly "62:05", with plainNumber "3725".
QString FormatSecondsText(int64_t seconds, bool plainNumber = false, bool minutesOnly = false);

// In words: "1분 5초", with twoDigits "01분 05초". No seconds at all are an empty text.
QString FormatMinSecText(int seconds, bool twoDigits = false);

// What the status display shows of the time.
enum TPlayTimeMode {
    RemainingTime,
    PlayedTime,
    PlayedOfTotalTime, // "00:02:30/00:10:00"
    TotalTime,
    ClockAndPlayedTime, // "[13:45:10] 00:02:30/00:10:00"
};

// The times are in units of 100 ns; with plainNumbers they are counts and shown as they are. `mode` comes from a
// stored setting: an unknown one shows no time.
QString FormatPlayTimeText(
    int mode, bool showPercent, bool plainNumbers, int64_t duration, int64_t position, bool minutesOnly = false);
