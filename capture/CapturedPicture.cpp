/*
 * Takes a picture out of the video transform and turns it into the bytes of a file.
 * GrabShownPicture copies planes and sample into a TCapturedPicture; captions can be blended into
 * its planes or painted on an RGB copy, and ToRgb converts what View() selects into pixels for the
 * saving functions. Sample.HasCaptions and Sample.Decoded tie these steps together: blending sets
 * the one and may clear the other, which decides what later calls draw and convert.
 */
#include "capture/CapturedPicture.h"

#include "capture/CaptureFiles.h"
#include "codecs/encoders/PictureConverter.h"
#include "core/texts/SharedTexts.h"
#include "engine/Playback.h"
#include "engine/renderers/TransformSetup.h"
#include "filterbase/pictures/JpegEncoder.h"
#include "platform/filters/CodecTypes.h"
#include "platform/gpu/HdrChange.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "video/transform/Planes.h"

#include <QBuffer>
#include <QPainter>

namespace {

QByteArray Encoded(const TPixels& picture, const QString& fileName)
{
    constexpr int finestJpeg = 0;
    constexpr int quickPng = 170; // the smallest file takes ten times as long, and saves a tenth
    QByteArray bytes;
    if (MatchesMask(fileName, u"*.jpg;*.jpeg")) {
        bytes = TJpegEncoder().JpegOf(picture, finestJpeg);
    } else if (MatchesMask(fileName, u"*.png")) {
        bytes = TJpegEncoder::PngOf(picture, quickPng);
    } else if (QBuffer file(&bytes); file.open(QIODevice::WriteOnly)) {
        picture.SaveToStream(file);
    }
    // Whichever encoder fails, it shows here as an empty array. Callers encode before they touch
    // the disk, so an older file survives such a failure.
    if (bytes.isEmpty())
        throw ECaptureFailure::OfFile(fileName, Texts::CaptureSaveErrorMsg);
    return bytes;
}

Colour ColoursOf(const TWatchedSample& sample)
{
    return { sample.Matrix, false, sample.type ? ColourOf(*sample.type).light : Colour::Light::Usual };
}

} // namespace

const TMessage& WhyNoPicture(const TPlayer& player)
{
    static constexpr TMessage onlySound { "CaptureNoPictureMsg", "캡처할 영상이 없습니다." };
    return player.Now.HasPicture ? Texts::CaptureErrorMessage : onlySound;
}

TCapturedPicture::TCapturedPicture(const TPlanarImage& picture, const TWatchedSample& sample)
    : Image(picture.Width, picture.Height)
    , Sample(sample)
{
    CopyYV12ImagePlanes(picture, Image, true, true, true);
    // Image was made with the full width, so the visible one is carried over separately: Size()
    // goes by it.
    Image.VisibleWidth = picture.VisibleWidth;
}

// Only one side grows, so no row or column is lost: 720x576 with a factor of 1.5 becomes 1080x576,
// and with 0.5 it becomes 720x1152.
QSize TCapturedPicture::ShownSize() const
{
    const double wider = std::clamp(Sample.Area.VertFactor, 0.25, 4.0); // damaged files state anything
    return { qRound(Size().width() * std::max(wider, 1.0)), qRound(Size().height() / std::min(wider, 1.0)) };
}

Frame TCapturedPicture::View() const
{
    // The decoded frame is preferred as long as the sample holds one; otherwise the copied planes
    // are used.
    Frame view = Sample.Decoded ? *Sample.Decoded : ViewOf(Image, SpaceOf(ColoursOf(Sample)));
    view.transfer = TransferOf(ColoursOf(Sample));
    return view;
}

void TCapturedPicture::DrawCaptions(ICaptionSource& captions, TOverlayBlender& blender)
{
    // The flag is set even where no caption is found, so a second call blends nothing. EndFrame
    // follows in either case.
    if (!std::exchange(Sample.HasCaptions, true)) {
        const TCaptionPicture drawn = captions.CaptionsAt(Sample.Position, Sample.Area);
        blender.Blend(drawn, Image, ColoursOf(Sample));
        // The captions are only in Image now, and View() would go on choosing the frame without
        // them.
        if (!drawn.empty())
            Sample.Decoded = nullptr;
    }
    blender.EndFrame();
}

