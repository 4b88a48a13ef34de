/*
 * Reads lines of markup in one pass and cuts them into tags and texts in their order. For each
 * line, Parse removes comments, decodes entities and lets ReadLine gather characters into a
 * pending text or a pending tag, which become tokens when a bracket ends them. This state outlives
 * a line, so tags, texts and comments may run over several. Line ends become a blank or a "BR",
 * depending on the caller. EscapeBrackets goes the other way and prepares foreign text so that its
 * loose brackets come through the parser as text.
 */
#include "subtitles/HTMLParser.h"

#include <algorithm>

namespace {

// Both the parser and EscapeBrackets ask here, so they agree on which bracket opens a tag. A digit
// or a blank behind it doesn't, as in "<3".
bool StartsTag(QStringView afterBracket)
{
    if (afterBracket.isEmpty())
        return true; // its name stands on the next line
    const char16_t c = afterBracket[0].unicode();
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '/' || c == '!' || c == '?';
}

// Moves `text` only on a match, so a caller can try one name after another.
bool SkipIfStarts(QStringView& text, QLatin1StringView start)
{
    if (!text.startsWith(start, Qt::CaseInsensitive))
        return false;
    text = text.sliced(start.size());
    return true;
}

// The character that an entity stands for; `rest` begins behind its "&" and moves past it.
char16_t NamedEntity(QStringView& rest)
{
    // This one also counts without its semicolon, and gives an ordinary blank. The names below
    // need theirs.
    if (SkipIfStarts(rest, QLatin1StringView("nbsp"))) {
        SkipIfStarts(rest, QLatin1StringView(";"));
        return ' ';
    }
    if (SkipIfStarts(rest, QLatin1StringView("quot;")))
        return '"';
    if (SkipIfStarts(rest, QLatin1StringView("lt;")))
        return '<';
    if (SkipIfStarts(rest, QLatin1StringView("gt;")))
        return '>';
    if (SkipIfStarts(rest, QLatin1StringView("apos;")))
        return '\'';
    if (SkipIfStarts(rest, QLatin1StringView("lrm;")))
        return 0x200E;
    if (SkipIfStarts(rest, QLatin1StringView("rlm;")))
        return 0x200F;
    return 0;
}

// Decimal numbers only: "#65;" is A, while "#x41;" has no digit behind the # and gives 0, with
// `rest` left where it was.
char32_t NumericEntity(QStringView& rest)
{
    if (!rest.startsWith(u'#'))
        return 0;
    uint32_t code = 0;
    qsizetype end = 1;
    // Held at one past the last Unicode character, so a long row of digits can't overflow.
    for (; end < rest.size() && rest[end] >= u'0' && rest[end] <= u'9'; end++)
        code = std::min(code * 10 + (rest[end].unicode() - '0'), 0x110000u);
    if (code == 0)
        return 0;
    rest = rest.sliced(end < rest.size() && rest[end] == u';' ? end + 1 : end);
    return code < 0x110000 ? code : char32_t(QChar::ReplacementCharacter);
}

// An escaped ampersand may begin an entity itself, as in "&amp;nbsp;". Behind a numeric entity that can't be read,
// the numeric ones of a line stay as they are.
QString DecodeEntities(QStringView line)
{
    QString decoded;
    decoded.reserve(line.size());
    bool numeric = true;
    for (;;) {
        const qsizetype ampersand = line.indexOf(u'&');
        if (ampersand < 0)
            return decoded += line;
        decoded += line.first(ampersand);
        line = line.sliced(ampersand + 1);
        // "&amp;nbsp;" loses "amp;" here and is then read as "nbsp;". A plain "&amp;" matches
        // nothing below and gets its & back there.
        while (SkipIfStarts(line, QLatin1StringView("amp;"))) { }

        if (const char16_t character = NamedEntity(line))
            decoded += QChar(character);
        else if (const char32_t code = numeric ? NumericEntity(line) : 0)
            decoded += QStringView(QChar::fromUcs4(code));
        else {
            numeric = numeric && !line.startsWith(u'#');
            decoded += u'&';
        }
    }
}

// "br/" and "br /" are "br". Behind attributes, the slash may be that of an address.
QStringView WithoutSlash(QStringView tag)
{
    return tag.size() > 1 && tag.endsWith(u'/') && !tag.contains(u'=') ? tag.chopped(1).trimmed() : tag;
}

// The whole tag is compared, so a P with attributes is no break here.
bool IsBreak(QStringView tag)
{
    const QStringView name = tag.startsWith(u'/') ? tag.sliced(1) : tag;
    return name.compare(u"BR", Qt::CaseInsensitive) == 0 || name.compare(u"P", Qt::CaseInsensitive) == 0;
}

// In upper case. Subtitles hold a few names many thousand times, and these are shared.
QString UpperName(QStringView name)
{
    static const QString common[] { "SYNC", "P", "START", "END", "CLASS", "BR", "FONT", "/FONT", "COLOR" };
    for (const QString& known : common) {
        if (name.size() == known.size() && name.compare(known, Qt::CaseInsensitive) == 0)
            return known;
    }
    return name.toString().toUpper();
}

// The two ends are looked at separately, so a value with just one quote loses that one.
QStringView WithoutQuotes(QStringView value)
{
    const auto isQuote = [](QChar c) { return c == u'"' || c == u'\''; };
    if (!value.isEmpty() && isQuote(value.front()))
        value = value.sliced(1);
    return !value.isEmpty() && isQuote(value.back()) ? value.chopped(1) : value;
}

// Up to a blank that isn't inside quotes, or to `end`. A quote that nobody closes holds nothing together.
QStringView TakePiece(QStringView& text, QChar end)
{
    QChar quote;
    qsizetype size = 0;
    for (; size < text.size(); size++) {
        const QChar c = text[size];
        if (!quote.isNull()) {
            if (c == quote)
                quote = QChar();
        } else if (c == u'"' || c == u'\'')
            quote = c;
        else if (c == u' ' || c == end)
            break;
    }
    // The quote was never closed and the loop ran to the end, so the piece is measured again
    // without regard to quotes: from "\"red size=5" it takes "\"red".
    if (!quote.isNull())
        size = std::ranges::find_if(text, [end](QChar c) { return c == u' ' || c == end; }) - text.begin();
    const QStringView piece = text.first(size);
    text = text.sliced(size).trimmed();
    return piece;
}

std::vector<THTMLAttribute> ReadAttributes(QStringView text)
{
    std::vector<THTMLAttribute> attributes;
    for (text = text.trimmed(); !text.isEmpty();) {
        THTMLAttribute attribute;
        attribute.Name = UpperName(TakePiece(text, u'='));
        if (text.startsWith(u'=')) {
            text = text.sliced(1).trimmed();
            // With no end sign the value runs up to a blank, so an = inside it stays part of it.
            attribute.Value = WithoutQuotes(TakePiece(text, QChar())).toString();
        }
        attributes.push_back(std::move(attribute));
    }
    return attributes;
}

} // namespace

