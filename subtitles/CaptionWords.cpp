/*
 * Writes an edited caption back as text for its file, keeping the codes around words that stayed
 * the same. Changed first compares the old and the new caption word by word, finds where the old
 * characters are written, and replaces just those stretches. Where the written text can't be
 * matched to what was shown, or a change touches codes or looks, the format writes the whole line
 * anew. Places in the caption and places in the written text differ; a list with one spot for each
 * shown unit leads from the first to the second.
 */
#include "subtitles/CaptionWords.h"

#include <QRegularExpression>

namespace {

// Words, and each sign between them.
std::vector<TFileSpot> PiecesOf(const QString& text)
{
    static const QRegularExpression pieces(
        "\\w+|.", QRegularExpression::DotMatchesEverythingOption | QRegularExpression::UseUnicodePropertiesOption);
    std::vector<TFileSpot> spots;
    for (const auto& match : pieces.globalMatch(text))
        spots.push_back({ match.capturedStart(), match.capturedLength() });
    return spots;
}

// Which face the renderer takes for a character is no choice of a person.
bool LooksLike(TCaptionStyle a, TCaptionStyle b)
{
    for (TCaptionStyle* style : { &a, &b }) {
        if (style->Face == TCaptionFace::ForOtherCharacters())
            style->Face = {};
    }
    return a == b;
}

struct TChangedWords {
    TFileSpot Old, New; // in the two texts
    bool HasOneStyle;   // the new ones look like the first of the old
};

// By their place. Where words were only added, a neighbour is among them.
std::vector<TChangedWords> ChangedWords(const TCaptionLine& before, const TCaptionLine& after)
{
    constexpr size_t mostCompared = 1'000'000;
    const std::vector<TFileSpot> was = PiecesOf(before.Text), is = PiecesOf(after.Text);
    // The texts are compared first, so both pieces are equally long by the time their styles are
    // read. Both lines must have a style for each unit.
    const auto isSame = [&](size_t i, size_t k) {
        const auto styles = before.Styles.begin() + was[i].At;
        return PartOf(before.Text, was[i]) == PartOf(after.Text, is[k])
            && std::equal(styles, styles + was[i].Size, after.Styles.begin() + is[k].At, LooksLike);
    };
    // One row and one column more than there are pieces. They stay 0, so the last piece can look
    // past itself.
    const size_t width = is.size() + 1;
    // The table grows with the product of both counts. Beyond the limit the whole caption is one
    // change without a common style, which InPlace refuses, so the line is written anew.
    if ((was.size() + 1) * width > mostCompared)
        return { { { 0, before.Text.size() }, { 0, after.Text.size() }, false } };
    std::vector<int> common((was.size() + 1) * width); // so many pieces do the two texts share from here on
    for (size_t i = was.size(); i-- > 0;) {
        for (size_t k = is.size(); k-- > 0;)
            common[i * width + k] = isSame(i, k) ? common[(i + 1) * width + k + 1] + 1
                                                 : std::max(common[(i + 1) * width + k], common[i * width + k + 1]);
    }

    std::vector<TChangedWords> changes;
    const auto startIn = [](const std::vector<TFileSpot>& pieces, size_t index, const QString& text) {
        return index < pieces.size() ? pieces[index].At : text.size();
    };
    size_t i = 0, k = 0;
    const auto isShared = [&] { return i < was.size() && k < is.size() && isSame(i, k); };
    while (i < was.size() || k < is.size()) {
        if (isShared()) {
            i++;
            k++;
            continue;
        }
        qsizetype from = startIn(was, i, before.Text), newFrom = startIn(is, k, after.Text);
        while ((i < was.size() || k < is.size()) && !isShared()) {
            // An old piece is passed when that loses no shared piece further on; on a tie the old
            // one goes first.
            const bool isOld =
                k == is.size() || (i < was.size() && common[(i + 1) * width + k] >= common[i * width + k + 1]);
            (isOld ? i : k)++;
            // From "a b" to "a new b" no old piece was passed, so the b joins in: Old is 1 unit at
            // 2, New is 5 units at 2.
            if (isShared() && from == was[i].At) { // a neighbour shows how they look
                i++;
                k++;
            }
        }
        // Words were added at the very end, where no neighbour follows, so the last old piece,
        // which both texts share, is taken instead. "Hi" to "Hi there" gives 2 units at 0 and 8
        // units at 0. An empty old text has no last piece, but InPlace returns before it gets
        // here.
        if (from == before.Text.size()) {
            from -= was.back().Size;
            newFrom -= was.back().Size;
        }
        const TFileSpot old { from, startIn(was, i, before.Text) - from },
            now { newFrom, startIn(is, k, after.Text) - newFrom };
        const auto styles = after.Styles.begin() + now.At;
        changes.push_back({ old, now, std::all_of(styles, styles + now.Size, [&](const TCaptionStyle& style) {
                               return LooksLike(style, before.Styles[size_t(old.At)]);
                           }) });
    }
    return changes;
}

// Where each character that a caption shows is written, among its tags and codes. Empty: it isn't written so.
std::vector<TFileSpot> FindCharacters(const QString& written, QStringView shown)
{
    // The order counts: a whole tag, code or entity is tried before its first character alone.
    static const QRegularExpression pieces(R"(<[^<>]*>|\{[^{}]*\}|&(?:#\d+|[a-z]+);?|\r\n|.)",
        QRegularExpression::DotMatchesEverythingOption | QRegularExpression::CaseInsensitiveOption),
        lineEnd(R"(^(?:<br\b.*|[\r\n|]+)$)", QRegularExpression::CaseInsensitiveOption);
    std::vector<TFileSpot> spots;
    for (const auto& match : pieces.globalMatch(written)) {
        const TFileSpot spot { match.capturedStart(), match.capturedLength() };
        const QStringView piece = match.capturedView(), rest = shown.sliced(qsizetype(spots.size()));
        const bool isCode = piece.size() > 1 && (piece[0] == u'<' || piece[0] == u'{'),
                   isEntity = piece.size() > 1 && piece[0] == u'&';
        // Checked before the codes, so that brackets which are themselves shown count as
        // characters.
        if (rest.startsWith(piece)) {
            for (qsizetype i = 0; i < spot.Size; i++)
                spots.push_back({ spot.At + i, 1 });
        } else if (!rest.isEmpty() && (isEntity || (rest[0] == u'\r' && lineEnd.match(match.captured()).hasMatch()))) {
            // The whole entity or line break stands for one shown unit, so "&amp;" is a single
            // spot of size 5.
            spots.push_back(spot);
        } else if (!isCode && !piece.trimmed().isEmpty() && piece != u"/") { // which makes a line of MicroDVD italic
            return {};
        }
    }
    return qsizetype(spots.size()) == shown.size() ? spots : std::vector<TFileSpot>();
}

} // namespace

