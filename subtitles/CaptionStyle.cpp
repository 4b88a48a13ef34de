/*
 * Keeps caption styles small and reads and paints their colours. Face names are swapped for 16-bit
 * numbers in one table that all threads share under a lock; numbers are never freed, so a face
 * stays valid. Colours are kept with red in the lowest byte, whether they came from a name or from
 * digits.
 */
#include "subtitles/CaptionStyle.h"

#include "core/Colors.h"

#include <QColor>
#include <QHash>
#include <QPainter>

#include <algorithm>
#include <mutex>

namespace {

// Faces are few, and a style keeps only a number; past the last number a face counts as the renderer's own.
class TFaceNames {
public:
    uint16_t IndexOf(QStringView name)
    {
        // Names that agree in their first 100 characters are one face.
        const QString key = name.left(100).toString();
        std::scoped_lock guard(lock);
        if (const auto known = indices.constFind(key); known != indices.constEnd())
            return *known;
        // The last number given out is 65535; later names get 0, the empty name.
        if (names.size() > UINT16_MAX)
            return 0;
        names.push_back(key);
        return indices[key] = uint16_t(names.size() - 1);
    }

    QString At(uint16_t index)
    {
        std::scoped_lock guard(lock);
        // Returns a copy, because the vector may move its strings once the lock is free.
        return names[index];
    }

private:
    std::mutex lock;
    std::vector<QString> names { QString() };
    QHash<QString, uint16_t> indices { { QString(), 0 } };
};

TFaceNames& FaceNames()
{
    static TFaceNames names;
    return names;
}

} // namespace

TCaptionFace::TCaptionFace(QStringView name)
    : index(FaceNames().IndexOf(name))
{
}

TCaptionFace TCaptionFace::ForOtherCharacters()
{
    static const TCaptionFace face(u"__*Test*_Font__Caption__");
    return face;
}

QString TCaptionFace::Name() const { return FaceNames().At(index); }

// False means that nothing was painted and the caller has to draw the text itself: there are too
// few styles, or right-to-left text has several colours, whose runs can't be laid out from the
// left.
bool DrawColoredRuns(QPainter& painter, QRect rect, QStringView text, const TCaptionStyleList& styles)
{
    if (qsizetype(styles.size()) < text.size())
        return false;
    const auto isOther = [&](const TCaptionStyle& style) { return style.Color != styles[0].Color; };
    if (text.isRightToLeft() && std::any_of(styles.begin(), styles.begin() + text.size(), isOther))
        return false;
    const QPen ownPen = painter.pen();
    const QFontMetrics metrics = painter.fontMetrics();
    for (qsizetype from = 0, to; from < text.size() && rect.width() > 0; from = to) {
        const uint32_t color = styles[size_t(from)].Color;
        for (to = from + 1; to < text.size() && styles[size_t(to)].Color == color;)
            to++;
        const QString run = text.sliced(from, to - from).toString();
        if (color == DefaultCaptionColor)
            painter.setPen(ownPen);
        else
            painter.setPen(ColorOfSetting(int(color)));
        painter.drawText(
            rect, Qt::AlignVCenter | Qt::TextSingleLine, metrics.elidedText(run, Qt::ElideRight, rect.width()));
        // Moves on by the full width of the run, even if it was cut. With 100 pixels and runs of
        // 60 and 70, the second is cut to 40, the width falls to -30 and the loop ends.
        rect.setLeft(rect.left() + metrics.horizontalAdvance(run));
    }
    painter.setPen(ownPen);
    return true;
}

// The names of CSS, as the players read them that SAMI files are made for: a brighter green, and no "grey".
static QColor NamedColor(const QString& name)
{
    static const QStringList unknown { "darkgrey", "darkslategrey", "dimgrey", "grey", "lightgray", "lightslategrey",
        "slategrey", "transparent" };
    if (name == "green")
        return QColor(0, 255, 0);
    // Only plain letters go to Qt, which would also read "#" values, but with red in the high
    // byte.
    const bool isWord = std::ranges::all_of(name, [](QChar c) { return c >= u'a' && c <= u'z'; });
    return isWord && !unknown.contains(name) ? QColor::fromString(name) : QColor();
}

uint32_t ReadCaptionColor(QStringView text)
{
    const QString value = text.trimmed().toString().toLower();
    if (const QColor color = NamedColor(value); color.isValid())
        return uint32_t(color.red() | color.green() << 8 | color.blue() << 16);

    QStringView digits = value;
    while (digits.startsWith(u'#') || digits.startsWith(u'$') || digits.startsWith(u'&'))
        digits = digits.sliced(1);
    uint32_t color = 0;
    bool readable = false;
    for (int i = 0; i < 3; i++) {
        bool ok = false;
        // The first pair of digits is red: "#FF8000" becomes 0x0080FF. A pair that is missing or
        // unreadable adds 0, so "#FF" is pure red; the default comes back only if no pair can be
        // read.
        color |= digits.mid(i * 2, 2).toUInt(&ok, 16) << i * 8;
        readable |= ok;
    }
    return readable ? color : DefaultCaptionColor;
}
