/*
 * Turns a caption into lines or columns of positioned glyph runs. The font size is settled first,
 * because every other measure follows from it. Paragraphs splits the text and sets ruby aside,
 * Wrap cuts each paragraph by a `fitting` function that the two layouts supply, and
 * TMeasure::Align places the results along the line. Shaping works in unscaled units; positions
 * and sizes in the layout are scaled, so each crossing between the two multiplies or divides by
 * Scale.
 */
#include "subtitles/draw/CaptionLayout.h"

#include "core/texts/FontFamily.h"
#include "core/texts/SharedTexts.h"

#include <QFontMetricsF>
#include <QTextBoundaryFinder>
#include <QTextLayout>

namespace {

// The lower limit holds only for sizes computed from LineNum; a FontSize given in the look may go
// down to 1.
constexpr int smallestFont = 11, largestFont = 1000; // points
constexpr int longestCaption = 4000;                 // characters; more than a screen holds
// Bounds the text that is measured for one line, so that a long paragraph isn't shaped to its end
// again for each of its lines.
constexpr int longestLine = 500;
constexpr double tallestLine = 1.25; // of the em; some faces ask for half a line of air
constexpr int blockInset = 4;

// ---- text -----------------------------------------------------------------------------------------

// A text without its ruby annotations, which hang on the last character of their base.
struct TBaseText {
    // Offsets into Base; To is exclusive.
    struct TRuby {
        int From = 0, To = 0;
        TStyledText Reading = {};
    };

    TStyledText Base;
    std::vector<TRuby> Rubies = {};