std::optional<QString> TCaptionWords::New(const TCaptionLine& line, const QString& clock)
{
    const QString words = format.Words ? format.Words(line, clock).replace("\r\n", lineEnd) : QString();
    const auto written = words.isEmpty() ? std::nullopt : RawOfText(words, encoding);
    // Once set it stays set. A format that gives no words at all doesn't set it.
    LackLetters |= !words.isEmpty() && !written;
    return written;
}

std::optional<QString> TCaptionWords::Changed(
    const TCaptionLine& line, const TCaptionLine& before, QStringView written, const QString& clock)
{
    if (const auto words = InPlace(line, before, TextOfRaw(written, encoding), clock))
        return words;
    // New knows nothing of the tag in front, so it is carried over. It comes from the raw text and
    // isn't encoded again.
    static const QRegularExpression voice("^\\s*<v\\b[^<>]*>");
    const auto words = New(line, clock);
    return words ? std::optional(voice.match(written.toString()).captured() + *words) : std::nullopt;
}

std::optional<QString> TCaptionWords::InPlace(
    const TCaptionLine& line, const TCaptionLine& before, const QString& written, const QString& clock)
{
    static const QRegularExpression codes("[<>&{}\\\\]");
    const std::vector<TFileSpot> spots = FindCharacters(written, before.Text);
    if (spots.empty())
        return {};
    QString words;
    qsizetype done = 0;
    for (const TChangedWords& part : ChangedWords(before, line)) {
        const auto first = spots.begin() + part.Old.At, last = first + std::max<qsizetype>(part.Old.Size, 1) - 1;
        const QString added = PartOf(line.Text, part.New).toString();
        const auto isApart = [](const TFileSpot& a, const TFileSpot& b) { return b.At > a.At + a.Size; };
        // Spots that lie apart have a code between them, which would be lost with the stretch: in
        // "a<i>b" the b is at 4, beyond 0 + 1.
        if (!part.HasOneStyle || added.contains(codes) || std::adjacent_find(first, last + 1, isApart) != last + 1)
            return {};
        // The new words go in without styles, because the codes around them still apply. New takes
        // empty words for a failure, so a deletion is settled here.
        const auto kept = RawOfText(written.sliced(done, first->At - done), encoding),
                   changed = added.isEmpty() ? QString() : New({ .Text = added }, clock);
        if (!kept || !changed)
            return {};
        words += *kept + *changed;
        done = last->At + last->Size;
    }
    // What follows the last change, closing tags included, is kept as written.
    const auto rest = RawOfText(written.sliced(done), encoding);
    return rest ? std::optional(words + *rest) : std::nullopt;
}
