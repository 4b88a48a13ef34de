// The words of a line as its file has them. What a person hasn't changed keeps its codes, which may say more than is
// shown.
#pragma once

#include "subtitles/TextFormats.h"

class TCaptionWords {
public:
    TCaptionWords(const TTextFormat& format, const QByteArray& encoding, const QString& lineEnd)
        : format(format)
        , encoding(encoding)
        , lineEnd(lineEnd)
    {
    }

    // Both are raw: see SubtitlePlaces.h. `clock` is the line's start as the file writes times. Nothing: the format
    // can't say them, or its encoding lacks a letter.
    std::optional<QString> New(const TCaptionLine& line, const QString& clock);
    std::optional<QString> Changed(
        const TCaptionLine& line, const TCaptionLine& before, QStringView written, const QString& clock);

    bool LackLetters = false;

private:
    std::optional<QString> InPlace(
        const TCaptionLine& line, const TCaptionLine& before, const QString& written, const QString& clock);

    const TTextFormat& format;
    const QByteArray& encoding;
    const QString lineEnd;
};