    int Size() const { return int(Base.Text.size()); }
    TBaseText Part(int from, int to) const; // without blanks at its ends
};

// Base and Styles must be equally long. A ruby goes to the part that holds the last character of
// its base: one over 3 to 7, cut at 5, is left out of the first part and becomes 0 to 2 in the
// second. One with no base before it has To = 0 and is dropped.
TBaseText TBaseText::Part(int from, int to) const
{
    while (from < to && Base.Text[from] == u' ')
        from++;
    while (from < to && Base.Text[to - 1] == u' ')
        to--;
    TBaseText part { { Base.Text.sliced(from, to - from), { Base.Styles.begin() + from, Base.Styles.begin() + to } } };
    for (const TRuby& ruby : Rubies) {
        if (ruby.To > from && ruby.To <= to)
            part.Rubies.push_back({ std::max(ruby.From - from, 0), ruby.To - from, ruby.Reading });
    }
    return part;
}

std::vector<TBaseText> Paragraphs(const TStyledText& text, const TCaptionLook& look)
{
    const bool hasStyles = look.UseStyles && qsizetype(text.Styles.size()) >= text.Text.size();
    std::vector<TBaseText> paragraphs(1);
    int baseStart = 0;
    uint8_t rubyBefore = TCaptionStyle::NoRuby;
    for (qsizetype i = 0; i < std::min<qsizetype>(text.Text.size(), longestCaption); i++) {
        const QChar c = text.Text[i];
        const TCaptionStyle style = hasStyles ? text.Styles[size_t(i)] : TCaptionStyle();
        if ((c == u'\r' || c == u'\n') && !look.TagIgnore) {
            // A line feed right after a carriage return belongs to the same break.
            if (c == u'\r' || i == 0 || text.Text[i - 1] != u'\r')
                paragraphs.emplace_back();
            // Offsets count within a paragraph. Without the reset of `rubyBefore`, a reading that
            // goes on behind the break would get no new entry, and Rubies.back() below would be
            // called on an empty list.
            baseStart = 0;
            rubyBefore = TCaptionStyle::NoRuby;
            continue;
        }
        TBaseText& paragraph = paragraphs.back();
        const bool isReading = style.Ruby == TCaptionStyle::RubyAnnotation;
        // A reading covers what was added since the style last changed to something else. After
        // one plain letter and two of base, the change to the reading finds `baseStart` 1 and size
        // 3, and stores 1 to 3.
        if (style.Ruby != rubyBefore && isReading)
            paragraph.Rubies.push_back({ baseStart, paragraph.Size() });
        else if (style.Ruby != rubyBefore)
            baseStart = paragraph.Size();
        rubyBefore = style.Ruby;
        TStyledText& to = isReading ? paragraph.Rubies.back().Reading : paragraph.Base;
        // Each character is replaced by one character, which keeps text and styles in step. A line
        // separator left in would make QTextLayout end the line there.
        to.Text += c < u' ' || c == QChar::LineSeparator || c == QChar::ParagraphSeparator ? u' ' : c;
        to.Styles.push_back(style);
    }
    // A break at the very end adds no line, but empty paragraphs before it stay as blank lines.
    if (paragraphs.back().Size() == 0)
        paragraphs.pop_back();
    return paragraphs;
}

// How many of the first `count` characters stay on the line, where not all do: up to a blank or comma behind which the
// rest needs as few lines as it can, all about as long.
int FindCaptionBreak(QStringView text, int count)
{
    const int size = int(text.size());
    // Looks at the character behind the break too, so `position` must be less than the size.
    const auto breaksAfter = [&](int position) {
        const QChar last = text[position - 1];
        return last == u' ' || (last == u',' && !text[position].isDigit()); // "3,5"
    };
    const int middle = std::max(1, count / 2);
    int from = count;
    // With 50 characters and room for 30, two lines are needed, so the search runs from 25 to 30.
    // If that finds nothing it allows three lines and starts at 17, then four, where the middle,
    // 15, stops it.
    for (int lines = (size + count - 1) / count; from > middle; lines++) {
        from = std::max(middle, (size + lines - 1) / lines);
        for (int position = from; position <= count; position++) {
            if (breaksAfter(position))
                return position;
        }
    }
    // Next best is a shorter line, down to a quarter of the room: for 30, from 14 back to 8.
    for (int position = count / 2 - 1; position > count / 4; position--) {
        if (breaksAfter(position))
            return position;
    }
    // Chinese parts between nearly any letters, but no line begins with its comma.
    QTextBoundaryFinder places(QTextBoundaryFinder::Line, text.first(std::min(size, 2 * count)));
    places.setPosition(count);
    const int place = places.isAtBoundary() ? count : int(places.toPreviousBoundary());
    // No usable place, which includes -1 from the finder: the word is cut where the room ends.
    return place > middle ? place : count;
}

// Cuts `rest` into lines; `fitting` says how many of its characters have room, at least one.
template <class Fitting> std::vector<TBaseText> Wrap(TBaseText rest, bool breakWord, Fitting fitting)
{
    std::vector<TBaseText> lines;
    rest = rest.Part(0, rest.Size());
    // Runs at least once, so that an empty paragraph still yields its blank line.
    do {
        // At least one character is taken each time, even if none has room; otherwise the loop
        // would not end.
        int count = rest.Size() > 0 ? std::clamp<int>(fitting(rest), 1, rest.Size()) : 0;
        if (count < rest.Size() && breakWord)
            count = FindCaptionBreak(rest.Base.Text, count);
        lines.push_back(rest.Part(0, count));
        rest = rest.Part(count, rest.Size());
    } while (rest.Size() > 0);
    return lines;
}

// Scripts whose letters touch: room between them would tear words apart.
bool IsJoined(QChar c)
{
    const QChar::Script script = c.script();
    // The range relies on the order of Qt's enum, where the Indic scripts lie between Arabic and
    // Sinhala. Marks count as joined because they must stay with their letter.
    return c.joiningType() != QChar::Joining_None || c.isMark()
        || (script >= QChar::Script_Arabic && script <= QChar::Script_Sinhala);
}

// ---- fonts ----------------------------------------------------------------------------------------

// The fonts of one caption, by the styles of its characters.
class TFonts {
public:
    // Keeps a reference to `look`, which must live as long as the fonts do.
    TFonts(const TCaptionLook& look, int points, double spacing)
        : look(look)
        , points(points)
        , spacing(spacing)
    {
    }

    QFont Of(const TCaptionStyle& style = {}, bool isJoined = true) const
    {
        const QString name = style.Face.IsDefault()            ? look.FontName
            : style.Face == TCaptionFace::ForOtherCharacters() ? look.SubFontName
                                                               : style.Face.Name();
        auto known = faces.find(name);
        if (known == faces.end())
            known = faces.insert(name, FontNamed(name));
        // The cache holds a face without its styles; they go onto this copy. A style can add bold
        // or italic to the look's, but not take it away.
        QFont font = *known;
        font.setBold(look.Bold || style.Flags & TCaptionStyle::Bold);
        font.setItalic(look.Italic || style.Flags & TCaptionStyle::Italic);
        if (spacing != 0 && !isJoined)
            font.setLetterSpacing(QFont::AbsoluteSpacing, spacing);
        return font;
    }

