#include "engine/subtitles/SubtitleSite.h"

#include "core/texts/MessageTable.h"
#include "engine/UrlKind.h"
#include "engine/subtitles/SubtitleDiscovery.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "subtitles/SubtitleArchive.h"

#include <QRegularExpression>
#include <QTemporaryDir>

namespace {

constexpr auto siteCodePage = "CP949";
constexpr auto resultPage = "/zboard/search10.php?kw=", browserPage = "/zboard/search6.php?kw=";
constexpr int64_t largestPage = 4 << 20, largestFile = 64 << 20;

constexpr TMessage notFoundCaption { "NotFoundCaption", "\n자막 파일을 찾을 수 없습니다." };
constexpr TMessage noAnswer { "SubwebNoAnswer", "서버가 응답하지 않습니다." };
constexpr TMessage noSearchPage { "SubwebNoSearchPage", "이 주소에는 자막 검색 페이지가 없습니다." };
constexpr TMessage refused { "SubwebRefused", "서버가 요청을 거절했습니다." };
constexpr TMessage cut { "SubwebCut", "내려받는 도중에 연결이 끊겼습니다." };
constexpr TMessage tooLarge { "SubwebTooLarge", "파일이 너무 큽니다." };
constexpr TMessage untrusted { "SubwebUntrusted", "서버의 인증서를 믿을 수 없습니다." };
constexpr TMessage damaged { "SubwebDamagedArchive", "압축 파일이 손상되어 풀 수 없습니다." };
constexpr TMessage noSubtitles { "SubwebNoSubtitles", "이 파일에는 읽을 수 있는 자막이 없습니다." };
constexpr TMessage noRoom { "SubwebNoTempFile", "임시 파일을 만들 수 없습니다." };

QString ProblemOf(TDownload::TFailure failure, const QString& whenNotFound)
{
    const QString problems[] = { {}, noAnswer, whenNotFound, refused, cut, tooLarge, untrusted };
    return problems[failure];
}

bool IsHttp(QStringView url)
{
    return url.startsWith(u"http://", Qt::CaseInsensitive) || url.startsWith(u"https://", Qt::CaseInsensitive);
}

QString Normalized(QString address)
{
    address = address.trimmed();
    if (!address.isEmpty() && !address.contains(u"://"))
        address.prepend("http://");
    while (address.endsWith(u'/'))
        address.chop(1);
    return IsHttp(address) ? address : QString();
}

QString EscapedWord(const QString& word) { return BytesInCodePage(word, siteCodePage).toPercentEncoding(); }

QString TextOfSite(const QByteArray& bytes)
{
    return IsUtf8(bytes) ? QString::fromUtf8(bytes) : TextFromCodePage(bytes, siteCodePage);
}

QString TitleIn(QString line)
{
    if (const qsizetype start = line.indexOf(u"<b>"); start >= 0)
        line.remove(0, start + 3);
    return line.left(line.indexOf(u"</b>")).trimmed();
}

// Some servers send their page about a missing file as if it were the file.
bool IsErrorPage(const QByteArray& bytes) { return bytes.left(1000).contains("404 Not Found"); }

bool UrlExists(const QString& url, std::stop_token stop)
{
    const QByteArray start = FetchAddress(url, 1000, std::move(stop));
    return !start.isEmpty() && !IsErrorPage(start);
}

QString LastPart(QString path) { return NameInFolder(path.replace(u'\\', u'/')); }

struct TNamedBytes {
    QString Name;
    QByteArray Bytes;
};

// The first file is read; others are those that it needs beside it.
TReadTrack ReadInPrivateFolder(TSettingsStore& settings, const std::vector<TNamedBytes>& files)
{
    const QTemporaryDir folder;
    for (const auto& [name, bytes] : files) {
        if (!folder.isValid() || !WriteFile(folder.path() + u'/' + name, bytes))
            return { .Problem = noRoom };
    }
    const auto track = NewSubtitleDocument(settings);
    if (!LoadSubtitleInto(*track, settings, folder.path() + u'/' + files[0].Name))
        return { .Problem = noSubtitles };
    track->FileName = files[0].Name;
    return { track };
}

} // namespace

TSubtitleSite::TSubtitleSite(const QString& address, const QString& mirror)
    : address(Normalized(address))
    , mirror(Normalized(mirror))
{
}

TSubtitleSite::TSubtitleSite(const TSubtitleSiteOptions& options)
    : TSubtitleSite(options.SiteUrl, options.MirrorUrl)
{
}

QString TSubtitleSite::BrowserPage(const QString& word) const { return address + browserPage + EscapedWord(word); }

QString TSubtitleSite::BrowserTemplate() const { return IsSet() ? address + browserPage + "%s" : QString(); }

TOutcome<std::vector<TSubtitleLink>> TSubtitleSite::Search(const QString& word, std::stop_token stop) const
{
    if (!IsSet())
        return {};
    const TDownload page = DownloadUrl(address + resultPage + EscapedWord(word), largestPage, std::move(stop));
    return { ReadResultPage(page.Bytes), ProblemOf(page.Failure, noSearchPage) };
}

