// https://specifications.freedesktop.org/desktop-entry-spec/latest/
// https://specifications.freedesktop.org/shared-mime-info-spec/latest/
#include "core/desktop/FileAssociations.h"

#include "core/desktop/MimeApps.h"
#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QMimeDatabase>
#include <QProcess>

#include <algorithm>
#include <cerrno>
#include <mutex>

namespace {

std::mutex filesLock; // one worker at a time changes them

constexpr const char *opener = "vantorel.desktop", *adder = "vantorel-add.desktop";

// It names no type of film or music: where a person has chosen nothing, that alone would take it from other programs.
constexpr const char* openerText = R"([Desktop Entry]
Type=Application
Name=The Vantorel
GenericName=Media player
GenericName[ko]=미디어 플레이어
Icon=vantorel
TryExec=%1
Exec=%2 %F
Categories=AudioVideo;Audio;Video;Player;
MimeType=application/x-vantorel-skin;application/x-vantorel-playlist;
Actions=Open;Add;

[Desktop Action Open]
Name=Play
Name[ko]=재생
Exec=%2 %F

[Desktop Action Add]
Name=Add to the playlist
Name[ko]=재생 목록에 추가
Exec=%2 /ADD %F
)";

// For a file, file managers offer programs and not their actions.
constexpr const char* adderText = R"([Desktop Entry]
Type=Application
Name=The Vantorel: add to the playlist
Name[ko]=The Vantorel: 재생 목록에 추가
Icon=vantorel
TryExec=%1
Exec=%2 /ADD %F
NoDisplay=true
)";

constexpr const char* ownTypesText = R"(<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
  <mime-type type="application/x-vantorel-skin">
    <comment>VTL's Skin File</comment>
    <sub-class-of type="application/zip"/>
    <icon name="vantorel"/>
    <glob pattern="*.vsf"/>
  </mime-type>
  <mime-type type="application/x-vantorel-playlist">
    <comment>VTL's Playlist File</comment>
    <sub-class-of type="text/plain"/>
    <icon name="vantorel"/>
    <glob pattern="*.vpl"/>
  </mime-type>
</mime-info>
)";

// ---- the desktop file -----------------------------------------------------------------------------

QString Escaped(QString value) { return value.replace('\\', "\\\\").replace('\n', "\\n").replace('\t', "\\t"); }

// Desktops look for the first word as it stands, without undoing quotes or "%%". So a shell starts a program whose
// path needs them.
QString CommandFor(QString program)
{
    const auto isPlain = [](QChar letter) {
        return letter.isLetterOrNumber() || QStringView(u"/._-+").contains(letter);
    };
    if (std::ranges::all_of(program, isPlain))
        return program;
    for (const QChar special : QStringView(u"\\\"`$"))
        program.replace(special, QString('\\') + special);
    return Escaped(R"(sh -c "exec \"\$0\" \"\$@\"" ")" + program.replace('%', "%%") + '"');
}

// Stops at the first error.
struct TWriter {
    QString Error;

    bool Update(const QString& name, const QByteArray& bytes) // true: it was written
    {
        if (!Error.isEmpty() || ReadFile(name) == bytes)
            return false;
        MakeFolders(FolderOfFile(name));
        return WriteFile(name, bytes, &Error);
    }
};

// Desktops read an index of each folder. A machine without the tool for it has no such desktop.
void UpdateIndex(const QString& tool, const QString& folder)
{
    QProcess process;
    process.start(tool, { folder });
    process.waitForFinished();
}

bool NamesOwnTypes(const QString& index) { return ReadFile(index).value_or("").contains("application/x-vantorel-"); }

// An installed player ("lib/vantorel/vantorel" under some folder) came with an entry that names all its types.
QString InstalledEntry() { return ProgramFolder() + "../../share/applications/" + opener; }

// The one in a person's folder, of a player that wasn't installed, would hide it.
bool Uncover(const QString& entry)
{
    const auto installed = LookAt(InstalledEntry()), own = LookAt(entry);
    return installed && own && installed->Identity != own->Identity && RemoveFile(entry);
}

// ---- who opens what -------------------------------------------------------------------------------

// In the order in which they count; the last one is for all desktops.
QStringList ListFiles()
{
    QStringList names;
    for (const QString& desktop : qEnvironmentVariable("XDG_CURRENT_DESKTOP").toLower().split(':', Qt::SkipEmptyParts))
        names += ConfigHome() + desktop + "-mimeapps.list";
    return names << ConfigHome() + "mimeapps.list";
}

