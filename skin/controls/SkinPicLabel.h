// A text shown with pictures: digits from a strip of glyphs, a picture chosen by a word, or the icon of a file type.
#pragma once

#include "skin/controls/BaseSkinControl.h"

#include <QIcon>

class TSkinPicLabel : public TBaseSkinControl {
public:
    using TBaseSkinControl::TBaseSkinControl;

    // As the layout gives them.
    TPixels PictureImage, PictureImage1; // the second is an alternative, see UseImage1
    bool UseImage1 = false;
    Qt::Alignment Alignment = Qt::AlignLeft;
    QString MapString;       // words in the order of the pictures: "PLAY,PAUSE STOP;END"; picture 0 is for all others
    bool UseFileExt = false; // the caption is an extension: ".mp3"
    bool LargeExtSize = false;
    QString TagString; // under which a time label's choice is stored

    const QString& Caption() const { return caption; }
    void SetCaption(const QString& text);

    std::function<void(TSkinPicLabel&)> OnClick; // none: the press is the panel's

    void PaintTo(TPixels& target, const QRect& clip) override;

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    int LeftOf(int drawnWidth) const;

    QString caption;
    QIcon fileIcon;
};

// The place of a word among those of a mapping, from 1; 0 without one. `count` is how many there are.
int FindInMapping(QStringView mapping, QStringView word, int& count);