void THTMLParser::Parse(bool breakAtLineEnd)
{
    ClearTokens();
    Tokens.reserve(size_t(InputLines.size()) * 3);
    pendingText.clear();
    pendingTag.clear();
    inTag = inComment = hadText = justBroke = false;
    lineNumber = -1;

    // The view that WithoutComments returns may point into this buffer, so it has to live until
    // the line has been read.
    QString shortened;
    for (const QString& line : std::as_const(InputLines)) {
        lineNumber++;
        const QStringView text = WithoutComments(QStringView(line).trimmed(), shortened);
        // A line that lies wholly in a comment must not reach ReadLineEnd, which could make a
        // break of it.
        if (text.isEmpty() && inComment)
            continue;
        // A line end parts words like a blank: "Hello" and "world" on two lines become "Hello
        // world".
        if (!breakAtLineEnd && !text.isEmpty() && EndsInWord())
            pendingText += u' ';
        if (text.contains(u'&'))
            ReadLine(DecodeEntities(text));
        else
            ReadLine(text);
        if (breakAtLineEnd)
            ReadLineEnd();
        // "<font" and "color=red>" on two lines have to become "font color=red", or the name and
        // the attribute would run together.
        if (inTag && !pendingTag.isEmpty())
            pendingTag += u' ';
    }
    // A tag that is still open at the end of the input becomes a token all the same.
    if (inTag)
        FlushTag();
    else
        FlushText();
}

QStringView THTMLParser::WithoutComments(QStringView line, QString& shortened)
{
    if (inComment) {
        // A new SYNC ends a comment that was left open; otherwise the captions after it would be
        // lost.
        if (const qsizetype end = line.indexOf(u"-->"); end >= 0)
            line = line.sliced(end + 3);
        else if (!line.contains(u"<SYNC", Qt::CaseInsensitive)) // nobody closed the comment
            return {};
        inComment = false;
    }
    qsizetype start = line.indexOf(u"<!--");
    if (start < 0)
        return line;
    shortened.clear();
    for (; start >= 0; start = line.indexOf(u"<!--")) {
        shortened += line.first(start);
        // Searched from behind the opening sign, so that "<!-->" doesn't close itself with its own
        // dashes. "a<!--x-->b<!--y" leaves "ab" and an open comment.
        const qsizetype end = line.indexOf(u"-->", start + 4);
        inComment = end < 0;
        line = inComment ? QStringView() : line.sliced(end + 3);
    }
    return shortened += line;
}

