#include "subtitles/SubtitleSaving.h"

#include "core/texts/TimeTexts.h"
#include "platform/text/CodePage.h"

#include <QRegularExpression>
#include <QStringEncoder>

namespace {

QString Joined(const QStringList& lines) { return lines.isEmpty() ? QString() : lines.join("\r\n") + "\r\n"; }

QByteArray Utf16(const QStringList& lines)
{
    return "\xFF\xFE" + QByteArray(QStringEncoder(QStringEncoder::Utf16LE)(Joined(lines)));
}

QString Shifted(const QString& line, int shift)
{
    constexpr auto blind = QRegularExpression::CaseInsensitiveOption;
    static const QRegularExpression sync("<SYNC\\b[^<>]*", blind);
    static const QRegularExpression time(R"(\b(?:START|END)\s*=(\s*["']?)(-?\d+)(?![\d:]))", blind);
    QString shifted;
    qsizetype done = 0;
    for (const auto& tag : sync.globalMatch(line)) {
        for (const auto& match : time.globalMatch(tag.captured())) {
            shifted += QStringView(line).first(tag.capturedStart() + match.capturedStart(1)).sliced(done);
            shifted += match.capturedView(1).trimmed();
            shifted += QString::number(std::max<int64_t>(0, int64_t(match.capturedView(2).toInt()) + shift));
            done = tag.capturedStart() + match.capturedEnd();
        }
    }
    return shifted + line.sliced(done);
}

// ---- one line -------------------------------------------------------------------------------------

bool HasFace(const TCaptionStyle& style)
{
    return !style.Face.IsDefault() && style.Face != TCaptionFace::ForOtherCharacters();
}

QString FontTag(const TCaptionStyle& style)
{
    QString attributes;
    if (HasFace(style))
        attributes += " Face=\"" + style.Face.Name() + u'"';
    if (const uint32_t color = style.Color; color != DefaultCaptionColor)
        attributes += QString::asprintf(" Color=#%.2X%.2X%.2X", color & 255, color >> 8 & 255, color >> 16 & 255);
    return attributes.isEmpty() ? QString() : "<Font" + attributes + u'>';
}

// Closes from the inside, and opens from the outside.
QString TagsBetween(const TCaptionStyle& from, const TCaptionStyle& to)
{
    constexpr std::pair<uint8_t, const char*> flags[] = { { TCaptionStyle::Bold, "B>" },
        { TCaptionStyle::Italic, "I>" }, { TCaptionStyle::Underline, "U>" }, { TCaptionStyle::StrikeOut, "STRIKE>" } };
    QString closing, opening;
    for (const auto& [flag, name] : flags) {
        if (from.Flags & flag & ~to.Flags)
            closing += QString("</") + name;
        if (to.Flags & flag & ~from.Flags)
            opening.prepend(QString("<") + name);
    }
    if (from.Ruby != to.Ruby && to.Ruby == TCaptionStyle::RubyAnnotation) {
        opening.prepend("<RT>");
    } else if (from.Ruby != to.Ruby) {
        constexpr const char* ends[] = { "", "</RUBY>", "</RT></RUBY>" };
        closing += ends[from.Ruby];
        opening.prepend(to.Ruby == TCaptionStyle::RubyBase ? "<RUBY>" : "");
    }
    if (const QString before = FontTag(from), after = FontTag(to); before != after) {
        closing += before.isEmpty() ? "" : "</Font>";
        opening.prepend(after);
    }
    return closing + opening;
}

// The reader drops this, after it has kept apart what would otherwise be a tag, a comment or an entity.
constexpr auto apart = "&#1;";

// Other programs show these escapes as they stand, so only what would be misread gets one. `next` is null where a tag
// or the end follows.
QString Escaped(QStringView rest, QChar before, QChar next)
{
    static const QRegularExpression entity("^&(#|nbsp|(quot|lt|gt|amp);)", QRegularExpression::CaseInsensitiveOption);
    const QChar character = rest.front();
    if (character == u'\r')
        return "<br>";
    if (character == u'<'
        && (next < u' ' || (next < QChar(0x80) && next.isLetter()) || QStringView(u"/!?<").contains(next)))
        return next == u'!' ? QString("<<") + apart : "<<";
    if (character == u'>' && before == u'>')
        return QString(apart) + u'>';
    if (character == u'&' && entity.match(rest.left(6).toString()).hasMatch())
        return QString("&") + apart;
    return character;
}

// Few programs know numbered characters, and all know the mark.
QByteArray InCodePageOrUtf8(const QString& text, const QByteArray& codePage)
{
    const QByteArray bytes = BytesInCodePage(text, codePage);
    return DecodeSubtitleText(bytes, codePage) == text ? bytes : "\xEF\xBB\xBF" + text.toUtf8();
}

} // namespace

bool HasSubtitleSource(const TSmiAnalysis& document)
{
    return document.Kind == TSmiAnalysis::TextLines && !document.Parser.InputLines.isEmpty();
}

QByteArray SubtitleSource(const TSmiAnalysis& document, int shift)
{
    QStringList lines;
    for (const QString& line : document.Parser.InputLines)
        lines << Shifted(line, shift);
    // What a converter has made has no frame, and other programs know SAMI by it.
    if (!lines.isEmpty() && lines.first().startsWith("<SYNC"))
        lines = QStringList { "<SAMI>", "<BODY>" } + lines + QStringList { "</BODY>", "</SAMI>" };
    return Utf16(lines);
}

QString CaptionLineToSami(const QString& text, const TCaptionStyleList& styles)
{
    const bool hasStyles = std::ssize(styles) >= text.size();
    QString sami;
    TCaptionStyle style;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (hasStyles && styles[size_t(i)] != style && !text[i].isLowSurrogate())
            sami += TagsBetween(std::exchange(style, styles[size_t(i)]), styles[size_t(i)]);
        const bool runGoesOn = i + 1 < text.size() && (!hasStyles || styles[size_t(i + 1)] == style);
        sami += Escaped(
            QStringView(text).sliced(i), sami.isEmpty() ? QChar() : sami.back(), runGoesOn ? text[i + 1] : QChar());
    }
    return sami + TagsBetween(style, {});
}

