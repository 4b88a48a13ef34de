// The playback information and the time display as pictures, for the transform or for a presenter's layer.
#pragma once

#include "subtitles/draw/CaptionPicture.h"
#include "video/transform/OverlayText.h"

#include <QStringList>

struct TInfoLine {
    QString Text;
    QRgb Color = 0xFFFFFF;
    bool BeginsBlock = false; // half a line lower
};

struct TPlaybackInfo {
    std::vector<TInfoLine> Lines; // in the upper left corner
    QString FontName;
    int AutoSize = 90;

    QStringList Times; // in the upper right one
    QString TimeFontName;
    int TimeAutoSize = 50;
    QColor TimeColor = Qt::white;
    QPoint TimeMargins;

    TOutline Outline;
    int LettersAcross = 50; // as in TOsdLook
    int Opacity = 255;
    double PixelShape = 1; // how much wider than high a pixel of the area is shown
};

class TInfoPainter {
public:
    // One piece for each line. A line that is as it was last time keeps its picture.
    TCaptionPicture DrawPlaybackInfo(const TPlaybackInfo& info, QSize area);

private:
    struct TWritten {
        QString Text;
        QFont Font;
        QColor Color;
        TOutline Outline;
        double PixelShape;
        QImage Picture;
    };
    QImage DrawInfoLine(const TPlaybackInfo& info, const QString& text, const QFont& font, QColor color);

    std::vector<TWritten> written, earlier;
};