void THTMLParser::ReadLine(QStringView line)
{
    qsizetype from = 0;
    // Goes by inTag at the moment of the call, so it must run before a bracket changes that.
    const auto take = [&](qsizetype to) { (inTag ? pendingTag : pendingText) += line.sliced(from, to - from); };

    for (qsizetype i = 0; i < line.size(); i++) {
        const char16_t c = line[i].unicode();
        // Other units pass in bulk with the next take. Those below 20 are cut out, and a tab
        // leaves a blank in its place.
        if (c != '<' && c != '>' && c >= 20)
            continue;
        const bool doubled = i + 1 < line.size() && line[i + 1] == c;
        const QStringView rest = line.sliced(i + 1);
        if (c == '<' && !doubled && !inTag && !StartsTag(rest))
            continue; // "I <3 you"
        if (c == '>' && !doubled && !inTag)
            continue;

        take(i);
        from = i + 1;
        if (c == '\t')
            (inTag ? pendingTag : pendingText) += u' ';
        if (c == '<' && doubled) {
            pendingText += u'<';
            from = ++i + 1;
        } else if (c == '<') {
            if (!pendingText.isEmpty()) {
                hadText = true;
                justBroke = false;
            }
            // Has to come before inTag is set, since FlushText does nothing inside a tag.
            FlushText();
            inTag = true;
            lineOfTag = lineNumber;
            if (rest.startsWith(u"SYNC", Qt::CaseInsensitive)) // an unfinished tag doesn't swallow a line's time
                pendingTag.clear();
        } else if (c == '>' && doubled) {
            (inTag ? pendingTag : pendingText) += u'>';
            from = ++i + 1;
        } else if (c == '>') {
            // The text has a break of its own here, so the line's end adds none: "Hello<br>" gives
            // one "BR". If the line before already ended in one, this tag is emptied and FlushTag
            // drops it.
            if (IsBreak(WithoutSlash(pendingTag))) {
                hadText = false;
                if (justBroke)
                    pendingTag.clear();
            }
            justBroke = false;
            FlushTag();
        }
    }
    take(line.size());
}

// Whether a blank is needed for a line's end to part two words.
bool THTMLParser::EndsInWord() const
{
    if (inTag)
        return false;
    if (!pendingText.isEmpty())
        return !pendingText.endsWith(u' ');
    // Behind "</b>" the next line's word still needs a blank. Behind an opening tag or a break it
    // doesn't.
    return !Tokens.empty() && Tokens.back().IsTag && Tokens.back().Text.startsWith(u'/')
        && !IsBreak(Tokens.back().Text);
}

void THTMLParser::ReadLineEnd()
{
    const bool hasText = !QStringView(pendingText).trimmed().isEmpty();
    // Inside a tag the line end belongs to the tag. Lines without text since the last break, such
    // as those of a style block's tags, add no "BR".
    if (inTag || !(hadText || hasText))
        return;
    // The text goes first, so that the break stands behind it.
    if (hasText)
        FlushText();
    Tokens.push_back({ QStringLiteral("BR"), true, {} });
    justBroke = true;
}

void THTMLParser::FlushText()
{
    if (inTag || pendingText.isEmpty())
        return;
    Tokens.push_back({ pendingText, false, {} });
    pendingText.clear();
}

void THTMLParser::FlushTag()
{
    // Done even for an empty tag, so that what follows is read as text again.
    inTag = false;
    const QStringView tag = WithoutSlash(pendingTag);
    if (tag.isEmpty())
        return;
    const qsizetype blank = tag.indexOf(u' ');
    Tokens.push_back({ UpperName(tag.first(blank < 0 ? tag.size() : blank)), true,
        blank < 0 ? std::vector<THTMLAttribute>() : ReadAttributes(tag.sliced(blank)), lineOfTag });
    // `tag` is a view into this string, so it is cleared only after the token has its copies.
    pendingTag.clear();
}

QString EscapeBrackets(QStringView text)
{
    QString escaped;
    escaped.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); i++) {
        const QChar c = text[i];
        if (c == u'<' && i + 1 < text.size() && StartsTag(text.sliced(i + 1))) {
            // A tag counts only if > is the next bracket. In "<b <i>" the first < meets another <
            // and is doubled, while "<i>" stays.
            const auto end =
                std::find_if(text.begin() + i + 1, text.end(), [](QChar c) { return c == u'<' || c == u'>'; });
            if (end != text.end() && *end == u'>') {
                const qsizetype size = end - text.begin() + 1 - i;
                escaped += text.sliced(i, size);
                i += size - 1;
                if (i + 1 < text.size() && text[i + 1] == u'>')
                    escaped += u' '; // or the tag's end would be the first half of ">>"
                continue;
            }
        }
        // "I <3 you" becomes "I <<3 you", which ReadLine turns back into a single bracket.
        escaped += c;
        if (c == u'<' || c == u'>')
            escaped += c;
    }
    return escaped;
}
