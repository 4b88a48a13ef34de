// From a file, an address or a text to a document.
#include "subtitles/SubtitleTrack.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "subtitles/SubtitleEncoding.h"
#include "subtitles/TextFormats.h"

#include <QRegularExpression>

#include <algorithm>
#include <numeric>

constexpr int64_t largestFile = 16 << 20; // of text; styles and times take many times as much
constexpr int64_t largestDownload = 1 << 20;

// Pictures and films are no text. UTF-16 has zero bytes, but says what it is.
static bool IsText(QByteArrayView bytes)
{
    return bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF")
        || !bytes.first(std::min<qsizetype>(1024, bytes.size())).contains('\0');
}

// The address of a film may carry that of its subtitles: "http://host/film.avi?sami=http://host/film.smi".
static QString SubtitleAddress(const QString& address)
{
    const qsizetype query = address.indexOf(u'?');
    const qsizetype name = query < 0 ? -1 : address.indexOf("SAMI=", query, Qt::CaseInsensitive);
    if (name < 0)
        return address;
    const QString carried = address.sliced(name + 5);
    return IsWebAddress(carried) ? carried : QString(); // the web doesn't choose among a person's files
}

static QByteArray Download(const QString& address)
{
    if (!TSubtitleTrack::Fetch || address.isEmpty())
        return {};
    QByteArray bytes = TSubtitleTrack::Fetch(address, largestDownload);
    if (bytes.isEmpty() && !address.startsWith("http", Qt::CaseInsensitive)) // schemes of our own stand for it
        bytes = TSubtitleTrack::Fetch("http" + address.sliced(4), largestDownload);
    bytes.truncate(largestDownload);
    if (HasNonTextBytes(QByteArrayView(bytes).first(std::min<qsizetype>(1024, bytes.size()))))
        return {};
    const qsizetype end = bytes.indexOf('\0');
    return end < 0 ? bytes : bytes.first(end);
}

bool TSubtitleTrack::LoadSubtitle(const QString& name, const TSubtitleLoading& how)
{
    if (!(IsWebAddress(name) || FileExists(name)) || !LoadFromFile(name, how))
        return false;
    if (how.Clear) {
        FileOffset = how.Offset;
        FileClass = how.ClassName;
    }
    return true;
}

bool TSubtitleTrack::LoadFromFile(const QString& name, const TSubtitleLoading& how)
{
    const bool isAddress = IsWebAddress(name);
    if (!isAddress && IsSubtitleExtension(".SUB .IDX", name)) {
        if (how.Clear)
            Clear();
        if (LoadVobSub(name, how))
            return true;
    }
    QByteArray bytes;
    const QString source = isAddress ? SubtitleAddress(name) : name;
    if (!isAddress)
        bytes = ReadFile(name, largestFile).value_or(QByteArray());
    else if (IsSubtitleExtension(".SMI .SRT .ASS .SSA .VTT", name))
        bytes = Download(source);

    if (how.Clear)
        Clear();
    const QByteArray encoding = EncodingOfSubtitle(bytes, CodePage);
    if (!IsText(bytes) || !LoadFromText(TextInEncoding(bytes, encoding), source, how))
        return false;
    if (how.Clear)
        Encoding = encoding;
    return true;
}

// In SAMI, the captions of a line are counted from the number of "<" above it. So they have the same numbers in the
// file's bytes, whatever its encoding, and one that is misread changes no number in other lines. Only a draft of our
// own names other ones.
static void NumberCaptions(
    std::vector<THTMLToken>& tokens, const std::vector<int>& captionOfLine, bool isSami, bool isDraft)
{
    static const QStringList others { "P", "TIME", "SUBTITLE" };
    int line = -1, caption = 0;
    for (THTMLToken& token : tokens) {
        if (!token.IsTag || !(token.Text == u"SYNC" || (isSami && others.contains(token.Text))))
            continue;
        caption = std::exchange(line, token.Line) == token.Line ? caption + 1 : captionOfLine[size_t(line)];
        if (!isDraft)
            token.Caption = caption;
        else if (token.Attributes.size() > 1 && token.Attributes[1].Name == u"CAPTION")
            token.Caption = token.Attributes[1].Value.toInt();
    }
}