QByteArray SubtitleAsSami(const TSmiAnalysis& document, int shift)
{
    const QByteArray codePage = document.CodePage.isEmpty() ? ProcessCodePage() : document.CodePage;
    const auto nameOf = [](const TCaptionClassList& list) { // that of a script may be any text
        static const QRegularExpression odd("[^\\w-]", QRegularExpression::UseUnicodePropertiesOption);
        return QString(list.Name).replace(odd, "_");
    };
    QStringList lines { "<SAMI>", "<HEAD>", "<STYLE TYPE=\"text/css\">", "<!--  Generated by Vantorel" };
    for (const TCaptionClassList& list : document.Classes)
        lines << u'.' + nameOf(list);
    lines << "-->"
          << "</STYLE>"
          << "</HEAD>"
          << "<BODY>";
    for (auto list = document.Classes.rbegin(); list != document.Classes.rend(); ++list) {
        const QString paragraph = "><P Class=" + nameOf(*list) + u'>';
        for (const TCaptionLine& line : list->Lines) {
            const int64_t start = int64_t(line.Start) + shift + list->Offset;
            const auto written = [](int64_t ms) { return QString::number(std::max<int64_t>(ms, 0)); };
            const QString end = line.Duration >= 1 ? " End=" + written(start + line.Duration) : QString();
            lines << "<SYNC Start=" + written(start) + end + paragraph;
            if (QStringView(line.Text).trimmed().isEmpty())
                lines.back() += "&nbsp;";
            else
                lines << CaptionLineToSami(line.Text, line.Styles);
        }
    }
    lines << "</BODY>"
          << "</SAMI>";
    return InCodePageOrUtf8(Joined(lines), codePage);
}

QByteArray SubtitleAsTextList(const TSmiAnalysis& document)
{
    QStringList lines;
    if (const int current = document.CurrentClass(); current >= 0) {
        for (const TCaptionLine& line : document.Classes[size_t(current)].Lines) {
            if (!QStringView(line.Text).trimmed().isEmpty())
                lines << FormatSecondsText(std::max(0, line.Start) / 1000) + "  "
                        + QString(line.Text).replace(u'\r', u' ');
        }
    }
    return Utf16(lines);
}
