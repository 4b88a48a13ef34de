#include "subtitles/draw/CaptionPlacing.h"

namespace {

int LeftOfColumns(int width, const TCaptionLook& look, int areaWidth)
{
    const int margin = areaWidth * look.Percent / 100 + look.TBPixel;
    return look.Position == TCaptionLook::Top   ? margin
        : look.Position == TCaptionLook::Middle ? (areaWidth - width) / 2
                                                : areaWidth - width - margin;
}

int TopOfLines(int height, const TCaptionLook& look, const TCaptionArea& area, int lift)
{
    const int areaHeight = area.Size.height();
    const int margin = areaHeight * look.Percent / 100 + look.TBPixel;
    const QRect edges = look.ScreenPos == TCaptionLook::OnPanel ? QRect({}, area.Size) : area.Video;
    const int beyond = look.ScreenPos == TCaptionLook::OutsideOfPicture ? height + 2 * margin : 0;
    if (look.Position == TCaptionLook::Top)
        return std::max(0, edges.top() - beyond) + margin;
    if (look.Position == TCaptionLook::Middle)
        return (areaHeight - height) / 2;
    return std::min(edges.bottom() + 1 + beyond, areaHeight - lift) - margin - height;
}

TCaptionPiece Scaled(const TSubPicture& picture, const QRect& video)
{
    const double x = double(video.width()) / picture.FrameSize.width();
    const double y = double(video.height()) / picture.FrameSize.height();
    const QRect& bounds = picture.Bounds;
    const QSize size = QSize(qRound(bounds.width() * x), qRound(bounds.height() * y)).boundedTo(video.size());
    const QPoint at(std::clamp(qRound(bounds.x() * x), 0, video.width() - size.width()),
        std::clamp(qRound(bounds.y() * y), 0, video.height() - size.height()));
    return { picture.Image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), video.topLeft() + at };
}

} // namespace

TCaptionPicture PlaceCaption(TComposedCaption caption, const TCaptionLook& look, const TCaptionArea& area, int lift)
{
    const QPoint corner = look.Vertical ? QPoint(LeftOfColumns(caption.Box.width(), look, area.Size.width()), 0)
                                        : QPoint(0, TopOfLines(caption.Box.height(), look, area, lift));
    for (TCaptionPiece& piece : caption.Pieces)
        piece.At += corner;
    return std::move(caption.Pieces);
}

TCaptionPicture PlaceText(const TStyledText& text, const TCaptionLook& look, const TCaptionArea& area, int lift)
{
    const int usable = !look.LimitFrame ? 0 : look.Vertical ? area.Video.height() : area.Video.width();
    return PlaceCaption(MakeCaptionBitmap(text, look, area.Size, usable, area.VertFactor), look, area, lift);
}

TCaptionPicture PlaceSubPictures(
    const std::vector<TSubPicture>& pictures, TCaptionLook look, const TCaptionArea& area, int lift)
{
    TComposedCaption caption { { area.Size.width(), 0 } };
    for (const TSubPicture& picture : pictures) {
        if (!picture.FrameSize.isEmpty() && !area.Video.isEmpty())
            caption.Pieces.push_back(Scaled(picture, area.Video));
    }
    if (caption.Pieces.size() <= 1 && !look.IdxSubPos) {
        RotateCaption(caption.Pieces, area.Video, look.Rotate);
        return std::move(caption.Pieces);
    }

    const int width = area.Size.width(), margin = width * look.LRPercent / 100 + look.LRPixel;
    int y = 0;
    for (TCaptionPiece& piece : caption.Pieces) {
        piece.At = { margin + (width - 2 * margin - piece.Image.width()) * look.Align / 2, y };
        caption.Box.setHeight(y + piece.Image.height());
        y = caption.Box.height() + look.ChHeight;
    }
    RotateCaption(caption.Pieces, QRect({}, caption.Box), look.Rotate);
    look.Vertical = false;
    return PlaceCaption(std::move(caption), look, area, lift);
}
