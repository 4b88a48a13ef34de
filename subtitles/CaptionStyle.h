// How the characters of a caption look: a style for each UTF-16 unit, small enough to be kept by value.
#pragma once

#include <QString>

#include <cstdint>
#include <vector>

class QPainter;
class QRect;

constexpr uint32_t DefaultCaptionColor = 0x1FFFFFFF; // the renderer's own colour

// The name of a font face in two bytes. Names live as long as the program, and equal names are equal numbers.
class TCaptionFace {
public:
    TCaptionFace() = default;                 // the renderer's own face
    explicit TCaptionFace(QStringView name);  // its first 100 characters
    static TCaptionFace ForOtherCharacters(); // the renderer's face for what the chosen one can't show

    QString Name() const;
    bool IsDefault() const { return index == 0; }
    bool operator==(const TCaptionFace&) const = default;

private:
    uint16_t index = 0;
};

struct TCaptionStyle {
    enum TFlags : uint8_t { Bold = 1, Italic = 2, Underline = 4, StrikeOut = 8, PlaceUnit = 16 };
    enum TRuby : uint8_t { NoRuby, RubyBase, RubyAnnotation };

    TCaptionFace Face {};
    uint8_t Flags = 0;
    uint8_t Ruby = NoRuby;
    uint32_t Color = DefaultCaptionColor; // 0x00BBGGRR

    int Place() const { return Flags / PlaceUnit; } // of its line, as keys lie on a number pad; 0: the usual one

    bool operator==(const TCaptionStyle&) const = default;
};

// One entry for each UTF-16 unit of a text, line breaks included.
using TCaptionStyleList = std::vector<TCaptionStyle>;

// One line of text, each run in its colour and the rest in the painter's; it ends in an ellipsis where it doesn't
// fit. False, and nothing drawn, when there are fewer styles than characters, or when the runs go from right to left.
bool DrawColoredRuns(QPainter& painter, QRect rect, QStringView text, const TCaptionStyleList& styles);

// "red", "#FF0000", "ff0000" and "$ff0000" are the same red. DefaultCaptionColor when it is no colour.
uint32_t ReadCaptionColor(QStringView text);
