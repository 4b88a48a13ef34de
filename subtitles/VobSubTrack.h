// Where the pictures of a DVD's subtitles lie, and how they are coloured.
#pragma once

#include "subtitles/VobSubImage.h"

#include <QByteArray>
#include <QSize>
#include <QString>

#include <vector>

struct TVobSubTrack {
    QByteArray Data; // a SUB file, several of them, or samples one after the other
    bool IsSamples = false;
    QSize FrameSize; // of the video that the pictures were made for
    TVobSubColors Colors = DefaultColors();
    TVobSubImage Image; // decoded last

    bool Decode(const QString& reference); // a line's text

    // Lines of an IDX file that are about the whole track; others are ignored.
    void ReadHeaderLine(const QString& line);
    void ReadIfoPalette(QByteArrayView ifo);

    static TVobSubColors DefaultColors();

private:
    std::vector<uint8_t> UnitInPacks(size_t position) const;
};

// The text of a line that shows the picture at this place, and of one that shows nothing.
QString PictureReference(int64_t position);
constexpr const char* noPictureReference = "$ffffffff";

QString VobSubLanguage(QStringView code); // "ko" is "Korean"

// The SUB file of an IDX file: beside it, or in an archive of the same name. Empty when there is none, or a larger one.
QByteArray ReadSubFile(const QString& idxName, int64_t atMost = 1 << 30);