bool TSubtitleTrack::LoadFromText(const QString& text, const QString& name, const TSubtitleLoading& how)
{
    if (how.Clear) {
        Clear();
        DefaultColor = 0;
        FrameRate = how.FrameRate;
    }
    const std::vector<QStringView> lines = SplitLines(text);
    if (lines.empty())
        return false;
    if (FileName.isEmpty())
        FileName = name;
    if (Kind != TextLines)
        Classes.clear();
    Kind = TextLines;

    TSamiLines sami;
    const TTextFormat format =
        FormatOf({ lines, how.FrameRate }, how.ClassName.isEmpty() ? FirstClassName() : how.ClassName, sami);
    if (how.Clear)
        CountsPictures = format.CountsPictures && format.CountsPictures(lines);
    const bool isSami = sami.isEmpty();
    NamesClasses |= isSami;
    if (isSami) {
        int caption = 1;
        for (const QStringView line : lines) {
            sami << line.toString();
            sami.Captions.push_back(std::exchange(caption, caption + int(line.count(u'<'))));
        }
    }

    Parser.InputLines = std::move(static_cast<QStringList&>(sami));
    ReadStyleBlock();
    Parser.Parse(how.BreakAtLineEnd);
    if (how.Clear) // else the lines are of several files
        NumberCaptions(Parser.Tokens, sami.Captions, isSami, how.IsDraft);
    if (isSami && !how.ClassName.isEmpty()) {
        for (THTMLToken& token : Parser.Tokens) {
            for (THTMLAttribute& attribute : token.Attributes) {
                if (token.Text == u"P" && attribute.Name == u"CLASS")
                    attribute.Value = how.ClassName;
            }
        }
    }
    const auto countLines = [&] {
        return std::accumulate(Classes.begin(), Classes.end(), size_t(0),
            [](size_t count, const TCaptionClassList& list) { return count + list.Lines.size(); });
    };
    const size_t before = countLines();
    ParseSami(how);
    Parser.ClearTokens();
    Parser.InputLines.clear();
    Source = how.Clear ? text : QString(); // one text must never be saved for several
    Before.reset();                        // nor what the first of them said
    SourceBreaksLines = how.BreakAtLineEnd;
    if (countLines() == before) { // some other text
        if (how.Clear)
            Clear();
        return false;
    }
    Loaded = true;
    return true;
}

// Near the top of a SAMI file stand its classes and the colour of its text:
//     P { color: white; }
//     .KRCC { Name: Korean; lang: ko-KR; }
void TSubtitleTrack::ReadStyleBlock()
{
    static const QRegularExpression textColor(
        "(?<![-\\w])color:\\s*([^;}]+)", QRegularExpression::CaseInsensitiveOption);
    bool inBlock = false;
    for (const QString& line :
        std::as_const(Parser.InputLines).first(std::min<qsizetype>(50, Parser.InputLines.size()))) {
        inBlock = inBlock || line.contains("<STYLE", Qt::CaseInsensitive);
        if (!inBlock)
            continue;
        if (line.contains("</STYLE", Qt::CaseInsensitive))
            break;
        if (const auto match = textColor.match(line); match.hasMatch()) {
            if (const uint32_t color = ReadCaptionColor(match.capturedView(1)); color != DefaultCaptionColor)
                DefaultColor = color;
        }
        if (const qsizetype end = line.indexOf(u' '); line.startsWith(u'.') && end > 1) {
            const QString name = line.sliced(1, end - 1).toUpper();
            if (FindClass(name) < 0)
                AddClass(name, false);
        }
    }
}
