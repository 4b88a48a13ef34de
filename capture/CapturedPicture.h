// A picture that was taken from the film, and how it becomes a file. Converting and saving are for workers.
#pragma once

#include "capture/CaptureOptions.h"
#include "core/texts/MessageTable.h"
#include "filterbase/pictures/Pixels.h"
#include "video/transform/OverlayBlender.h"
#include "video/transform/VideoTransform.h"

struct Frame;
struct TPlayer;

const TMessage& WhyNoPicture(const TPlayer& player); // can be taken

struct TCapturedPicture {
    TCapturedPicture(const TPlanarImage& picture, const TWatchedSample& sample); // copies it

    QSize Size() const { return { Image.VisibleWidth, Image.Height }; }
    QSize ShownSize() const; // with square pixels, and as many rows and columns at least
    size_t Bytes() const { return size_t(Image.Width) * size_t(Image.Height) * 3 / 2; }
    Frame View() const;

    // Draws the captions of the picture's time, unless it has them: mostly they are only laid over the screen.
    void DrawCaptions(ICaptionSource& captions, TOverlayBlender& blender);
    void DrawCaptions(ICaptionSource& captions, QImage& copy) const; // of this picture, in any size
    TPixels ToRgb(QSize size = {}) const; // by its own matrix; without a size, as it is shown

    TPlanarImage Image;
    TWatchedSample Sample;
};

std::optional<TCapturedPicture> GrabShownPicture(TVideoTransform& transform, bool isDrawn);

// The name with the format's extension behind it, unless it names a format itself. "Trip 12.05" doesn't.
QString PictureFileName(const QString& typed, int format);

// So far behind the time that a picture states, its number is certain: files round their times, and a step leads a
// little way into it.
Time InsidePicture(double frameRate);

// A position of TPlayback inside the picture on the screen, which may be a little behind the clock. On the interface
// thread.
Time PositionOnScreen(const TPlayer& player);

QString ExtensionOfFormat(int format); // "JPG"; what is no TPictureFormat counts as BMP

// The extension chooses the format. Both throw ECaptureFailure.
void SaveSnapshotPicture(const TPixels& picture, const QString& fileName); // in the place of an older one
QString SaveNewPicture(const TPixels& picture, const QString& wanted);     // beside it; answers with the name
QString WriteNewPicture(const TPixels& picture, const QString& wanted);    // the same, without waiting for the disk