    // Colours are no part of this, so that they don't cut a word.
    QList<QTextLayout::FormatRange> Formats(const TStyledText& text) const
    {
        QList<QTextLayout::FormatRange> formats;
        const auto kindAt = [&](int i) {
            const TCaptionStyle& style = text.Styles[size_t(i)];
            return std::tuple(style.Face, style.Flags & (TCaptionStyle::Bold | TCaptionStyle::Italic),
                spacing == 0 || IsJoined(text.Text[i]));
        };
        QFont last;
        for (int i = 0; i < text.Text.size(); i++) {
            if (i == 0 || kindAt(i) != kindAt(i - 1)) {
                const QFont font = Of(text.Styles[size_t(i)], std::get<2>(kindAt(i)));
                // Kinds may differ and the font still be the same, as when a style names the face
                // that the look has anyway. The range then goes on, and the word is shaped in one
                // piece.
                if (i == 0 || font != last) {
                    formats.push_back({ i, 0, {} });
                    formats.back().format.setFont(last = font);
                }
            }
            formats.back().length++;
        }
        return formats;
    }

private:
    QFont FontNamed(const QString& name) const // the second face has the letters that this one lacks
    {
        QFont font = CaptionFont(name, points);
        QStringList families = font.families();
        // Index 1 exists because CaptionFont names two families; the last resort moves to third
        // place.
        families.insert(1, AvailableFamily(look.SubFontName));
        families.removeDuplicates();
        font.setFamilies(families);
        return font;
    }

    const TCaptionLook& look;
    const int points;
    const double spacing;
    // Filled by Of although that is const, so threads can't share one object without a lock.
    mutable QHash<QString, QFont> faces;
};

// The widest character of the language: sizes are counted in it.
struct TEm {
    double Width, Height, Ascent;

    explicit TEm(const QFont& font)
    {
        const QFontMetricsF metrics(font);
        Width = std::max(1.0, metrics.horizontalAdvance(Texts::MBCSWidestString));
        Height = std::clamp(metrics.height(), 1.0, font.pixelSize() * tallestLine);
        // Shrinks with a height that was cut. With 40 pixels, a height of 60 and an ascent of 45
        // become 50 and 37.5.
        Ascent = metrics.ascent() * Height / std::max(1.0, metrics.height());
    }
};

// ---- one line -------------------------------------------------------------------------------------

class TShapedLine {
public:
    // With a width: as many whole clusters as have room in it.
    TShapedLine(const TStyledText& text, const TFonts& fonts, bool fromRight, std::optional<double> width = {})
        : text(text)
        , fonts(fonts)
        , layout(text.Text, fonts.Of())
    {
        // Without AlignAbsolute, Qt would put text from the right at the far end of a line that is
        // 1e6 wide.
        QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
        option.setTextDirection(fromRight ? Qt::RightToLeft : Qt::LeftToRight);
        // Breaks anywhere, since this only finds what has room; Wrap then looks for a better
        // place.
        option.setWrapMode(width ? QTextOption::WrapAnywhere : QTextOption::NoWrap);
        option.setUseDesignMetrics(true);
        layout.setTextOption(option);
        layout.setFormats(fonts.Formats(text));
        // Keeps the shaping after endLayout, for the glyph runs and extents that are asked for
        // later.
        layout.setCacheEnabled(true);
        layout.beginLayout();
        line = layout.createLine();
        line.setLineWidth(width.value_or(1e6));
        // Puts the baseline at 0, from where a run's origin counts.
        line.setPosition({ 0, -line.ascent() });
        layout.endLayout();
    }

    int Count() const { return line.textLength(); }
    double Width() const { return line.horizontalAdvance(); }
    QRectF Extent(int from, int to) const
    {
        QRectF extent;
        for (const QGlyphRun& glyphs : line.glyphRuns(from, to - from))
            extent |= glyphs.boundingRect();
        return extent;
    }

