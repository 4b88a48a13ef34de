// The tokens of a SAMI text become classes and their lines.
// https://learn.microsoft.com/en-us/previous-versions/windows/desktop/dnacc/understanding-sami-1.0
#include "subtitles/SubtitleTrack.h"

#include "platform/text/CodePage.h"
#include "subtitles/CaptionLanguage.h"

#include <QHash>
#include <QSet>

#include <algorithm>
#include <array>
#include <optional>
#include <ranges>
#include <span>
#include <utility>

namespace {

bool IsBlank(QStringView text) { return text.trimmed().isEmpty(); }

int ToMs(double ms) { return int(std::clamp(ms, -1e9, 2e9)); }

// "0:00:01.5"
int ReadClock(QStringView text)
{
    double seconds = 0;
    for (const QStringView field : text.split(u':'))
        seconds = seconds * 60 + std::abs(field.trimmed().toDouble());
    return ToMs(seconds * (text.contains(u'-') ? -1000 : 1000));
}

// "1000", "1000ms" or a clock time; what stands around it doesn't matter.
int ReadTime(QStringView text)
{
    if (text.contains(u':'))
        return ReadClock(text.toString().replace(u'"', u' ').replace(u'/', u' '));
    double value = 0;
    bool negative = false;
    for (const QChar c : text) {
        if (c >= u'0' && c <= u'9')
            value = std::min(value * 10 + c.digitValue(), 1e10);
        else if (value > 0)
            break;
        else if (c == u'-')
            negative = !negative;
    }
    return ToMs(negative ? -value : value);
}

// Korean fonts show Hangul and ASCII. Other characters are drawn in another face, unless the text names one that
// is known to have them.
class TFaceRule {
public:
    explicit TFaceRule(const QByteArray& codePage)
        : active(codePage.compare("CP949", Qt::CaseInsensitive) == 0)
    {
    }

    void SetFace(const QString& name)
    {
        static const QStringList koreanFaces { "굴림", "굴림체", "바탕", "바탕체", "궁서", "궁서체", "돋움", "돋움체",
            "새굴림" };
        const auto isAscii = [](QChar c) { return c < QChar(0x80); };
        showsAll = !active || (!name.isEmpty() && (koreanFaces.contains(name) || std::ranges::all_of(name, isAscii)));
    }

    bool Shows(QChar character) const
    {
        const char16_t c = character.unicode();
        return showsAll || c < 0x80 || (c >= 0xAC00 && c <= 0xD7AF) || (c >= 0x3131 && c <= 0x327F);
    }

private:
    bool active;
    bool showsAll = false;
};

class TSamiReader {
public:
    TSamiReader(TSubtitleTrack& document, const TSubtitleLoading& how);

    void Read(const THTMLToken& token);
    void End();

private:
    struct TFont {
        TCaptionFace Face;
        QString FaceName;
        uint32_t Color = DefaultCaptionColor;
    };

    void ReadSync(const THTMLToken& tag);
    void ReadParagraph(const THTMLToken& tag);
    void ReadText(QStringView text);
    void ReadFont(const THTMLToken& tag);
    void SetFont(const TFont& next);
    void SelectClass(const QString& name);
    void AddCharacters(QStringView text, bool inOtherFace = false);
    void AddBreak();
    void AddLine();
    void AddFlag(int bit) { flagDepths[size_t(bit)]++; }
    void DropFlag(int bit) { flagDepths[size_t(bit)] = std::max(0, flagDepths[size_t(bit)] - 1); }

    TSubtitleTrack& document;
    const int offset;
    const QString suffix;
    const bool isLyric;
    size_t classIndex = 0;

    TCaptionLine line;        // being read
    std::optional<int> start; // of it
    int startAsWritten = 0;
    std::optional<int> end;
    int caption = 0;            // see TCaptionLine
    int place = 0;              // see TCaptionStyle
    bool classNamed = false;    // since the last SYNC
    QSet<QString> endedByBlank; // classes whose last line is an empty one of this text

