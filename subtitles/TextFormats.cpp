#include "subtitles/TextFormats.h"

#include <QRegularExpression>

namespace {

template <const char* line> TFilePlaces FindLines(QStringView raw, double)
{
    static const QRegularExpression expression(line);
    return FindTimes(raw, expression);
}

constexpr char scriptTimes[] =
    R"(^(?:Dialogue|Comment):[^,]*,\s*(-?\d+:\d+:\d+(?:\.\d+)?)\s*,\s*(-?\d+:\d+:\d+(?:\.\d+)?)\s*,)",
               subViewerTimes[] = R"(^\s*(-?\d+:\d+:\d+\.\d+)\s*,\s*(-?\d+:\d+:\d+\.\d+)\s*$)",
               timeCodes[] = R"(^\s*\{(\d+:\d+:\d+)\}\{(\d+:\d+:\d+)\})", setTimes[] = R"(^;Set\.Time\.Start=(\d+))",
               tmPlayerTimes[] = R"(^\s*(\d+:\d+:\d+):)";

QString SubRipWords(const TCaptionLine& line, const QString& = {})
{
    return CaptionLineToSubRip(line.Text, line.Styles);
}

QString WebVttWords(const TCaptionLine& line, const QString&) // its place stands beside the times
{
    static const QRegularExpression place("^\\{\\\\an\\d\\}");
    return SubRipWords(line).remove(place);
}

QString Cue(const TNewCaption& caption, const QString& clocks)
{
    return clocks + caption.Settings + caption.LineEnd + caption.Words + caption.LineEnd + caption.LineEnd;
}

QString Clocks(const TNewCaption& caption) { return SubRipClock(caption.Start) + " --> " + SubRipClock(*caption.End); }

// They are tried in this order, and the first that finds its format wins. What none of them knows is the last.
constexpr TTextFormat formats[] = {
    { .ToSami = ConvertSsfToSami, .FindPlaces = [](QStringView, double) { return TFilePlaces(); } },
    { .ToSami = [](TTextLines source, const QString& name) { return ConvertSsaToSami(source, name); },
        .FindPlaces = FindLines<scriptTimes> },
    { .ToSami = ConvertSubViewerToSami, .FindPlaces = FindLines<subViewerTimes> },
    { .ToSami = ConvertWebVttToSami,
        .FindPlaces = [](QStringView raw, double) { return FindCues(raw, true); },
        .Words = WebVttWords,
        .Caption = [](const TNewCaption& caption) { return Cue(caption, Clocks(caption).replace(u',', u'.')); },
        .HasCues = true,
        .HasPlaceInCue = true },
    { .ToSami = ConvertSubRipToSami,
        .FindPlaces = [](QStringView raw, double) { return FindCues(raw, false); },
        .Words = SubRipWords,
        .Caption =
            [](const TNewCaption& caption) {
                return Cue(caption, QString::number(caption.Number) + caption.LineEnd + Clocks(caption));
            },
        .HasCues = true,
        .HidesBraces = true,
        .Written = TSubtitleFormat::SubRip },
    { .ToSami = ConvertTimeCodeToSami, .FindPlaces = FindLines<timeCodes> },
    { .ToSami = ConvertSetTimeToSami, .FindPlaces = FindLines<setTimes> },
    { .ToSami = ConvertMicroDvdToSami,
        .FindPlaces = FindFrames,
        .Words = [](const TCaptionLine& line, const QString&) { return SubRipWords(line).replace("\r\n", "|"); },
        .Caption =
            [](const TNewCaption& caption) {
                const QString times = caption.HasSquareBrackets ? "[%1][%2]" : "{%1}{%2}";
                return times.arg(caption.Clock, caption.EndClock) + caption.Words + caption.LineEnd;
            },
        .HasOwnCodes = true,
        .CountsPictures = CountsPicturesOfFilm },
    { .ToSami = ConvertTmPlayerToSami, .FindPlaces = FindLines<tmPlayerTimes> },
    { .ToSami = ConvertLrcToSami,
        .FindPlaces = [](QStringView raw, double) { return FindLyrics(raw); },
        .Words = // each row, such as its translation, is a caption of its own
        [](const TCaptionLine& line, const QString& clock) {
            return QString(line.Text).replace(u'\r', "\r\n[" + clock + u']');
        },
        .Caption =
            [](const TNewCaption& caption) { return u'[' + caption.Clock + u']' + caption.Words + caption.LineEnd; },
        .Blank = "" },
    { .ToSami = [](TTextLines, const QString&) { return TSamiLines(); }, // it is that already
        .FindPlaces = [](QStringView raw, double) { return FindSyncs(raw); },
        .Words = [](const TCaptionLine& line, const QString&) { return CaptionLineToSami(line.Text, line.Styles); },
        .Caption =
            [](const TNewCaption& caption) {
                const QString end = caption.End ? " End=" + QString::number(*caption.End) : QString();
                return "<SYNC Start=" + QString::number(caption.Start) + end + "><P Class=" + caption.Class + '>'
                    + caption.LineEnd + caption.Words + caption.LineEnd;
            },
        .Blank = "&nbsp;",
        .HasClasses = true,
        .Written = TSubtitleFormat::Sami },
};

} // namespace

std::vector<QStringView> SplitLines(QStringView text)
{
    std::vector<QStringView> lines;
    for (qsizetype from = 0; from < text.size();) {
        const auto end =
            std::find_if(text.begin() + from, text.end(), [](QChar c) { return c == u'\n' || c == u'\r'; });
        const qsizetype to = end - text.begin();
        lines.push_back(text.sliced(from, to - from));
        from = to + (text.sliced(to).startsWith(u"\r\n") ? 2 : 1);
    }
    return lines;
}

TTextFormat FormatOf(const QString& text)
{
    TSamiLines sami;
    return FormatOf(SplitLines(text), "KRCC", sami);
}

TTextFormat FormatOf(TTextLines source, const QString& className, TSamiLines& sami)
{
    const bool isSami = source.empty() || source[0].contains(u"<SAMI>", Qt::CaseInsensitive);
    for (const TTextFormat& format : formats) {
        sami = isSami ? TSamiLines() : format.ToSami(source, className);
        if (!sami.isEmpty())
            return format;
    }
    return std::end(formats)[-1];
}
