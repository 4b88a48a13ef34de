// subtitles/SmiAnalysis.h
// One subtitle track, whatever it was read from: timed lines, grouped by class (a language or a stream).
#pragma once

#include "core/MyWideStrings.h"

#include <QColor>
#include <QString>
#include <QStringList>

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

constexpr uint32_t DefaultCaptionColor = 0x1FFFFFFF; // the renderer's own colour
constexpr int LyricsSyncBase = 1'572'864'000;        // lines from here on are unsynchronised lyrics in their order

struct TCaptionStyle {
    QString FontName;                     // empty: the renderer's
    uint32_t Color = DefaultCaptionColor; // 0x00BBGGRR
    uint8_t Flags = 0;                    // 1 bold, 2 italic, 4 underline, 8 struck out
    int Ruby = 0;                         // 1 its base, 2 the annotation

    bool operator==(const TCaptionStyle&) const = default;
};

// One entry for each UTF-16 unit of a line, line breaks included. The document owns the styles.
using TCaptionStyleList = std::vector<const TCaptionStyle*>;

struct TCaptionLine {
    QString Text;
    int Start = 0;    // ms
    int Duration = 0; // ms; 0 or less: until the next line
    TCaptionStyleList Styles;
};

struct TCaptionClass {
    QString Name;                    // "KRCC"
    std::vector<TCaptionLine> Lines; // by start
    int Offset = 0;                  // ms, added to every start
    int Order = 0;
};

class TSmiAnalysis {
public:
    explicit TSmiAnalysis(std::recursive_mutex& lock);

    bool LoadFromFile(const QString& fileName);
    void Clear();

    std::vector<TCaptionClass> Classes;
    int DefaultClass = -1;  // by the class filter
    int SelectedClass = -1; // by the user
    QString FileName;
    bool Loaded = false;

private:
    std::recursive_mutex& lock;
};