    TFont font;
    std::vector<TFont> outerFonts;
    std::array<int, 4> flagDepths {}; // bold, italic, underline, strike-out: how many are open
    uint8_t ruby = TCaptionStyle::NoRuby;
    bool skipsText = false;
    TFaceRule faceRule;
};

TSamiReader::TSamiReader(TSubtitleTrack& document, const TSubtitleLoading& how)
    : document(document)
    , offset(std::max(0, how.Offset))
    , suffix(how.AddSuffix ? "_" + QString::number(document.GetClassCount()) : QString())
    , isLyric(document.FileName == "Lyric")
    , faceRule(document.CodePage.isEmpty() ? ProcessCodePage() : document.CodePage)
{
    SetFont({});
}

void TSamiReader::Read(const THTMLToken& token)
{
    using TAction = void (*)(TSamiReader&, const THTMLToken&);
    static const QHash<QString, TAction> tags {
        { "SYNC", [](auto& reader, auto& tag) { reader.ReadSync(tag); } },
        { "TIME", [](auto& reader, auto& tag) { reader.ReadSync(tag); } },
        { "SUBTITLE", [](auto& reader, auto& tag) { reader.ReadSync(tag); } },
        { "P", [](auto& reader, auto& tag) { reader.ReadParagraph(tag); } },
        { "/P", [](auto& reader, auto&) { reader.AddBreak(); } },
        { "BR", [](auto& reader, auto&) { reader.AddBreak(); } },
        { "/BR", [](auto& reader, auto&) { reader.AddBreak(); } },
        { "FONT", [](auto& reader, auto& tag) { reader.ReadFont(tag); } },
        { "/FONT",
            [](auto& reader, auto&) {
                if (reader.outerFonts.empty()) {
                    reader.font.Color = DefaultCaptionColor;
                    return;
                }
                reader.SetFont(reader.outerFonts.back());
                reader.outerFonts.pop_back();
            } },
        { "B", [](auto& reader, auto&) { reader.AddFlag(0); } },
        { "I", [](auto& reader, auto&) { reader.AddFlag(1); } },
        { "U", [](auto& reader, auto&) { reader.AddFlag(2); } },
        { "STRIKE", [](auto& reader, auto&) { reader.AddFlag(3); } },
        { "/B", [](auto& reader, auto&) { reader.DropFlag(0); } },
        { "/I", [](auto& reader, auto&) { reader.DropFlag(1); } },
        { "/U", [](auto& reader, auto&) { reader.DropFlag(2); } },
        { "/STRIKE", [](auto& reader, auto&) { reader.DropFlag(3); } },
        { "RUBY", [](auto& reader, auto&) { reader.ruby = TCaptionStyle::RubyBase; } },
        { "RB", [](auto& reader, auto&) { reader.ruby = TCaptionStyle::RubyBase; } },
        { "RT",
            [](auto& reader, auto&) {
                if (reader.ruby == TCaptionStyle::RubyBase)
                    reader.ruby = TCaptionStyle::RubyAnnotation;
            } },
        { "/RT",
            [](auto& reader, auto&) {
                reader.ruby = TCaptionStyle::NoRuby;
                reader.skipsText = false;
            } },
        { "/RUBY",
            [](auto& reader, auto&) {
                reader.ruby = TCaptionStyle::NoRuby;
                reader.skipsText = false;
            } },
        { "AN",
            [](auto& reader, auto& tag) {
                const int place = tag.Attributes.empty() ? 0 : tag.Attributes[0].Name.toInt();
                if (reader.place == 0 && place > 0 && place < 10 && place != 2) // 2 is the usual one
                    reader.place = place;
            } },
        { "RP", [](auto& reader, auto&) { reader.skipsText = true; } },
        { "/RP", [](auto& reader, auto&) { reader.skipsText = false; } },
    };
    if (!token.IsTag)
        ReadText(token.Text);
    else if (const TAction action = tags.value(token.Text))
        action(*this, token);
}

void TSamiReader::End()
{
    if (start)
        AddLine();
}

void TSamiReader::ReadSync(const THTMLToken& tag)
{
    SetFont({});
    outerFonts.clear();
    flagDepths = {};
    ruby = TCaptionStyle::NoRuby;

    std::optional<int> nextStart, nextEnd;
    const bool countsSeconds = tag.Text == u"SUBTITLE"; // "00:00:01.500" or "1.5"
    const auto shifted = [&](const QString& time) {
        return ToMs(double(countsSeconds ? ReadClock(time) : ReadTime(time)) + offset);
    };
    for (size_t i = 0; i < tag.Attributes.size(); i++) {
        const auto& [name, value] = tag.Attributes[i];
        if (name == u"END" || name == u"STOP")
            nextEnd = shifted(value);
        else if (name == u"START" && value.isEmpty() && i + 1 < tag.Attributes.size())
            nextStart = shifted(tag.Attributes[i + 1].Name); // "Start 1000"
        else if (name == u"START" || name == u"BEGIN")
            nextStart = shifted(value);
        else if (countsSeconds && name == u"DURATION" && nextStart)
            nextEnd = ToMs(double(*nextStart) + ReadClock(value));
    }

    if (!nextStart)
        nextStart = start ? *start + 1 : offset;
    const int asWritten = *nextStart;
    if (nextStart == start && !IsBlank(line.Text))
        nextStart = *start + 1; // the captions of a class are found by their start
    if (start)
        AddLine();
    line = {};
    place = 0;
    caption = tag.Caption;
    start = nextStart;
    startAsWritten = asWritten;
    end = nextEnd;
    classNamed = false;
}

void TSamiReader::ReadParagraph(const THTMLToken& tag)
{
    if (start && !IsBlank(line.Text))
        AddLine();
    if (tag.Attributes.empty())
        AddCharacters(u"\r");
    for (const THTMLAttribute& attribute : tag.Attributes) {
        if (attribute.Name == u"CLASS")
            SelectClass(attribute.Value.toUpper() + suffix);
    }
    if (tag.Caption > 0)
        caption = tag.Caption;
}

void TSamiReader::SelectClass(const QString& name)
{
    // A nameless class takes the name of the next one that is looked for. So only the first of all may be one.
    const auto hasLines = [](const TCaptionClassList& list) { return !list.Lines.empty(); };
    if (name.isEmpty() && (classNamed || std::ranges::any_of(document.Classes, hasLines)))
        return;
    constexpr int mostClasses = 200; // far more than a film has languages; each line is looked up among them
    const int known = document.FindClass(name);
    if (known < 0 && document.GetClassCount() >= mostClasses)
        return;
    if (known != int(classIndex)) {
        if (classNamed && start && !line.Text.isEmpty())
            AddLine(); // it is blank, and so ends a caption of its class
        classIndex = size_t(known >= 0 ? known : document.AddClass(name, false));
        if (start)
            start = startAsWritten;
    }
    classNamed = true;
}

void TSamiReader::ReadFont(const THTMLToken& tag)
{
    outerFonts.push_back(font);
    TFont next = font;
    for (const auto& [name, value] : tag.Attributes) {
        if (name == u"COLOR")
            next.Color = ReadCaptionColor(value);
        else if (name == u"FACE") {
            next.FaceName = value;
            next.Face = TCaptionFace(value);
        }
    }
    SetFont(next);
}

void TSamiReader::SetFont(const TFont& next)
{
    font = next;
    faceRule.SetFace(font.FaceName);
}

void TSamiReader::ReadText(QStringView text)
{
    if (skipsText)
        return;
    if (!isLyric && line.Text.isEmpty()) {
        const auto first = std::ranges::find_if(text, [](QChar c) { return c > u' '; });
        if (first != text.end())
            text = text.sliced(first - text.begin());
    }
    while (!text.isEmpty()) {
        const bool shown = faceRule.Shows(text[0]);
        const auto end = std::ranges::find_if(text, [&](QChar c) { return faceRule.Shows(c) != shown; });
        const qsizetype size = end - text.begin();
        AddCharacters(text.first(size), !shown);
        text = text.sliced(size);
    }
}

void TSamiReader::AddCharacters(QStringView text, bool inOtherFace)
{
    constexpr qsizetype longest = 1 << 16; // it is drawn anew with every picture
    text = text.first(std::min(text.size(), longest - std::min(longest, line.Text.size())));
    TCaptionStyle style;
    style.Face = inOtherFace ? TCaptionFace::ForOtherCharacters() : font.Face;
    style.Color = font.Color;
    style.Ruby = ruby;
    for (size_t bit = 0; bit < flagDepths.size(); bit++)
        style.Flags |= uint8_t((flagDepths[bit] > 0) << bit);
    line.Text += text;
    line.Styles.resize(size_t(line.Text.size()), style);
}

void TSamiReader::AddBreak()
{
    if (!line.Text.isEmpty())
        AddCharacters(u"\r");
}

void TSamiReader::AddLine()
{
    TCaptionLine added = std::exchange(line, {});
    while (added.Text.endsWith(u'\r') || added.Text.endsWith(u' '))
        added.Text.chop(1);
    added.Styles.resize(size_t(added.Text.size()));
    for (size_t i = 0; i < added.Styles.size() && place != 0; i++)
        added.Styles[i].Flags |= uint8_t(place * TCaptionStyle::PlaceUnit);
    added.Start = *start;
    added.Caption = caption;
    added.Duration = end ? int(std::clamp<int64_t>(int64_t(*end) - *start, INT32_MIN, INT32_MAX)) : 0;

    // A caption that follows another at once doesn't flicker: the empty line between the two goes.
    auto& [name, lines, classOffset, order] = document.Classes[classIndex];
    if (endedByBlank.remove(name) && !lines.empty()) {
        const int64_t gap = int64_t(added.Start) - lines.back().Start;
        if (gap >= 0 && gap < FollowsAtOnce)
            lines.pop_back();
    }
    if (added.Text.isEmpty())
        endedByBlank.insert(name);
    lines.push_back(std::move(added));
}

// What lasts until the next line of its text gets that time as its own, to the ms before it. A blank one only ends the
// caption before it.
void EndByNext(std::span<TCaptionLine> text)
{
    std::ranges::stable_sort(text, {}, [](const TCaptionLine& line) { return std::pair(line.Start, !line.IsBlank()); });
    const TCaptionLine* next = nullptr;
    for (TCaptionLine& line : text | std::views::reverse) {
        if (next && line.Duration < 1 && !line.Text.isEmpty())
            line.Duration = next->Start - line.Start - 1;
        if (!line.IsEmptyRow)
            next = &line;
    }
}

// The lines of a second text stand behind so many of the first. Where they mix, none ends one of the other text.
void KeepLengths(std::vector<TCaptionLine>& lines, size_t countOfFirst)
{
    const auto first = std::span(lines).first(countOfFirst), second = std::span(lines).subspan(countOfFirst);
    const auto mixes = [&](const TCaptionLine& line) { return line.Start <= first.back().Start; };
    if (!first.empty() && std::ranges::any_of(second, mixes)) {
        EndByNext(first);
        EndByNext(second);
    }
}

} // namespace

