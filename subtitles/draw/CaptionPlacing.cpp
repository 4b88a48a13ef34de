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

// Where the frame of a disc lies that the pictures were made for. Films often come without the black bars that the disc
// had around them, and their subtitles still count from its edges.
QRect FrameOf(const TSubPicture& picture, const TCaptionArea& area)
{
    constexpr double wide = 16 / 9.0, narrow = 4 / 3.0;
    const QRect& video = area.Video;
    if (picture.IsOfVideo)
        return video;
    const QSize frame = picture.FrameSize;
    const double width = video.width() * area.VertFactor;
    const bool isStretched = frame.width() == 720 || frame.width() == 704; // to one of two shapes
    const double shape = !isStretched  ? double(frame.width()) / frame.height()
        : width / video.height() > 1.6 ? wide
                                       : narrow;
    const int cut = std::max(0, int(width / shape) - video.height());
    const int sides = isStretched ? 0 : std::max(0, int(video.height() * shape / area.VertFactor) - video.width());
    return video.adjusted(-sides / 2, -cut / 2, sides / 2, cut / 2);
}

TCaptionPiece Scaled(const TSubPicture& picture, const TCaptionArea& area, int lift)
{
    const QRect frame = FrameOf(picture, area);
    const double x = double(frame.width()) / picture.FrameSize.width();
    const double y = double(frame.height()) / picture.FrameSize.height();
    const QRect& bounds = picture.Bounds;
    const QSize size = QSize(qRound(bounds.width() * x), qRound(bounds.height() * y)).boundedTo(area.Size);
    const bool isCut = frame.height() != area.Video.height();
    const int margin = isCut ? area.Size.height() / 50 : 0; // of one that has lost its place
    const QSize room = area.Size - size - QSize(0, lift + margin);
    const QPoint at = frame.topLeft() + QPoint(qRound(bounds.x() * x), qRound(bounds.y() * y));
    return { picture.Image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation),
        { std::clamp(at.x(), 0, std::max(0, room.width())), std::clamp(at.y(), 0, std::max(0, room.height())) } };
}

// The lines of each place, in the order in which they stand.
std::map<int, TStyledText> ByPlace(const TStyledText& text)
{
    std::map<int, TStyledText> parts;
    const auto styles = text.Styles.begin();
    for (qsizetype from = 0, place = 0; from <= text.Text.size();) {
        const qsizetype found = text.Text.indexOf(u'\r', from), end = found < 0 ? text.Text.size() : found;
        if (from < end)
            place = styles[from].Place();
        const auto [part, isNew] = parts.try_emplace(int(place));
        const qsizetype first = isNew ? from : from - 1; // with the break before it
        part->second.Text += QStringView(text.Text).sliced(first, end - first);
        part->second.Styles.insert(part->second.Styles.end(), styles + first, styles + end);
        from = end + 1;
    }
    return parts;
}

// Places are numbered as keys lie on a number pad. The middle of the lowest row is the slot's own place.
TCaptionLook AtPlace(TCaptionLook look, int place)
{
    if (place > 3)
        look.Position = place > 6 ? TCaptionLook::Top : TCaptionLook::Middle;
    if (const int column = (place + 2) % 3; place > 0 && column != TCaptionLook::Centre) {
        look.Align = column;
        look.ParaAlign = false;
    }
    return look;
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
    const auto draw = [&](const TStyledText& part, const TCaptionLook& own) {
        return PlaceCaption(MakeCaptionBitmap(part, own, area.Size, usable, area.VertFactor), own, area, lift);
    };
    const bool isPlain = look.Vertical || std::ssize(text.Styles) < text.Text.size()
        || std::ranges::none_of(text.Styles, &TCaptionStyle::Place);
    if (isPlain)
        return draw(text, look);
    TCaptionPicture all;
    for (const auto& [place, part] : ByPlace(text))
        std::ranges::move(draw(part, AtPlace(look, place)), std::back_inserter(all));
    return all;
}

TCaptionPicture PlaceSubPictures(
    const std::vector<TSubPicture>& pictures, TCaptionLook look, const TCaptionArea& area, int lift)
{
    TComposedCaption caption { { area.Size.width(), 0 } };
    for (const TSubPicture& picture : pictures) {
        if (!picture.FrameSize.isEmpty() && !area.Video.isEmpty())
            caption.Pieces.push_back(Scaled(picture, area, lift));
    }
    const bool isOneLine = pictures.empty() || pictures.front().Line == pictures.back().Line;
    if (isOneLine && !look.IdxSubPos) {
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
