// The title strip along the top of the picture and the control panel along its bottom, made of a skin's pictures. Each
// fades in under the mouse and out when it leaves. Points are pixels of the picture. Not for two threads at once.
#pragma once

#include "subtitles/draw/CaptionPicture.h"

#include <QString>

#include <optional>

struct TControlPictures {
    QImage TopNMenu,
        TopSMenu;    // plain and lit; six cells: left end, three buttons, the middle one in full screen, ground
    QImage CtrlMenu; // twelve rows, each with another element lit; seven cells: five buttons, middle, right end
    QImage TrackBar, TrBarTip, VolTip;
};

class TPictureControls {
public:
    void SetPictures(TControlPictures pictures); // what has none isn't there
    void SetSize(QSize size);
    void SetTitle(const QString& title);

    struct TStatus {
        Time Position = 0;
        Time Duration = 0;
        int Volume = 0; // percent
    };
    TStatus Status;

    // The element under the mouse, which is lit from now on.
    static constexpr int nothing = -1;
    static constexpr int stripElements = 5; // the ground, the left end, three buttons; five more in full screen
    int HitTestTitleBar(QPoint point, bool isFullScreen);
    static constexpr int seekBar = 0, volumeBar = 6; // 1 to 5: the upper buttons, 7 to 11: the lower ones
    int HitTestControlPanel(QPoint point);

    // What the point means on the two bars, wherever it is.
    Time PositionAt(QPoint point) const;
    int VolumeAt(QPoint point) const;

    TCaptionPicture NextFrame(int fullOpacity); // the fades go one step on
    bool IsMoving() const { return strip.IsMoving() || panel.IsMoving(); }
    int CoveredBelow() const { return panel.Picture.height(); } // rows, by the panel while it is shown

private:
    struct TBand {
        int Lit = nothing; // the element; it stays while the band fades out
        bool IsHovered = false;
        int Opacity = 0;
        bool IsFull = false;
        QImage Picture; // with that element lit; null: still to be made

        int Hover(int element);
        bool Fade(int fullOpacity); // false: it is hidden
        bool IsMoving() const { return Lit != nothing && !(IsHovered && IsFull); }
    };

    QSize StripCell() const;
    QSize PanelCell() const;
    QRect SeekBar() const; // in the panel
    QImage BuildTitleStripPicture(int element) const;
    QImage BuildControlPanelPicture(int element) const;
    void AddMarks(TCaptionPicture& pieces) const;

    TControlPictures skin;
    QSize size;
    QString title;
    TBand strip, panel;
};

// Pixels of that colour become transparent; without one, those like the first.
QImage KeyedPicture(const QImage& picture, std::optional<QRgb> key = {});