void TSubtitleTrack::ParseSami(const TSubtitleLoading& how)
{
    if (Kind != TextLines)
        return;
    if (how.Clear) {
        for (TCaptionClassList& list : Classes)
            list = { .Name = list.Name };
    }
    if (Classes.empty())
        Classes.emplace_back();

    QHash<QString, size_t> counts; // of the lines that are there
    for (const TCaptionClassList& list : Classes)
        counts[list.Name] = list.Lines.size();

    TSamiReader reader(*this, how);
    for (const THTMLToken& token : Parser.Tokens)
        reader.Read(token);
    reader.End();
    for (TCaptionClassList& list : Classes) {
        if (how.IsOverlay)
            KeepLengths(list.Lines, counts.value(list.Name));
    }

    if (how.RemoveEmpty)
        std::erase_if(Classes, [](const TCaptionClassList& list) { return list.Lines.empty(); });
    ChooseClasses();
    SortLines();
}

static QString WithoutDigits(const QString& name)
{
    QString letters = name.toUpper();
    letters.removeIf([](QChar c) { return c >= u'0' && c <= u'9'; });
    return letters;
}

// The classes of the filter come first, in its order. The first of them is shown, else the one with most lines.
void TSubtitleTrack::ChooseClasses()
{
    if (SelectedClass >= GetClassCount())
        SelectedClass = -1;
    for (int i = 0; i < GetClassCount(); i++) {
        TCaptionClassList& list = Classes[size_t(i)];
        const int preferred = int(classFilter.lastIndexOf(WithoutDigits(list.Name)));
        list.Order = preferred >= 0 ? preferred * 100 + i : 10000 + i;
    }
    std::ranges::stable_sort(Classes, {}, &TCaptionClassList::Order);

    DefaultClass = -1;
    for (const QString& preferred : std::as_const(classFilter)) {
        const auto isPreferred = [&](const TCaptionClassList& list) { return WithoutDigits(list.Name) == preferred; };
        const auto found = std::ranges::find_if(Classes, isPreferred);
        if (found != Classes.end()) {
            DefaultClass = int(found - Classes.begin());
            break;
        }
    }
    if (DefaultClass < 0) { // none has such a name, but "EN-US" means the same as "ENCC"
        const auto place = [&](const TCaptionClassList& list) {
            return size_t(PlaceOfLanguage(classFilter, list.Name));
        };
        const auto found = std::ranges::min_element(Classes, {}, place);
        if (found != Classes.end() && place(*found) < size_t(classFilter.size()))
            DefaultClass = int(found - Classes.begin());
    }
    if (DefaultClass < 0 && !Classes.empty()) {
        const auto count = [](const TCaptionClassList& list) { return list.Lines.size(); };
        DefaultClass = int(std::ranges::max_element(Classes, {}, count) - Classes.begin());
    }
    for (TCaptionClassList& list : Classes) {
        if (list.Name.isEmpty()) {
            list.Name = FirstClassName();
            NamesClasses = false;
        }
    }
}
