#include "playlist/PlayListReader.h"

#include "playlist/ListBuilder.h"

#include "platform/disc/Drives.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"
#include "subtitles/SubtitleEncoding.h"

#include <QRegularExpression>
#include <QUrl>

namespace {

constexpr int64_t largestList = 64 << 20;
constexpr size_t mostEntries = 500'000; // the shortest take two bytes of a file, and a hundred times as much in memory
constexpr size_t mostLines = mostEntries * 8;

bool IsOnWeb(const QString& name)
{
    static const QRegularExpression address(
        QStringLiteral("^(<[\\d.]+,[\\d.]+>)?(https?|ftps?|mms[htu]?|rtsps?|rtmp[a-z]*|rtp|udp|pnm|icyx?|vtl2)://"),
        QRegularExpression::CaseInsensitiveOption);
    return address.match(name).hasMatch();
}

bool IsLatin(QStringView text)
{
    return std::ranges::none_of(text, [](QChar c) {
        return c.isLetter() && c.script() != QChar::Script_Latin && c.script() != QChar::Script_Common; // as "µ" is
    });
}

// Names are too short to tell one Western code page from another, so those are left to the desktop.
QString TextByLetters(QByteArrayView bytes)
{
    const QString usual = TextFromBytes(bytes);
    if (!IsLatin(usual))
        return usual;
    const QString byLetters = TextInEncoding(bytes, CodePageByLetters(bytes, ProcessCodePage()));
    return IsLatin(byLetters) ? usual : byLetters;
}

// What lies beside the list and isn't spelled the same in all code pages. A sheet may not know its sound's extension.
QStringList TellingNeighbours(const QString& list)
{
    if (IsWebAddress(list))
        return {};
    QStringList names;
    for (const QString& entry : NamesBeyondAscii(FolderOfFile(list))) {
        const QString name = WithExtension(entry, u"");
        if (std::ranges::any_of(name, [](QChar c) { return c > QChar(0x7F); })) // of "1. Песня" it may be the "1"
            names += name;
    }
    return names;
}

// A few names may make sense in several code pages. In the right one they are those of the list's neighbours.
QString TextOfOldList(QByteArrayView bytes, const QString& list)
{
    constexpr qsizetype enough = 4096;
    const QStringList neighbours = TellingNeighbours(list);
    const auto namesOne = [&](const QString& text) {
        return std::ranges::any_of(neighbours, [&](const QString& name) { return text.contains(name); });
    };
    const QString likely = TextByLetters(bytes);
    if (neighbours.isEmpty() || namesOne(likely.first(std::min(likely.size(), enough))))
        return likely;
    const QByteArrayView start = bytes.first(std::min(bytes.size(), enough));
    for (const char* page : { "CP1252", "CP1251", "CP932", "CP936", "CP950", "CP949", "CP1250", "CP1253", "CP1254" }) {
        if (namesOne(TextFromCodePage(start, page)))
            return TextFromCodePage(bytes, page);
    }
    return likely;
}

// None: the bytes aren't text.
std::optional<QString> TextOfList(QByteArrayView bytes, const QString& list)
{
    const bool isMarked = bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF");
    if (!isMarked && bytes.contains('\0'))
        return {};
    if (isMarked || IsUtf8(bytes))
        return TextFromFile(bytes);
    return IsMostlyUtf8(bytes) ? NameFromNative(bytes) // names that aren't UTF-8 keep their bytes
                               : TextOfOldList(bytes, list);
}

void ReadM3u(const QString& text, const std::vector<QStringView>& lines, TListBuilder& list)
{
    const auto source = std::make_shared<const TListedAs::TList>(TListedAs::TList { text, FolderOfFile(list.Name) });
    QString title;
    const QChar* start = nullptr; // of what is said of the next one
    for (const QStringView whole : lines) {
        const QStringView line = whole.trimmed();
        if (!start && !line.startsWith(u"#EXTM3U"))
            start = line.begin();
        if (IsM3uTitle(line)) {
            title = line.sliced(StartOfM3uTitle(line)).toString();
        } else if (line.startsWith(u'#')) {
            if (IsTakenOut(line))
                title.clear();
        } else {
            if (TPlayListEntry* added = list.Add(line.toString(), title)) {
                added->Listed.List = source;
                added->Listed.Lines = { start, line.end() };
                title.clear();
            }
            start = nullptr;
        }
    }
    if (start && !list.Entries.empty()) {
        QStringView& last = list.Entries.back().Listed.Lines;
        last = { last.begin(), lines.back().end() };
    }
}

// https://www.rfc-editor.org/rfc/rfc8216: the pieces of one stream are an item for the splitter, not a list for people.
bool IsSegmentedStream(QStringView text)
{
    return text.contains(u"\n#EXT-X-TARGETDURATION") || text.contains(u"\n#EXT-X-STREAM-INF");
}

void ReadRam(const std::vector<QStringView>& lines, TListBuilder& list)
{
    for (const QStringView line : lines) {
        if (line.trimmed() != u".RMF")
            list.Add(line.trimmed().toString());
    }
}

struct TPlsEntry {
    QStringView File, Title, Length, Played;
};

// "Title12" is a title, number 12. Where somebody has deleted one, the others keep their numbers.
QStringView* FindField(QStringView key, std::vector<TPlsEntry>& entries)
{
    static constexpr std::pair<QStringView, QStringView TPlsEntry::*> fields[] = { { u"File", &TPlsEntry::File },
        { u"Title", &TPlsEntry::Title }, { u"Length", &TPlsEntry::Length }, { u"Played", &TPlsEntry::Played } };
    for (const auto& [name, field] : fields) {
        if (!key.startsWith(name, Qt::CaseInsensitive))
            continue;
        const uint number = key.sliced(name.size()).toUInt();
        if (number < 1 || number > mostEntries)
            return nullptr;
        entries.resize(std::max<size_t>(entries.size(), number));
        return &(entries[number - 1].*field);
    }
    return nullptr;
}

int ReadPls(const std::vector<QStringView>& lines, TListBuilder& list)
{
    std::vector<TPlsEntry> entries;
    int currentIndex = -1;
    bool isInSection = false;
    for (const QStringView whole : lines) {
        const QStringView line = whole.trimmed();
        const qsizetype equals = line.indexOf(u'=');
        if (line.startsWith(u'['))
            isInSection = line.compare(u"[playlist]", Qt::CaseInsensitive) == 0;
        if (equals < 0 || line.startsWith(u';'))
            continue;
        const QStringView key = line.first(equals).trimmed(), value = line.sliced(equals + 1).trimmed();
        if (isInSection && key.compare(u"CurrentIndex", Qt::CaseInsensitive) == 0)
            currentIndex = std::max(value.toInt(), -1);
        // Some lists have no section. Where there is one, it goes first.
        if (QStringView* field = FindField(key, entries); field && (isInSection || field->isEmpty()))
            *field = value;
    }
    // The player's own lists count milliseconds, those of others seconds.
    const bool isOwn = std::ranges::any_of(entries, [](const TPlsEntry& entry) { return !entry.Played.isEmpty(); });
    const int unit = isOwn ? 1 : 1000;
    for (const TPlsEntry& entry : entries) {
        if (TPlayListEntry* added = list.Add(entry.File.toString(), entry.Title.toString())) {
            added->LengthMs = std::clamp(entry.Length.toInt(), 0, INT_MAX / unit) * unit;
            added->Played = entry.Played.toInt() != 0;
        }
    }
    return currentIndex;
}

// Servers write whole addresses into their lists, too.
QString WithLoginOf(const QString& list, const QString& name)
{
    if (!list.contains(u'@')) // a list may be long
        return name;
    const QUrl from(list);
    QUrl to(name);
    const auto server = [](const QUrl& url) { return std::tuple(url.scheme(), url.host(), url.port()); };
    if (from.userInfo().isEmpty() || !to.userInfo().isEmpty() || server(from) != server(to))
        return name;
    to.setUserInfo(from.userInfo(QUrl::FullyEncoded));
    return to.toString(QUrl::FullyEncoded);
}

// "D" for "d:\a.avi" and "file:///D:/a.avi"; a backslash for "\a.avi", which is on the disk of the list.
QChar DriveIn(QStringView name)
{
    if (name.startsWith(u"file:", Qt::CaseInsensitive)) {
        name = name.sliced(5);
        while (name.startsWith(u'/'))
            name = name.sliced(1);
    }
    if (StartsWithDrive(name))
        return name[0].toUpper();
    return name.startsWith(u'\\') && !name.startsWith(u"\\\\") ? u'\\' : QChar();
}

// Where the disk of another system may be now: most lists lie on it themselves.
QStringList PlacesOfDisks(QString folder)
{
    QStringList places { QString() };
    for (; folder.size() > 1; folder = FolderOfFile(folder.chopped(1)))
        places += folder.chopped(1);
    for (const MountedDisc& disk : MountedDisks())
        places += disk.Folder;
    return places;
}

} // namespace