    void AddRuns(std::vector<TCaptionRun>& runs, QPointF origin, const TCaptionLook& look, bool isRuby = false) const
    {
        const auto paintAt = [&](int i) {
            return std::pair(text.Styles[size_t(i)].Color, text.Styles[size_t(i)].Flags);
        };
        // Cuts the line where colour or flags change, after it was shaped whole, so a new colour
        // inside a joined word leaves its letters joined. A change of face alone needs no cut.
        for (int from = 0, to = 0; from < Count(); from = to) {
            while (to < Count() && paintAt(to) == paintAt(from))
                to++;
            const TCaptionStyle& style = text.Styles[size_t(from)];
            const uint32_t color = style.Color == DefaultCaptionColor ? look.PrimColor : style.Color;
            TCaptionRun& run =
                runs.emplace_back(line.glyphRuns(from, to - from), BarsOf(from, to, look), origin, color);
            run.IsRuby = isRuby;
        }
    }

private:
    std::vector<QRectF> BarsOf(int from, int to, const TCaptionLook& look) const
    {
        const TCaptionStyle& style = text.Styles[size_t(from)];
        std::vector<QRectF> bars;
        const auto add = [&](double top) { // in ems below the baseline
            // For an em of 48 pixels the underline is 48 / 16 = 3 thick and starts at 7; the
            // strike-out starts at -16, above the baseline.
            const int em = fonts.Of(style).pixelSize();
            const QRectF extent = Extent(from, to);
            bars.emplace_back(extent.left(), std::round(top * em), extent.width(), std::max(1, em / 16));
        };
        if (look.Underline || style.Flags & TCaptionStyle::Underline)
            add(0.14);
        if (style.Flags & TCaptionStyle::StrikeOut)
            add(-0.33);
        return bars;
    }

    // A copy, because callers pass temporaries; the fonts are only referred to and must outlive
    // the line.
    const TStyledText text;
    const TFonts& fonts;
    QTextLayout layout;
    QTextLine line;
};

// ---- lines and columns ----------------------------------------------------------------------------

// The length that lines run along.
struct TMeasure {
    int Full, Usable;

    TMeasure(int full, int wanted, const TCaptionLook& look)
        : Full(full)
        , Usable(wanted < 1 ? full : std::min(wanted, full))
    {
        // The margin is taken from both ends: 1000 with 2 percent leaves 960. At least 1 is left,
        // however large the margins.
        Usable = std::max(1, Usable - 2 * (Usable * look.LRPercent / 100 + look.LRPixel));
    }

    // Where each line begins; at the left or right they may be one block in the centre.
    void Align(std::vector<TLaidOutLine>& lines, int align, bool asBlock, bool indentsRight) const
    {
        int block = 0;
        for (const TLaidOutLine& line : lines)
            block = std::max(block, asBlock ? line.Indent + line.Width : 0);
        // Without a block this is only `blockInset`. With 960 usable and a widest line of 400, it
        // is 280 + 4, and lines at the left all start there. Centred lines ignore both block and
        // indent.
        const int inset = (Usable - (block ? block : Usable)) / 2 + blockInset;
        for (TLaidOutLine& line : lines) {
            const int start = align == TCaptionLook::Left ? inset + line.Indent
                : align == TCaptionLook::Right ? Usable - line.Width - inset - (indentsRight ? line.Indent : 0)
                                               : (Usable - line.Width) / 2;
            line.At.setX(start + (Full - Usable) / 2);
        }
    }
};

int Even(int number) { return number + (number & 1); }

TCaptionLayout EmptyLayout(const TCaptionLook& look, double fittingSize)
{
    TCaptionLayout layout;
    // Clamped before it becomes an int, which a huge size might not fit.
    layout.FontSize = look.LineNum > 0 ? int(std::clamp<double>(fittingSize, smallestFont, largestFont))
                                       : std::clamp(look.FontSize, 1, largestFont);
    layout.Scale = QSizeF(std::max(1, look.ScaleX), std::max(1, look.ScaleY)) / 100;
    return layout;
}

// A line with a dash at both ends is not taken for speech.
bool IsDialogue(const QString& line) { return line.startsWith(u'-') && !line.endsWith(u'-'); }

// At half the size, spread over its base and above it.
void AddRuby(TCaptionLayout& layout, const TBaseText::TRuby& ruby, const TShapedLine& line, QPointF origin,
    const TCaptionLook& look)
{
    const QRectF base = line.Extent(ruby.From, ruby.To);
    const int points = std::max(1, layout.FontSize / 2);
    const bool fromRight = ruby.Reading.Text.isRightToLeft();
    const TFonts close(look, points, 0);
    // The reading is shaped twice: first to see how much narrower it is than its base, then with
    // that room spread among its letters. With a base of 80 and three letters of 50 in all, each
    // gets 10 more. The last letter's share is left out when centring, so they stand from 5 to 75.
    // A reading wider than its base gets none and hangs over both ends.
    const double lacking = base.width() - TShapedLine(ruby.Reading, close, fromRight).Width();
    const double spacing = std::max(0.0, lacking / double(ruby.Reading.Text.size()));
    const TFonts spread(look, points, spacing);
    const TShapedLine reading(ruby.Reading, spread, fromRight);
    const double left = base.center().x() - (reading.Width() - spacing) / 2;
    const double above = TEm(close.Of()).Ascent * layout.Scale.height() + layout.LineHeight / 2.0;
    reading.AddRuns(layout.Runs, origin + QPointF(left * layout.Scale.width(), -above), look, true);
}

std::vector<int> ClusterEnds(const QString& text)
{
    std::vector<int> ends;
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    while (finder.toNextBoundary() > 0)
        ends.push_back(int(finder.position()));
    return ends;
}

} // namespace