bool IsMedia(const QString& type) // ".ts" is a text too, ".zip" no matter for a player
{
    static const QStringList others { "application/vnd.ms-asf", "application/vnd.rn-realmedia", "application/ram",
        "application/mxf", "application/vnd.apple.mpegurl", "application/x-cue" };
    return type.startsWith(u"video/") || type.startsWith(u"audio/") || others.contains(type);
}

bool IsOurs(const std::vector<TMimeApps>& lists, const QString& type)
{
    for (const TMimeApps& list : lists) {
        if (const QByteArrayList programs = list.Programs(TMimeApps::Defaults, type.toUtf8()); !programs.isEmpty())
            return programs.front() == opener;
    }
    return false;
}

// The former program stays in the line, behind the player.
void Take(TMimeApps& list, const QByteArray& type, bool isForAllDesktops)
{
    if (isForAllDesktops || !list.Programs(TMimeApps::Defaults, type).isEmpty())
        list.PutFirst(TMimeApps::Defaults, type, opener);
    if (!isForAllDesktops)
        return;
    for (const char* program : { adder, opener }) {
        list.PutFirst(TMimeApps::Added, type, program);
        list.Remove(TMimeApps::Removed, type, program);
    }
}

void GiveUp(TMimeApps& list, const QByteArray& type)
{
    for (const char* group : { TMimeApps::Defaults, TMimeApps::Added }) {
        list.Remove(group, type, opener);
        list.Remove(group, type, adder);
    }
}

} // namespace

QString RegisterOwnFileTypes(const QMap<int, QByteArray>& icons)
{
    if (IsPortable())
        return {};
    const std::lock_guard hold(filesLock);
    const QString applications = DataHome() + "applications/", mime = DataHome() + "mime/", program = ProgramFile();
    const auto entry = [&](const char* text) {
        return NativeName(QString(text).arg(Escaped(program), CommandFor(program)));
    };

    TWriter writer;
    for (const auto [size, picture] : icons.asKeyValueRange())
        writer.Update(DataHome() + QString("icons/hicolor/%1x%1/apps/vantorel.png").arg(size), picture);
    writer.Update(applications + adder, entry(adderText));
    const bool isInstalled = FileExists(InstalledEntry());
    const bool hasNewEntry = isInstalled ? Uncover(applications + opener) //
                                         : writer.Update(applications + opener, entry(openerText));
    const bool hasNewTypes = writer.Update(mime + "packages/vantorel.xml", ownTypesText);
    if (!writer.Error.isEmpty())
        return writer.Error;
    if (hasNewEntry || (!isInstalled && !NamesOwnTypes(applications + "mimeinfo.cache")))
        UpdateIndex("update-desktop-database", applications);
    if (hasNewTypes || !NamesOwnTypes(mime + "mime.cache"))
        UpdateIndex("update-mime-database", mime);
    return {};
}

std::vector<TAssociation> ListAssociations(const QStringList& extensions)
{
    std::vector<TMimeApps> lists;
    for (const QString& name : ListFiles())
        lists.emplace_back(ReadFile(name).value_or(""));

    std::vector<TAssociation> all;
    for (const QString& name : extensions) {
        const QString extension = '.' + name.toLower();
        TAssociation found;
        for (const QMimeType& type : QMimeDatabase().mimeTypesForFileName("name" + extension)) {
            if (!IsMedia(type.name()))
                continue;
            if (found.Types.isEmpty())
                found.Description = type.comment();
            found.Types += type.name();
        }
        if (found.Types.isEmpty())
            continue;
        found.IsOurs = std::ranges::all_of(found.Types, [&](const QString& type) { return IsOurs(lists, type); });
        const auto same = std::ranges::find(all, found.Types, &TAssociation::Types);
        TAssociation& row = same == all.end() ? all.emplace_back(std::move(found)) : *same;
        if (!row.Extensions.contains(extension))
            row.Extensions += extension;
    }
    return all;
}

QString SaveAssociations(const QMap<QString, bool>& types)
{
    if (IsPortable())
        return {};
    const std::lock_guard hold(filesLock);
    const QStringList names = ListFiles();
    TWriter writer;
    for (const QString& name : names) {
        const auto text = FileExists(name) ? ReadFile(name) : QByteArray();
        if (!text) // what can't be read must not be replaced
            return name + ": " + qt_error_string(errno);
        TMimeApps list(*text);
        const QByteArray before = list.Text();
        for (const auto [type, isOurs] : types.asKeyValueRange())
            isOurs ? Take(list, type.toUtf8(), name == names.back()) : GiveUp(list, type.toUtf8());
        if (list.Text() != before)
            writer.Update(name, list.Text());
    }
    return writer.Error;
}