// The page keeps its markup on separate lines:
//     <a href="view.php?id=1&sn=off&no=7"><b>A title</b></a>
//     <a href="http://site/data/a.smi">파일1</a>
//     <br />
std::vector<TSubtitleLink> TSubtitleSite::ReadResultPage(const QByteArray& page) const
{
    constexpr QByteArrayView linkStart = "<a href=\"";
    const bool isUtf8 = IsUtf8(page); // single words of Korean may look like it
    std::vector<TSubtitleLink> links;
    QString title;
    int number = 0;
    for (const QByteArray& bytes : page.split('\n')) {
        const QString line = (isUtf8 ? QString::fromUtf8(bytes) : TextFromCodePage(bytes, siteCodePage)).trimmed();
        const qsizetype start = bytes.indexOf(linkStart), from = start + linkStart.size();
        const qsizetype end = start < 0 ? -1 : bytes.indexOf("\">", from);
        if (line == u"<br />") {
            title.clear();
        } else if (line.contains(u"&sn=off&")) {
            title = TitleIn(line);
            number = 0;
        } else if (const QString url = end < 0 ? QString() : UrlOfLink(bytes.sliced(from, end - from));
                   !url.isEmpty()) {
            const QString caption = title.isEmpty() ? title : title + QString(" [File %1]").arg(++number);
            links.push_back({ caption, url, line.contains(u"파일1") });
        }
    }
    return links;
}

QString TSubtitleSite::UrlOfLink(QByteArray link) const
{
    static const QRegularExpression wasEscaped("%25(?=[0-9A-Fa-f]{2})");
    const QString url = QString(link.toPercentEncoding(":/?#[]@!$&'()*+,;=")).replace(wasEscaped, "%");
    if (!mirror.isEmpty() && url.startsWith(mirror + u'/', Qt::CaseInsensitive))
        return address + url.sliced(mirror.size());
    return IsHttp(url) ? url : QString();
}

QString TSubtitleSite::FindFirstSmiUrl(const QString& word, std::stop_token stop) const
{
    const auto found = Search(word, stop);
    for (const TSubtitleLink& link : found.Value) {
        if (!stop.stop_requested() && link.IsFirstFile && IsSubtitleExtension(".SMI", link.Url)
            && UrlExists(link.Url, stop))
            return link.Url;
    }
    return {};
}

// "The Long Walk (2019) 1080p" is "The Long Walk".
static QString FilmIn(QString name)
{
    static const QRegularExpression brackets(R"([(\[][^)\]]*[)\]])"),
        rest(R"(\s((19|20)\d\d|\d{3,4}p|S\d+E\d+|BluRay|(BD|BR|DVD|HD|TV|WEB)Rip)\b.*)",
            QRegularExpression::CaseInsensitiveOption);
    return name.remove(brackets).remove(rest).simplified();
}

QString FindSearchWord(const QString& fileName)
{
    constexpr int longest = 6, shortest = 5; // so no article counts
    const QString name = ReadableNames(WithExtension(NameInFolder(fileName), u""));
    QStringList pieces { QString() };
    bool isQuoted = false;
    for (const QChar c : name) {
        if (c == u'"')
            isQuoted = !isQuoted;
        else if (!isQuoted && QStringView(u",-._").contains(c))
            pieces.emplace_back();
        else
            pieces.last() += c;
    }
    const auto isHangul = [](const QString& piece) {
        return std::ranges::any_of(piece, [](QChar c) { return c.script() == QChar::Script_Hangul; });
    };
    const auto word =
        std::ranges::find_if(pieces, [&](const QString& piece) { return piece.size() >= shortest || isHangul(piece); });
    if (word == pieces.end())
        return name;
    // What stands behind a film's name may be longer than its words: "The.Good.Wife.S01E01.720p".
    if (!isHangul(*word) && FilmIn("film " + *word) == u"film") {
        if (const QString film = FilmIn(QStringList(pieces.begin(), word).join(u' ')); !film.isEmpty())
            return film;
    }
    const QString film = FilmIn(*word);
    return film.contains(u' ') ? film
        : isHangul(*word)      ? word->trimmed()
                               : (film.isEmpty() ? *word : film).toUpper().left(longest);
}

QString FillSearchTemplate(QString pattern, const QString& word)
{
    return pattern.replace("%s", word.toUtf8().toPercentEncoding()).trimmed();
}

QString FileNameOfUrl(const QString& url)
{
    return LastPart(TextOfSite(QByteArray::fromPercentEncoding(url.section(u'/', -1).toLatin1())).remove(QChar(0)));
}

TOutcome<QByteArray> DownloadSubtitle(const QString& url, std::stop_token stop)
{
    TDownload file = DownloadUrl(url, largestFile, std::move(stop));
    if (!file.Failure && (file.Bytes.isEmpty() || IsErrorPage(file.Bytes)))
        file = { TDownload::NotFound };
    return { file.Bytes, ProblemOf(file.Failure, notFoundCaption.Text().trimmed()) };
}

TReadTrack ReadDownloadedTrack(TSettingsStore& settings, const QString& name, const QByteArray& bytes)
{
    return ReadInPrivateFolder(settings, { { LastPart(name), bytes } });
}

TReadTrack ReadArchivedTrack(TSettingsStore& settings, const TSubtitleArchive& archive, const QString& entry)
{
    const auto bytes = archive.Extract(entry);
    if (!bytes)
        return { .Problem = damaged };
    std::vector<TNamedBytes> files { { LastPart(entry), *bytes } };
    if (IsSubtitleExtension(".SUB .IDX", entry)) {
        const QString other = WithExtension(entry, IsSubtitleExtension(".SUB", entry) ? u".idx" : u".sub");
        if (const auto otherBytes = archive.Extract(other))
            files.push_back({ LastPart(other), *otherBytes });
    }
    return ReadInPrivateFolder(settings, files);
}

QString DamagedArchiveText() { return damaged; }
