// What the player shows inside the picture besides captions. For any thread; places are pixels of the picture.
#pragma once

#include "video/transform/OverlayText.h"
#include "video/transform/PictureControls.h"

#include <functional>
#include <mutex>

struct TOsdLook {
    QString FontName;
    int LettersAcross = 50; // of the widest ones: it decides the size
    TOutline Outline;
};

// The pieces of one frame, in the order in which they are drawn.
struct TOverlayScene {
    TCaptionPicture Info;
    TCaptionPicture Captions;
    TCaptionPicture PanelImage;

    // Nothing that is grabbed or captured shows these.
    TCaptionPicture Texts; // each fades within a moment
    TCaptionPicture Controls;

    bool IsEmpty() const
    {
        return Info.empty() && Captions.empty() && PanelImage.empty() && Texts.empty() && Controls.empty();
    }
    bool operator==(const TOverlayScene&) const = default;
};

class TOverlays {
public:
    explicit TOverlays(std::function<void()> changed); // is called without the lock

    QSize Size() const;
    double PixelShape() const;          // how much wider than high one is shown
    void SetLook(const TOsdLook& look); // of the texts that come from now on

    // A text fades in, stays for 21 frames and fades out. One that would end below the picture is moved up.
    void DrawOsdText(QPoint at, const QString& text, QColor color);
    void ClearOsdTexts();

    // Stays in the lower left corner until another is set; an empty one removes it.
    void SetHoverText(const QString& text, QColor color);

    // In the middle. `transparent` is the colour that isn't drawn. A null picture removes it.
    void SetPanelImage(const QImage& picture, int opacity, std::optional<QRgb> transparent = {});

    void SetInfoPicture(TCaptionPicture pieces); // video/transform/PlaybackInfo.h; none: it is gone

    // `use` has the title strip and the control panel to itself.
    template <class Use> void WithControls(Use use)
    {
        Change([&] { use(controls); });
    }

    // For the transform.
    void SetSize(QSize size, double pixelShape = 1);
    TOverlayScene NextFrame(int controlOpacity); // without captions; what fades goes one step on
    bool IsMoving() const;                       // the next frame may differ from the last by itself

private:
    struct TText {
        QImage Picture;
        QPoint At;
        int Age = 0; // frames
    };

    struct TRoom {
        int Width; // as it is shown
        double PixelShape;
        TOsdLook Look;
    };
    TRoom RoomForText() const;
    void Change(const std::function<void()>& change);

    const std::function<void()> changed;

    mutable std::mutex lock; // guards what follows
    QSize size;
    double pixelShape = 1;
    TOsdLook look;
    std::vector<TText> texts; // the oldest first
    QString hoverText;
    QImage hoverPicture;
    TCaptionPiece panelImage;
    TCaptionPicture info;
    TPictureControls controls;
};
