/*
 * Paints its caption in one of three ways: as a file icon, as one frame of a picture picked by the
 * word, or as a row of glyphs. SetCaption looks up the icon and PaintTo only draws it, so
 * UseFileExt must be set before the caption. Drawing is in the panel's coordinates, which is why
 * LeftOf starts from x().
 */
#include "skin/controls/SkinPicLabel.h"

#include <QMimeDatabase>
#include <QMouseEvent>

void TSkinPicLabel::SetCaption(const QString& text)
{
    if (text == caption)
        return;
    caption = text;
    if (UseFileExt) {
        // The "a" turns ".mp3" into a whole file name, "a.mp3". Only the name is matched, so no
        // such file has to exist.
        const QMimeType type = QMimeDatabase().mimeTypeForFile("a" + caption, QMimeDatabase::MatchExtension);
        fileIcon =
            caption.isEmpty() ? QIcon() : QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
    }
    update();
}

void TSkinPicLabel::mousePressEvent(QMouseEvent* event)
{
    if (OnClick && event->button() == Qt::LeftButton)
        OnClick(*this);
    else
        event->ignore();
}

int TSkinPicLabel::LeftOf(int drawnWidth) const
{
    const int rest = width() - drawnWidth;
    return x() + (Alignment == Qt::AlignRight ? rest : Alignment == Qt::AlignHCenter ? rest / 2 : 0);
}

void TSkinPicLabel::PaintTo(TPixels& target, const QRect& clip)
{
    if (UseFileExt) {
        const int size = LargeExtSize ? 32 : 16;
        QImage image = target.Image();
        QPainter painter(&image);
        painter.setClipRect(clip);
        fileIcon.paint(&painter, LeftOf(size), y(), size, size);
        return;
    }

    const TPixels& picture = UseImage1 && !PictureImage1.IsEmpty() ? PictureImage1 : PictureImage;
    const auto draw = [&](int at, int frameWidth, int frame) {
        DrawPixels(clip, target, at, y(), frameWidth, picture.Height(), picture, frame * frameWidth, 0, Transparent);
    };
    if (!MapString.isEmpty()) {
        int count;
        const int frame = FindInMapping(MapString, caption, count);
        // Frame 0, for unknown words, comes on top of the count: three items mean four frames.
        const int frameWidth = picture.Width() / (count + 1);
        draw(LeftOf(frameWidth), frameWidth, frame);
        return;
    }
    // From '%' to ':' there are 22 glyphs, so '0' is frame 11. Other characters, such as a space,
    // leave a gap one glyph wide.
    constexpr char16_t first = u'%', last = u':';
    const int glyphWidth = picture.Width() / (last - first + 1);
    int at = LeftOf(int(caption.size()) * glyphWidth);
    for (const QChar c : std::as_const(caption)) {
        if (c >= first && c <= last)
            draw(at, glyphWidth, c.unicode() - first);
        at += glyphWidth;
    }
}

// In "PLAY,PAUSE STOP;END" there are three items, and END gives 3, as words joined by ';' share a
// place. Empty items aren't counted, and the first match wins. Counting goes on after a match,
// because the caller divides the picture by `count`.
int FindInMapping(QStringView mapping, QStringView word, int& count)
{
    int found = 0;
    count = 0;
    for (qsizetype start = 0, end; start < mapping.size(); start = end + 1) {
        for (end = start; end < mapping.size() && mapping[end] != u',' && mapping[end] != u' ';)
            ++end;
        const QStringView item = mapping.sliced(start, end - start);
        if (item.isEmpty())
            continue;
        ++count;
        for (const QStringView part : item.split(u';'))
            if (!found && part.compare(word, Qt::CaseInsensitive) == 0)
                found = count;
    }
    return found;
}
