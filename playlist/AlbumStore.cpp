#include "playlist/AlbumStore.h"

#include "core/AppPaths.h"
#include "core/UserData.h"
#include "core/settings/IniFile.h"
#include "platform/text/Compare.h"
#include "platform/text/FileName.h"

#include <QRegularExpression>
#include <QSet>

namespace {

const QString playModeName = QStringLiteral("**\\/PlayMode/\\**");
const QString inPlayListFolder = QStringLiteral("Playlist\\");

// A title that can't be a value's name by itself stands behind the entry's number and this.
constexpr QChar titleMark = u'\x01';

// A backslash would begin a key below the album's.
QString KeyName(QString name)
{
    return name.replace("%25", "%2525").replace("%5C", "%255C", Qt::CaseInsensitive).replace(u'\\', "%5C");
}

QString NameOfKey(QString key) { return key.replace("%5C", "\\").replace("%25", "%"); }

QString StoredFile(const QString& file)
{
    const QString folder = PlayListFolder();
    return FolderOfFile(file) == folder ? QString(inPlayListFolder + NameInFolder(file)) : MakeAppRelativePath(file);
}

QString FileOfStored(const QString& stored)
{
    if (stored.startsWith(inPlayListFolder, Qt::CaseInsensitive)
        || stored.startsWith(u"Playlist/", Qt::CaseInsensitive))
        return PlayListFolder() + stored.sliced(inPlayListFolder.size());
    return stored.startsWith(u'/') ? stored : ExpandAppRelativePath(stored);
}

bool IsNumber(const QString& text)
{
    bool isNumber = false;
    text.toUInt(&isNumber);
    return isNumber;
}

TPlayListEntry EntryOf(const QString& name, const QString& data)
{
    static const QRegularExpression numbers(QStringLiteral("^(-?\\d+)\\*(-?\\d+)$"));
    const bool isWhole = numbers.match(data.section(u'*', -2)).hasMatch() && data.count(u'*') >= 2;
    const int last = isWhole ? int(data.count(u'*')) - 2 : 0; // of the pieces of the file's name
    const QString title = name.contains(titleMark) ? name.section(titleMark, 1) : IsNumber(name) ? QString() : name;
    return { data.section(u'*', 0, last), title, data.section(u'*', last + 2, last + 2).toInt() != 0,
        std::max(data.section(u'*', last + 1, last + 1).toInt(), 0) };
}

} // namespace

QString PlayListFolder() { return GetUserDataFolder() + "PlayList/"; }

TAlbumStore::TAlbumStore(TSettingsStore& settings)
    : albums(settings.OpenRoot().Open("WideAlbum"))
{
}

QStringList TAlbumStore::Names() const
{
    QStringList names;
    for (const QString& key : albums.GetKeyNames())
        names += NameOfKey(key);
    std::sort(names.begin(), names.end(),
        [](const QString& one, const QString& other) { return CompareNatural(one, other) < 0; });
    if (names.removeOne(TAlbum::DefaultName))
        names.prepend(TAlbum::DefaultName);
    return names;
}

bool TAlbumStore::Has(const QString& name) const { return !name.isEmpty() && albums.KeyExists(KeyName(name)); }

TAlbum TAlbumStore::Read(const QString& name) const
{
    if (name == TAlbum::DefaultName && !Has(name))
        return { name, PlayListFolder() + "Default.vpl" };
    const TSettingsKey key = albums.Open(KeyName(name));
    return { name, FileOfStored(key.ReadString({})), std::clamp(key.ReadString(playModeName).toInt(), 0, 2) };
}

std::vector<TPlayListEntry> TAlbumStore::ReadEntries(const QString& name) const
{
    const TSettingsKey key = albums.Open(KeyName(name));
    std::vector<TPlayListEntry> entries;
    for (const QString& value : key.GetValueNames()) {
        if (value != playModeName)
            entries.push_back(EntryOf(value, key.ReadString(value)));
    }
    return entries;
}

void TAlbumStore::Write(const TAlbum& album, const std::vector<TPlayListEntry>& entries) const
{
    const TSettingsKey key = albums.Open(KeyName(album.Name));
    if (key.GetValueNames().size() > key.ValueExists(playModeName))
        Delete(album.Name);
    key.WriteString({}, StoredFile(album.File)); // also an empty one: a key without values doesn't exist

    QSet<QString> used { playModeName.toCaseFolded() };
    for (int i = 0; const TPlayListEntry& entry : entries) {
        const QString number = QString::number(i++), folded = entry.Title.toCaseFolded();
        const bool fits = !used.contains(folded) && !IsNumber(folded) && !folded.contains(titleMark);
        const QString name = folded.isEmpty() ? number : fits ? entry.Title : QString(number + titleMark + entry.Title);
        used += folded;
        const bool played = entry.Played && !album.IsDefault();
        key.WriteString(name, entry.StoredName() + u'*' + QString::number(entry.LengthMs) + (played ? "*1" : "*0"));
    }
    WritePlayMode(album);
}

void TAlbumStore::WritePlayMode(const TAlbum& album) const
{
    const TSettingsKey key = albums.Open(KeyName(album.Name));
    if (!Has(album.Name))
        key.WriteString({}, StoredFile(album.File));
    if (album.PlayMode > 0)
        key.WriteString(playModeName, QString::number(album.PlayMode));
    else
        key.DeleteValue(playModeName);
}

void TAlbumStore::Delete(const QString& name) const
{
    if (!name.isEmpty())
        albums.DeleteKey(KeyName(name));
}

std::vector<TAlbum> ReadLibraryAlbums()
{
    constexpr QStringView section = u"gen_ml_config";
    constexpr int playListMode = 32;
    const TIniFile file(FindShipped("PlugIns/gen_ml.ini"));
    const qsizetype count =
        std::min<qsizetype>(file.ReadInteger(section, u"query_num", 0), file.ReadSection(section).size());
    std::vector<TAlbum> albums;
    for (int number = 1; number <= count; number++) {
        const auto read = [&](const char* key) {
            return file.ReadString(section, QString("query" + QString::number(number) + key));
        };
        if (read("_mode").toInt() == playListMode && !read("_val").isEmpty())
            albums.push_back({ u'*' + read("_name"), ExpandAppRelativePath("PlugIns/ml/" + read("_val")) });
    }
    return albums;
}