TListBuilder::TListBuilder(const QString& listName)
    : Name(listName)
    , folder(IsWebAddress(listName) ? listName : FolderOfFile(listName))
    , isFromWeb(IsWebAddress(listName))
{
}

// Disks have no letters here. The first file that is found tells which disk a letter means.
QString TListBuilder::OnItsDisk(const QString& written) const
{
    constexpr int mostLooks = 20; // the list may be long, and its disk away
    const QString name = NameFromElsewhere(written, folder);
    const QChar letter = DriveIn(written);
    if (isFromWeb || letter.isNull())
        return name;
    TDisk& disk = disks[letter];
    if (disk.Looks < mostLooks) {
        disk.Looks++;
        for (const QString& place : PlacesOfDisks(folder)) {
            if (!FindIgnoringCase(place + name).isEmpty()) {
                disk = { place, mostLooks };
                break;
            }
        }
    }
    return disk.Folder + name;
}

QString TListBuilder::Resolve(const QString& written) const
{
    constexpr qsizetype longest = 8192; // no file has such a path, and servers refuse such addresses
    if (written.isEmpty() || written.size() > longest)
        return {};
    if (written.startsWith(u"//VTL-")) // a device or a disc
        return isFromWeb ? QString() : written;
    const qsizetype range = written.startsWith(u'<') ? written.indexOf(u'>') + 1 : 0;
    const QString name = written.first(range) + OnItsDisk(written.sliced(range));
    return !isFromWeb ? name : IsOnWeb(name) ? WithLoginOf(folder, name) : QString();
}

