// What the converters write: captions as lines of SAMI.
#pragma once

#include "subtitles/HTMLParser.h"

#include <QStringList>

#include <algorithm>
#include <cstdint>
#include <vector>

struct TSamiLines : QStringList {
    std::vector<int> Captions; // the first that begins in each line, as the file's text counts them; 0: none
};

class TSamiWriter {
public:
    explicit TSamiWriter(const QString& className)
        : paragraph("><P Class=" + className + ">")
    {
    }

    // Text is SAMI already: see EscapeBrackets. Times are in ms. `caption` is its number in the file.
    void AddCaption(int64_t start, int64_t end, const QString& text, size_t caption)
    {
        AddTimedCaption(start, end, text, caption);
        AddOpenCaption(end, " ", 0);
    }
    void AddTimedCaption(int64_t start, int64_t end, const QString& text, size_t caption) // nothing ends the one before
    {
        Add(Sync(start) + " End=" + Number(end), text, caption);
    }
    void AddOpenCaption(int64_t start, const QString& text, size_t caption) { Add(Sync(start), text, caption); }

    TSamiLines Lines;

private:
    static QString Number(int64_t ms)
    {
        return QString::number(std::clamp<int64_t>(ms, -2'000'000'000, 2'000'000'000));
    }
    void Add(const QString& sync, const QString& text, size_t caption)
    {
        Lines << sync + paragraph << text;
        Lines.Captions.insert(Lines.Captions.end(), { int(caption), 0 });
    }
    static QString Sync(int64_t ms) { return "<SYNC Start=" + Number(ms); }

    const QString paragraph;
};

constexpr int64_t ClockMs(int64_t hours, int64_t minutes, int64_t seconds, int64_t ms = 0)
{
    return ((hours * 60 + minutes) * 60 + seconds) * 1000 + ms;
}

// Subtitles that were shifted begin before the film. Their writers put the minus before any field, or before all, and
// "-0" hours read as 0: so the sign is taken from the time as it is written.
inline int64_t SignedClockMs(QStringView written, int64_t hours, int64_t minutes, int64_t seconds, int64_t ms = 0)
{
    const int64_t amount = ClockMs(std::abs(hours), std::abs(minutes), std::abs(seconds), std::abs(ms));
    return written.contains(u'-') ? -amount : amount;
}
