#pragma once

#include <QByteArray>

#include <vector>

struct AttachedFont {
    QByteArray name; // of its file
    QByteArray bytes;
};

// A source or splitter whose file brings fonts for its subtitles. They are for this item only.
class IAttachedFonts {
public:
    virtual ~IAttachedFonts() = default;
    virtual std::vector<AttachedFont> Fonts() const = 0;
};