TPlayListEntry* TListBuilder::Add(const QString& written, const QString& title)
{
    const QString name = Entries.size() < mostEntries ? Resolve(written) : QString();
    if (name.isEmpty())
        return nullptr;
    Entries.push_back({ name, title });
    TListedAs& listed = Entries.back().Listed;
    const auto disk = disks.find(DriveIn(written));
    const bool isAway = disk != disks.end() && disk->second.Folder.isEmpty();
    listed.IsWhole = isAway || name == written || written.startsWith(u"\\\\");
    if (!isFromWeb && name != written && !(name.startsWith(folder) && name.endsWith(written))) {
        listed.List = std::make_shared<const TListedAs::TList>(TListedAs::TList { written, folder });
        listed.Lines = listed.List->Text;
    }
    return &Entries.back();
}

bool IsM3uTitle(QStringView line) { return line.startsWith(u"#EXTINF"); }

// Addresses are mostly remarks, as that of the station's page. So is what follows a space.
bool IsTakenOut(QStringView line)
{
    static const QRegularExpression song(QStringLiteral("^#(?!EXT|\\s|[A-Z][A-Z-]+:).*\\.\\w{2,5}$"));
    return line.startsWith(u'#') && !line.contains(u"://") && song.match(line.toString()).hasMatch();
}

// Radio lists put attributes with commas before it.
qsizetype StartOfM3uTitle(QStringView line)
{
    bool isQuoted = false;
    qsizetype comma = 0;
    while (comma < line.size() && (isQuoted || line[comma] != u','))
        isQuoted ^= line[comma++] == u'"';
    return std::min(comma + 1, line.size());
}

std::vector<QStringView> LinesOf(QStringView text)
{
    std::vector<QStringView> lines;
    while (!text.isEmpty() && lines.size() < mostLines) {
        const auto end = std::find_if(text.begin(), text.end(), [](QChar c) { return c == u'\n' || c == u'\r'; });
        const qsizetype length = end - text.begin();
        if (const QStringView line = text.first(length); !line.trimmed().isEmpty())
            lines.push_back(line);
        text = text.sliced(std::min(length + 1, text.size()));
    }
    return lines;
}

std::optional<TListContent> ReadList(QByteArrayView bytes, const QString& name, const QString& extension)
{
    if (bytes.size() > largestList)
        return {};
    const std::optional<QString> text = TextOfList(bytes, name);
    if (!text)
        return {};

    const QString kind = extension.toUpper();
    const bool isM3u = kind == u".M3U" || kind == u".M3U8" || text->startsWith(u"#EXTM3U"); // from "get.php?user=me"
    const std::vector<QStringView> lines = LinesOf(*text);
    TListBuilder list(name);
    int currentIndex = -1;
    if (kind == u".PLS" || kind == u".VPL")
        currentIndex = ReadPls(lines, list);
    else if (isM3u && !IsSegmentedStream(*text))
        ReadM3u(*text, lines, list);
    else if (kind == u".RAM" || kind == u".RM")
        ReadRam(lines, list);
    else if (kind == u".CUE")
        ReadCueSheet(lines, list);
    else if (QStringList { ".ASX", ".ASF", ".WMV", ".WAX", ".WVX", ".WMX", ".URL" }.contains(kind))
        ReadAsx(*text, list);
    else
        return {};
    if (currentIndex >= 0 && size_t(currentIndex) < list.Entries.size())
        list.Entries[size_t(currentIndex)].WasFocused = true;
    return TListContent { std::move(list.Entries), currentIndex };
}

std::optional<TListContent> ReadListFile(const QString& fileName)
{
    QFile file;
    if (!OpenFile(file, fileName, QIODevice::ReadOnly))
        return {};
    const QByteArray start = file.peek(4096);
    if (!start.startsWith("\xFF\xFE") && !start.startsWith("\xFE\xFF") && start.contains('\0'))
        return {}; // media: don't read all of it
    const std::optional<QByteArray> bytes = ReadFile(fileName, largestList);
    return bytes ? ReadList(*bytes, fileName, ExtensionOfFile(fileName)) : std::nullopt;
}

std::vector<TPlayListEntry> EntriesOfListFile(const QString& fileName)
{
    std::optional<TListContent> content = ReadListFile(fileName);
    return content ? std::move(content->Entries) : std::vector<TPlayListEntry>();
}