// Leaves HasCaptions as it is, so a second call on the same copy paints them again.
void TCapturedPicture::DrawCaptions(ICaptionSource& captions, QImage& copy) const
{
    if (Sample.HasCaptions)
        return;
    QPainter painter(&copy);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // Captions are placed in the picture's own pixels: on a copy 1440 wide from a picture of 720,
    // one at column 100 lands at 200.
    painter.scale(double(copy.width()) / Size().width(), double(copy.height()) / Size().height());
    for (const TCaptionPiece& piece : captions.CaptionsAt(Sample.Position, Sample.Area)) {
        painter.setOpacity(piece.Opacity / 255.0);
        painter.drawImage(piece.At, piece.Image);
    }
}

TPixels TCapturedPicture::ToRgb(QSize size) const
{
    if (size.isEmpty())
        size = ShownSize();
    const FramePtr frame(av_frame_alloc());
    if (!frame)
        return {};
    frame->format = AV_PIX_FMT_RGB32;
    frame->width = size.width();
    frame->height = size.height();
    if (av_frame_get_buffer(frame.get(), 0) < 0 || !TPictureConverter().Convert(View(), *frame))
        return {};
    if (const HdrChange* change = HdrChange::For(View())) {
        // This image borrows the frame's memory, so the change happens in place and the copy below
        // picks it up.
        QImage image(frame->data[0], size.width(), size.height(), frame->linesize[0], QImage::Format_RGB32);
        change->Apply(image, image.rect());
    }
    TPixels picture(size.width(), size.height());
    // Rows of the frame may be padded, so linesize can exceed width * 4, and copying them as one
    // block would shear the picture.
    av_image_copy_plane(reinterpret_cast<uint8_t*>(picture.Bits()), size.width() * 4, frame->data[0],
        frame->linesize[0], size.width() * 4, size.height());
    return picture;
}

std::optional<TCapturedPicture> GrabShownPicture(TVideoTransform& transform, bool isDrawn)
{
    // Stays empty where GrabShown doesn't call back.
    std::optional<TCapturedPicture> shown;
    transform.GrabShown(
        isDrawn, [&](const TPlanarImage& picture, const TWatchedSample& sample) { shown.emplace(picture, sample); });
    return shown;
}

Time InsidePicture(double frameRate)
{
    // At 25 frames a second, 0.45 of a picture is 18 ms, so the millisecond wins; at 1000 it is
    // 0.45 ms, still in the first half of the picture. A rate of 0 gives the millisecond too.
    return frameRate > 0 ? std::min(millisecond, Time(0.45 * second / frameRate)) : millisecond;
}

Time PositionOnScreen(const TPlayer& player)
{
    constexpr Time mostLag = second / 5; // beyond it, a seek is under way
    const Time clock = player.Playback->GetMediaPosition();
    TVideoTransform* transform = GetVideoTransform(player);
    const std::optional<Time> shown = transform ? transform->ShownPosition() : std::nullopt;
    // With the clock at 10.000 s and a picture of 9.960 s at 25 frames a second, the answer is
    // 9.961 s (for a range that starts at 0). Without a picture, or with one 0.2 s or more away,
    // it is the clock.
    const Time inside = shown ? *shown - player.Playback->RangeStart() + InsidePicture(player.Now.FrameRate) : clock;
    return std::abs(inside - clock) < mostLag ? inside : clock;
}

QString ExtensionOfFormat(int format) { return format == JpegFormat ? "JPG" : format == PngFormat ? "PNG" : "BMP"; }

QString PictureFileName(const QString& typed, int format)
{
    return MatchesMask(typed, u"*.bmp;*.jpg;*.jpeg;*.png") ? typed : typed + '.' + ExtensionOfFormat(format);
}

void SaveSnapshotPicture(const TPixels& picture, const QString& fileName)
{
    const QByteArray bytes = Encoded(picture, fileName);
    if (!MakeFolders(FolderOfFile(fileName)) || !WriteFile(fileName, bytes))
        throw ECaptureFailure::OfFile(fileName);
}

QString SaveNewPicture(const TPixels& picture, const QString& wanted)
{
    const QString name = WriteNewPicture(picture, wanted);
    CheckArrived(name);
    return name;
}

QString WriteNewPicture(const TPixels& picture, const QString& wanted)
{
    const QByteArray bytes = Encoded(picture, wanted);
    QFile file;
    const QString name = CreateNewFile(file, wanted);
    if (!WriteAll(file, bytes)) {
        // The name was created just for this picture, so a partly written file is taken away
        // again.
        RemoveFile(name);
        throw ECaptureFailure::OfFile(name, file.errorString());
    }
    return name;
}
