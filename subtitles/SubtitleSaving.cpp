/*
 * Writes a subtitle document as SubRip, SAMI or a plain list of texts, in the encoding that its
 * file had if that can hold them. SubtitleFile first tries to change only the times in the source
 * text, reads the result again and compares it with the document; if that fails, or isn't asked
 * for, the text is built anew from the lines. TakeWritten then makes the document agree with the
 * bytes that were written, so it must get the same shift. The writers add the shift and the Offset
 * of a class on the way out and leave the document as it is.
 */
#include "subtitles/SubtitleSaving.h"

#include "core/texts/TimeTexts.h"
#include "platform/text/CodePage.h"
#include "subtitles/SamiWriter.h"

#include <QRegularExpression>
#include <QStringEncoder>

namespace {

// The last line gets a break too, but no lines give an empty text, not a lone break.
QString Joined(const QStringList& lines) { return lines.isEmpty() ? QString() : lines.join("\r\n") + "\r\n"; }

// A shift to the left can bring a time below 0, which is then written as 0.
int64_t InFile(int64_t ms) { return std::max<int64_t>(ms, 0); }

bool IsBlank(const TCaptionLine& line) { return QStringView(line.Text).trimmed().isEmpty(); }

// ---- one line -------------------------------------------------------------------------------------

bool HasFace(const TCaptionStyle& style)
{
    return !style.Face.IsDefault() && style.Face != TCaptionFace::ForOtherCharacters();
}

QString FontTag(const TCaptionStyle& style, const char* quote)
{
    QString attributes;
    if (HasFace(style))
        attributes += " Face=\"" + style.Face.Name() + u'"';
    // Red is in the lowest byte, so 0x0000FF is written as "#FF0000".
    if (const uint32_t color = style.Color; color != DefaultCaptionColor)
        attributes += QString::asprintf(
            " Color=%s#%.2X%.2X%.2X%s", quote, color & 255, color >> 8 & 255, color >> 16 & 255, quote);
    // Empty means that there is no tag at all, which TagsBetween relies on to know whether one
    // must be closed.
    return attributes.isEmpty() ? QString() : "<Font" + attributes + u'>';
}

// The place of the first character counts for the whole line, and 0 means that none is written.
int PlaceOf(const TCaptionStyleList& styles) { return styles.empty() ? 0 : styles.front().Place(); }

// Closes from the inside, and opens from the outside.
QString TagsBetween(const TCaptionStyle& from, const TCaptionStyle& to, const char* quote = "")
{
    // The order of this table is the nesting: closing tags are added behind and opening ones in
    // front, so bold is innermost. From plain to bold and italic gives "<I><B>", and back again
    // "</B></I>". Ruby and Font come later and so stand outside of them.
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
        // Indexed by the value of from.Ruby, so it must keep the order of the enumerators: none,
        // base, annotation.
        constexpr const char* ends[] = { "", "</RUBY>", "</RT></RUBY>" };
        closing += ends[from.Ruby];
        opening.prepend(to.Ruby == TCaptionStyle::RubyBase ? "<RUBY>" : "");
    }
    // The tags are compared, not the styles, so a difference that a Font tag doesn't show writes
    // nothing. A changed tag is closed before the new one opens.
    if (const QString before = FontTag(from, quote), after = FontTag(to, quote); before != after) {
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
    // The longest name is "&quot;", which is why six characters of the rest are enough below.
    static const QRegularExpression entity("^&(#|nbsp|(quot|lt|gt|amp);)", QRegularExpression::CaseInsensitiveOption);
    const QChar character = rest.front();
    if (character == u'\r')
        return "<br>";
    // "a<b" becomes "a<<b", but "a < b" and "3<4" stay, as a blank or a digit can't begin a tag. A
    // null `next` is below a blank too, so a "<" right before a tag or the end is also doubled.
    if (character == u'<'
        && (next < u' ' || (next < QChar(0x80) && next.isLetter()) || QStringView(u"/!?<").contains(next)))
        return next == u'!' ? QString("<<") + apart : "<<";
    // `before` is the last character written, which may be the end of a tag. So a ">" right behind
    // "<B>" is kept apart as well.
    if (character == u'>' && before == u'>')
        return QString(apart) + u'>';
    // "&lt;" in the words must not come back as "<", so the sign is cut off from its name. "Tom &
    // Co" stays as it is.
    if (character == u'&' && entity.match(rest.left(6).toString()).hasMatch())
        return QString("&") + apart;
    return character;
}

// Few programs know numbered characters, and all know the mark.
QByteArray InCodePageOrUtf8(const QString& text, const QByteArray& codePage)
{
    // Read back to see whether a letter was lost. If so, the whole text becomes UTF-8 with its
    // mark, and the file no longer has the encoding that was asked for.
    const QByteArray bytes = BytesInCodePage(text, codePage);
    return DecodeSubtitleText(bytes, codePage) == text ? bytes : "\xEF\xBB\xBF" + text.toUtf8();
}

QByteArray InEncoding(const QString& text, const QByteArray& encoding)
{
    // QStringEncoder writes no mark unless told to, so it is put in front here. `encoding` is the
    // mark itself.
    if (encoding == "\xFF\xFE")
        return encoding + QByteArray(QStringEncoder(QStringEncoder::Utf16LE)(text));
    if (encoding == "\xFE\xFF")
        return encoding + QByteArray(QStringEncoder(QStringEncoder::Utf16BE)(text));
    if (encoding == "\xEF\xBB\xBF")
        return encoding + text.toUtf8();
    // "UTF-8" means without a mark. What is left is the name of a code page.
    return encoding == "UTF-8" ? text.toUtf8() : InCodePageOrUtf8(text, encoding);
}

// Of a document that comes from no file.
QByteArray UsualEncoding(const TSmiAnalysis& document, TSubtitleFormat format)
{
    if (format == TSubtitleFormat::SubRip)
        return "UTF-8";
    if (format == TSubtitleFormat::TextList)
        return "\xFF\xFE";
    return document.CodePage.isEmpty() ? ProcessCodePage() : document.CodePage;
}

// ---- the text that it was read from ---------------------------------------------------------------

using TNewTime = std::function<int64_t(int64_t)>; // ms

int64_t ClockOf(const QRegularExpressionMatch& match, int first)
{
    const auto field = [&](int number) { return match.capturedView(first + number).toLongLong(); };
    // The first field goes along as text too, as "-00" read as a number is 0 and has lost its
    // sign.
    return SignedClockMs(match.capturedView(first), field(0), field(1), field(2), field(3));
}

// 3723004 is "01:02:03,004". `ms` must not be negative, so callers pass it through InFile first.
// From 100 hours on, the first field just gets longer.
QString SubRipClock(int64_t ms)
{
    const auto field = [](int64_t value, int digits) { return QString::number(value).rightJustified(digits, u'0'); };
    return field(ms / 3'600'000, 2) + u':' + field(ms / 60'000 % 60, 2) + u':' + field(ms / 1000 % 60, 2) + u','
        + field(ms % 1000, 3);
}

// Copies all between the matches as it was, and writes both times of a match anew, always with a
// comma. The arrow keeps its blanks.
QString RetimedSubRip(const QString& text, const TNewTime& at)
{
    static const QRegularExpression times(
        R"((-?\d+):(\d+):(\d+)[,.](\d+)([ \t]*-->[ \t]*)(-?\d+):(\d+):(\d+)[,.](\d+))");
    QString retimed;
    qsizetype done = 0;
    for (const auto& match : times.globalMatch(text)) {
        retimed += QStringView(text).sliced(done, match.capturedStart() - done);
        retimed += SubRipClock(at(ClockOf(match, 1))) + match.captured(5) + SubRipClock(at(ClockOf(match, 6)));
        done = match.capturedEnd();
    }
    return retimed += QStringView(text).sliced(done);
}

QString RetimedSami(const QString& text, const TNewTime& at)
{
    constexpr auto blind = QRegularExpression::CaseInsensitiveOption;
    static const QRegularExpression sync("<SYNC\\b[^<>]*", blind);
    // The lookahead refuses "1:30", and its \d keeps the pattern from taking only a part of a
    // longer number. Such times stay unchanged, and SaysTheSame decides whether the text can still
    // be used.
    static const QRegularExpression time(R"(\b(?:START|END)\s*=(\s*["']?)(-?\d+)(?![\d:]))", blind);
    QString retimed;
    qsizetype done = 0;
    for (const auto& tag : sync.globalMatch(text)) {
        for (const auto& match : time.globalMatch(tag.captured())) {
            // The inner match counts from the start of its tag, so that is added to get the
            // position in the text.
            const qsizetype start = tag.capturedStart() + match.capturedStart(1);
            retimed += QStringView(text).sliced(done, start - done);
            // Keeps a quote but drops the blanks around it: 'Start= "1000"' goes on as 'Start="'
            // and the new number.
            retimed += match.capturedView(1).trimmed();
            retimed += QString::number(at(match.capturedView(2).toLongLong()));
            done = tag.capturedStart() + match.capturedEnd();
        }
    }
    return retimed += QStringView(text).sliced(done);
}

// Times are written in many ways, and classes may be shifted by themselves. Only the lines tell.
bool SaysTheSame(const QString& text, const TSmiAnalysis& document, int shift)
{
    // The second document needs a lock of its own, as this one isn't shared with others.
    std::recursive_mutex own;
    TSmiAnalysis read(own);
    // Code page, class filter and options must be those of the document, or the same text could be
    // split into other lines and classes.
    read.CodePage = document.CodePage;
    read.SetClassFilter(document.ClassFilter().join(u' '));
    if (!read.LoadFromText(
            text, document.FileName, { .BreakAtLineEnd = document.SourceBreaksLines, .ClassName = document.FileClass }))
        return false;
    // Blank lines are left out. The pairs point into `list`, which must outlive them.
    const auto words = [](const TCaptionClassList& list, int64_t by) {
        std::vector<std::pair<int64_t, const TCaptionLine*>> lines;
        for (const TCaptionLine& line : list.Lines) {
            if (!IsBlank(line))
                lines.emplace_back(InFile(line.Start + by), &line);
        }
        return lines;
    };
    const auto isSame = [](const auto& one, const auto& other) {
        // Scaling rounds, so 1 ms of difference is allowed. Words and styles must be equal.
        return std::abs(one.first - other.first) <= 1 && one.second->Text == other.second->Text
            && one.second->Styles == other.second->Styles;
    };
    return std::ranges::all_of(document.Classes, [&](const TCaptionClassList& list) {
        const auto shown = words(list, int64_t(list.Offset) + shift);
        const int index = read.FindClass(list.Name);
        // A class that the text doesn't have is no loss as long as it shows no words.
        return index < 0 ? shown.empty() : std::ranges::equal(words(read.Classes[size_t(index)], 0), shown, isSame);
    });
}

// Nothing: it can't say what is seen.
QString Retimed(const TSmiAnalysis& document, TSubtitleFormat format, int shift)
{
    // After a change by hand the source no longer has the lines that are seen. Without classes,
    // Classes[0] below wouldn't exist.
    if (document.Changes > 0 || document.Source.isEmpty() || document.Classes.empty())
        return {};
    const auto at = [&](int64_t ms) {
        // The order matters: FileOffset belongs to the times as written and is added before
        // scaling, the other two after it. All times get the Offset of the first class; where
        // another class is shown at other times, SaysTheSame refuses the text.
        return InFile(ScaledTime(ms + document.FileOffset, document.TimeScale) + document.Classes[0].Offset + shift);
    };
    const QString text = format == TSubtitleFormat::Sami ? RetimedSami(document.Source, at)
        : format == TSubtitleFormat::SubRip              ? RetimedSubRip(document.Source, at)
                                                         : QString();
    return !text.isEmpty() && SaysTheSame(text, document, shift) ? text : QString();
}

// ---- SAMI -----------------------------------------------------------------------------------------

QString NameInSami(const TCaptionClassList& list) // that of a script may be any text
{
    // Each sign but letters, digits, "_" and "-" becomes "_", so "Main Text" is "Main_Text". The
    // head and the paragraphs both use this name, or the class wouldn't be found.
    static const QRegularExpression odd("[^\\w-]", QRegularExpression::UseUnicodePropertiesOption);
    return QString(list.Name).replace(odd, "_");
}

// The file's own has colours and the names of languages.
QString SamiHead(const TSmiAnalysis& document)
{
    constexpr auto blind = Qt::CaseInsensitive;
    const QString& source = document.Source;
    const qsizetype body = source.indexOf("<BODY", 0, blind);
    // Up to the end of the BODY tag. If there is none, the result doesn't matter, as it is
    // replaced below.
    QString head = source.first(source.indexOf(u'>', std::max<qsizetype>(body, 0)) + 1);
    // The end of the comment that holds the styles. Classes that the head lacks are put in front
    // of it.
    qsizetype end = head.indexOf("-->");
    if (body < 0 || end < 0 || !source.trimmed().startsWith("<SAMI", blind)) {
        head = "<SAMI>\r\n<HEAD>\r\n<STYLE TYPE=\"text/css\">\r\n<!--  Generated by Vantorel\r\n"
               "-->\r\n</STYLE>\r\n</HEAD>\r\n<BODY>";
        end = head.indexOf("-->");
    }
    for (const TCaptionClassList& list : document.Classes) {
        const QString name = u'.' + NameInSami(list);
        // Must stand at the start of a line and end there as a name, so ".KR" isn't found in
        // ".KRCC".
        const QRegularExpression known("^\\s*" + QRegularExpression::escape(name) + "(?![\\w-])",
            QRegularExpression::CaseInsensitiveOption | QRegularExpression::MultilineOption
                | QRegularExpression::UseUnicodePropertiesOption);
        if (!head.contains(known)) {
            head.insert(end, name + "\r\n");
            // Moves on behind the new name and its line break, so the next one comes after it and
            // still before the "-->".
            end += name.size() + 2;
        }
    }
    return head;
}

// ---- SubRip ---------------------------------------------------------------------------------------

// A line lasts as long as it says, or until another or a blank one follows. What has an end of its own was read to the
// ms before it.
int64_t EndOf(const std::vector<TCaptionLine>& lines, size_t index)
{
    constexpr int lastOneShows = 5000;
    const TCaptionLine& line = lines[index];
    const TCaptionLine* next = index + 1 < lines.size() ? &lines[index + 1] : nullptr;
    const int64_t end = int64_t(line.Start) + line.Duration;
    // A caption from 1000 to 2000 has a Duration of 999, and 1999 + 1 gives the 2000 back. If a
    // line with words begins right at 1999, nothing is added, or the two would overlap.
    if (line.Duration >= 1)
        return end + !(next && next->Start == end && !IsBlank(*next));
    return next ? next->Start : line.Start + lastOneShows;
}

// As most write them: in small letters, and values in quotes.
QString SubRipTags(const TCaptionStyle& from, const TCaptionStyle& to)
{
    QString tags = TagsBetween(from, to, "\"");
    bool isQuoted = false;
    // Quotes switch it on and off: '<Font Color="#FF00AA">' becomes '<font color="#FF00AA">', and
    // the name of a face keeps its capitals.
    for (QChar& c : tags) {
        isQuoted ^= c == u'"';
        c = isQuoted ? c : c.toLower();
    }
    return tags;
}

QString WithTags(const QString& text, const TCaptionStyleList& styles)
{
    QString tagged = PlaceOf(styles) > 0 ? QString("{\\an%1}").arg(PlaceOf(styles)) : QString();
    TCaptionStyle style;
    for (qsizetype i = 0; i < text.size(); i++) {
        // Characters beyond the end of `styles` count as plain. No tag goes before a low
        // surrogate, as it would tear a character apart.
        if (const TCaptionStyle next = size_t(i) < styles.size() ? styles[size_t(i)] : TCaptionStyle();
            next != style && !text[i].isLowSurrogate())
            tagged += SubRipTags(std::exchange(style, next), next);
        tagged += text[i];
    }
    tagged += SubRipTags(style, {});
    // Within a line a lone "\r" is the break. The tags have none, so this can wait until the end.
    return tagged.replace(u'\r', "\r\n");
}

} // namespace

// The extension alone decides, and what isn't known can't be written.
TSubtitleFormat FormatOfName(const QString& fileName)
{
    return IsSubtitleExtension(".SRT", fileName)      ? TSubtitleFormat::SubRip
        : IsSubtitleExtension(".SMI .SAMI", fileName) ? TSubtitleFormat::Sami
        : IsSubtitleExtension(".TXT", fileName)       ? TSubtitleFormat::TextList
                                                      : TSubtitleFormat::ReadOnly;
}

// SubRip has no classes, so it holds all only if there is just one. The plain list never does.
bool HoldsAll(TSubtitleFormat format, const TSmiAnalysis& document)
{
    return document.Kind == TSmiAnalysis::TextLines
        && (format == TSubtitleFormat::Sami || (format == TSubtitleFormat::SubRip && document.GetClassCount() == 1));
}

QByteArray SubtitleFile(const TSmiAnalysis& document, TSubtitleFormat format, int shift, TSubtitleText how)
{
    QString text = how == TSubtitleText::AsRead ? Retimed(document, format, shift) : QString();
    // Empty also when the source couldn't be used, so a file that was to stay as read is then
    // built anew without notice.
    if (text.isEmpty()) {
        text = format == TSubtitleFormat::SubRip ? SubtitleAsSubRip(document, shift)
            : format == TSubtitleFormat::Sami    ? SubtitleAsSami(document, shift)
                                                 : SubtitleAsTextList(document);
    }
    // The writers end lines with "\r\n". A file that had only "\n" gets that again.
    if (document.Source.contains(u'\n') && !document.Source.contains(u'\r'))
        text.remove(u'\r');
    return InEncoding(text, document.Encoding.isEmpty() ? UsualEncoding(document, format) : document.Encoding);
}

void TakeWritten(TSmiAnalysis& document, const QString& fileName, const QByteArray& bytes, int shift)
{
    // Offset and class belonged to the file with the old name. This must come before the loop,
    // which uses FileOffset as the lowest start.
    if (document.FileName != fileName) {
        document.FileName = fileName;
        document.FileOffset = 0;
        document.FileClass.clear();
    }
    for (TCaptionClassList& list : document.Classes) {
        // The Offset moves into the lines and is set to 0, or the next writing would add it twice.
        const int64_t by = int64_t(std::exchange(list.Offset, 0)) + shift;
        for (TCaptionLine& line : list.Lines) {
            // Starts from LyricsSyncBase on are left alone. Others can't fall below FileOffset:
            // with 0, a line at 300 that was shifted by -500 starts at 0, as it does in the file.
            if (line.Start < LyricsSyncBase)
                line.Start = ScaledTime(std::max<int64_t>(line.Start + by, document.FileOffset), 1);
        }
    }
    document.IsPart = false;
    document.TimeScale = 1;
    // Taken from the bytes, as InEncoding may have changed to UTF-8. Source is then the text just
    // written, from which the next change of times can start.
    document.Encoding = EncodingOfSubtitle(bytes, document.CodePage);
    document.Source = DecodeSubtitleText(bytes, document.CodePage);
}

QString CaptionLineToSami(const QString& text, const TCaptionStyleList& styles)
{
    // Styles count only if there is one for each character. Otherwise the words are written plain,
    // but still with their place.
    const bool hasStyles = std::ssize(styles) >= text.size();
    QString sami = PlaceOf(styles) > 0 ? QString("<an %1>").arg(PlaceOf(styles)) : QString();
    TCaptionStyle style;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (hasStyles && styles[size_t(i)] != style && !text[i].isLowSurrogate())
            sami += TagsBetween(std::exchange(style, styles[size_t(i)]), styles[size_t(i)]);
        // Where the style changes, a tag comes next and not the next character. Escaped then gets
        // a null for it.
        const bool runGoesOn = i + 1 < text.size() && (!hasStyles || styles[size_t(i + 1)] == style);
        sami += Escaped(
            QStringView(text).sliced(i), sami.isEmpty() ? QChar() : sami.back(), runGoesOn ? text[i + 1] : QChar());
    }
    return sami + TagsBetween(style, {});
}

QString SubtitleAsSami(const TSmiAnalysis& document, int shift)
{
    QStringList lines { SamiHead(document) };
    // From the last class to the first, each with all of its lines, so the times begin again with
    // each class.
    for (auto list = document.Classes.rbegin(); list != document.Classes.rend(); ++list) {
        const QString paragraph = "><P Class=" + NameInSami(*list) + u'>';
        for (const TCaptionLine& line : list->Lines) {
            const int64_t start = int64_t(line.Start) + shift + list->Offset;
            const QString end =
                line.Duration >= 1 ? " End=" + QString::number(InFile(start + line.Duration)) : QString();
            lines << "<SYNC Start=" + QString::number(InFile(start)) + end + paragraph;
            // A blank line can't be left out here: it takes the one before it from the screen, and
            // "&nbsp;" is what SAMI has for that.
            if (IsBlank(line))
                lines.back() += "&nbsp;";
            else
                lines << CaptionLineToSami(line.Text, line.Styles);
        }
    }
    lines << "</BODY>"
          << "</SAMI>";
    return Joined(lines);
}

QString SubtitleAsSubRip(const TSmiAnalysis& document, int shift)
{
    // SubRip has no classes, so only the current one is written, and without one the text is
    // empty.
    const int current = document.CurrentClass();
    if (current < 0)
        return {};
    // Needs TCaptionClassList to have just these four members in this order.
    const auto& [name, lines, offset, order] = document.Classes[size_t(current)];
    QStringList written;
    for (size_t i = 0; i < lines.size(); i++) {
        if (IsBlank(lines[i]))
            continue;
        const auto clock = [by = int64_t(offset) + shift](int64_t ms) { return SubRipClock(InFile(ms + by)); };
        // Each caption adds four strings, the last one empty to part it from the next. So after
        // two captions the number is 8 / 4 + 1 = 3, and blank lines leave no gap.
        written << QString::number(written.size() / 4 + 1) << clock(lines[i].Start) + " --> " + clock(EndOf(lines, i))
                << WithTags(lines[i].Text, lines[i].Styles) << QString();
    }
    return Joined(written);
}

QString SubtitleAsTextList(const TSmiAnalysis& document)
{
    QStringList lines;
    if (const int current = document.CurrentClass(); current >= 0) {
        for (const TCaptionLine& line : document.Classes[size_t(current)].Lines) {
            if (!IsBlank(line))
                lines << FormatSecondsText(std::max(0, line.Start) / 1000) + "  "
                        + QString(line.Text).replace(u'\r', u' ');
        }
    }
    return Joined(lines);
}