QFont CaptionFont(const QString& face, int points, bool isBold)
{
    QFont font(QStringList { AvailableFamily(face), AvailableFamily({}) });
    // 14 points become 19 pixels. Qt refuses a size of 0.
    font.setPixelSize(std::max(1, qRound(points * 96.0 / 72)));
    font.setBold(isBold);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

TCaptionLayout LayoutCaptionLines(const TStyledText& text, const TCaptionLook& look, QSize area, int usable)
{
    const TMeasure measure(area.width(), usable, look);
    const double widthAt100 = TEm(TFonts(look, 100, 0).Of()).Width;
    // LineNum counts narrow characters, two to an em, hence 200 for a width measured at 100
    // points. With 960 usable, 45 characters and an em of 133, this gives 192000 / 5985, so 32
    // points.
    TCaptionLayout layout = EmptyLayout(look, measure.Usable * 200.0 / (widthAt100 * std::max(1, look.LineNum)));
    const TFonts fonts(look, layout.FontSize, look.ChWidth);
    const TEm em(fonts.Of());
    const double scaleX = layout.Scale.width();
    layout.EmWidth = std::max(1, qRound((em.Width + look.ChWidth) * scaleX));
    const int height = layout.LineHeight = qRound(em.Height * layout.Scale.height());

    std::vector<TBaseText> texts;
    // A deque, as its elements stay where they are when it grows; a shaped line can't be moved.
    // Entries here, in `texts` and in `layout.Lines` share their index.
    std::deque<TShapedLine> shaped;
    int indent = 0;
    std::optional<bool> dialogueFromRight;
    for (const TBaseText& paragraph : Paragraphs(text, look)) {
        const bool fromRight = paragraph.Base.Text.isRightToLeft();
        const auto fitting = [&](const TBaseText& rest) {
            // Divided by the scale because the line is measured unscaled: at 200 percent only half
            // as much has room.
            const double room = std::max(1, measure.Usable - 2 * layout.EmWidth) / scaleX;
            return TShapedLine(rest.Part(0, std::min(rest.Size(), longestLine)).Base, fonts, fromRight, room).Count();
        };
        for (TBaseText& part : Wrap(paragraph, look.BreakWord, fitting)) {
            const TShapedLine& line = shaped.emplace_back(part.Base, fonts, fromRight);
            const QString& words = part.Base.Text;
            layout.Lines.push_back({ words, qRound(line.Width() * scaleX), !part.Rubies.empty(), indent });
            // The indent holds for all lines up to the next one with a dash, over paragraph breaks
            // too. The first such line decides the side for the whole caption, and the look's own
            // alignment no longer counts.
            if (look.AutoParaAlign && IsDialogue(words)) { // what follows begins under the text behind the dash
                const auto spoken = std::ranges::find_if(words, [](QChar c) { return c != u'-' && c != u' '; });
                layout.Lines.back().Indent = 0;
                indent = qRound(line.Extent(0, int(spoken - words.begin())).width() * scaleX);
                dialogueFromRight = dialogueFromRight.value_or(fromRight);
            }
            texts.push_back(std::move(part));
        }
    }
    if (dialogueFromRight)
        measure.Align(layout.Lines, *dialogueFromRight ? TCaptionLook::Right : TCaptionLook::Left, true, true);
    else
        measure.Align(layout.Lines, look.Align, look.ParaAlign, false);

    // A quarter of a line is left above and about as much below. Two lines of 40 with a gap of 5
    // start at 10 and 55 and leave y at 100; the box is 100 - 10 + 20 - 5 = 105, made even to 106.
    int y = height / 4;
    for (size_t i = 0; i < texts.size(); i++) {
        TLaidOutLine& line = layout.Lines[i];
        y += line.HasRuby ? height / 3 : 0;
        line.At.setY(y);
        const QPointF origin = line.At + QPointF(0, std::round(em.Ascent * layout.Scale.height()));
        shaped[i].AddRuns(layout.Runs, origin, look);
        for (const auto& ruby : texts[i].Rubies)
            AddRuby(layout, ruby, shaped[i], origin, look);
        y += height + look.ChHeight;
    }
    // A single line keeps the room of a second one below it, and so stands where the first of two
    // would.
    if (look.OneTwoLine && texts.size() == 1)
        y += height + look.ChHeight;
    layout.Box = { area.width(), Even(y - height / 4 + height / 2 - look.ChHeight) };
    return layout;
}

TCaptionLayout LayoutCaptionColumns(const TStyledText& text, const TCaptionLook& look, QSize area, int usable)
{
    const TMeasure measure(area.height(), usable, look);
    const double aspect = double(area.width()) / std::max(1, area.height());
    const double lineAt100 = std::max(1, look.LineNum) * TEm(TFonts(look, 100, 0).Of()).Height;
    // The usable length is a height here; `aspect` turns it into the matching share of the width
    // before LineNum divides it.
    TCaptionLayout layout = EmptyLayout(look, measure.Usable * 200.0 * aspect / lineAt100);
    const TFonts fonts(look, layout.FontSize, 0);
    const TEm em(fonts.Of());
    layout.EmWidth = qRound(em.Width * layout.Scale.width());
    layout.LineHeight = qRound(em.Height * layout.Scale.height());
    // ChHeight separates columns and ChWidth the letters in them, so each keeps its sense of
    // between lines and between characters.
    const int step = std::max(1, layout.EmWidth + look.ChHeight);
    const int advance = std::max(1, layout.LineHeight + look.ChWidth);
    const auto advanceOf = [&](QChar last) { return last == u' ' ? advance / 3 : advance; };

    const auto fitting = [&](const TBaseText& rest) {
        int length = 0, count = 0;
        for (const int end : ClusterEnds(rest.Base.Text.left(longestLine))) {
            const QChar last = rest.Base.Text[end - 1];
            length += advanceOf(last);
            // Room for one more letter is kept free: with 400 usable and an advance of 40, nine
            // letters fit and the tenth would need 440. A blank doesn't end the column, and the
            // first cluster is taken in any case.
            if (count > 0 && last != u' ' && length + advance > measure.Usable)
                break;
            count = end;
        }
        return count;
    };
    std::vector<TBaseText> columns;
    for (const TBaseText& paragraph : Paragraphs(text, look))
        std::ranges::move(Wrap(paragraph, look.BreakWord, fitting), std::back_inserter(columns));
    for (const TBaseText& column : columns) {
        TLaidOutLine& line = layout.Lines.emplace_back(column.Base.Text);
        for (const int end : ClusterEnds(line.Text))
            line.Width += advanceOf(line.Text[end - 1]);
    }
    measure.Align(layout.Lines, look.Align, look.ParaAlign, false);
    layout.Box = { Even(int(columns.size()) * step + (step - look.ChWidth) / 2), area.height() };

    for (size_t i = 0; i < columns.size(); i++) {
        TLaidOutLine& line = layout.Lines[i];
        // Align has written the start along the column into x; it becomes y here. Two columns with
        // a step of 45 in a box of 112 stand at 59 and 14.
        line.At = { layout.Box.width() - int(i + 1) * step - 8, line.At.x() }; // from the right
        int from = 0, y = line.At.y();
        for (const int end : ClusterEnds(line.Text)) {
            // Part trims blanks, so a blank leaves an empty letter and only moves y on.
            TStyledText letter = columns[i].Part(std::exchange(from, end), end).Base;
            // A dash has to run along the column, so it trades places with the upright bar.
            letter.Text = letter.Text == u"-" ? "|" : letter.Text == u"|" ? "-" : letter.Text;
            const TShapedLine shaped(letter, fonts, false);
            const QPointF origin(line.At.x() + (step - shaped.Width() * layout.Scale.width()) / 2,
                y + std::round(em.Ascent * layout.Scale.height()));
            shaped.AddRuns(layout.Runs, origin, look);
            y += advanceOf(line.Text[end - 1]);
        }
    }
    return layout;
}
