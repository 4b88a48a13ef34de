// https://specifications.freedesktop.org/desktop-entry-spec/latest/
// https://specifications.freedesktop.org/shared-mime-info-spec/latest/
#include "core/desktop/FileAssociations.h"

#include "core/desktop/MimeApps.h"
#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QLocale>
#include <QMimeDatabase>
#include <QProcess>
#include <QStandardPaths>

#include <algorithm>
#include <cerrno>
#include <mutex>

namespace {

std::mutex filesLock; // one worker at a time changes them

constexpr const char *installedOpener = "vantorel.desktop", *builtOpener = "vantorel-built.desktop";

QString EntryOf(const QString& program) // empty: it isn't there
{
    return QStandardPaths::locate(QStandardPaths::ApplicationsLocation, program);
}

// An installed player came with all of this. Desktops don't see that under a prefix such as /opt/vantorel.
bool IsInstalled() { return !SharedFolder().isEmpty() && !EntryOf(installedOpener).isEmpty(); }

// A player that was only built must never stand in the place of an installed one, which may come or go at any time.
QByteArray Opener() { return IsInstalled() ? installedOpener : builtOpener; }
QByteArray Adder() { return IsInstalled() ? "vantorel-add.desktop" : "vantorel-built-add.desktop"; }

// The entry names no type of film or music: where nobody has chosen, that alone would take it from other programs.
constexpr const char* openerText = R"([Desktop Entry]
Type=Application
Name=The Vantorel
GenericName=Media player
GenericName[ko]=미디어 플레이어
Comment=Play films, music and discs
Comment[ko]=동영상, 음악, 디스크를 재생합니다
Keywords=video;movie;film;audio;music;song;DVD;subtitles;TV;radio;
Keywords[ko]=동영상;비디오;영화;음악;오디오;노래;자막;라디오;
Icon=vantorel
TryExec=%1
Exec=%2 %F
Categories=AudioVideo;Audio;Video;Player;
StartupWMClass=vantorel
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

// Players that were only built once wrote it under the name of the installed one, and so hid that.
bool RemoveFormerEntry(const QString& applications)
{
    const QString name = applications + installedOpener;
    return ReadFile(name).value_or("").contains("\nActions=Open;Add;\n") && RemoveFile(name);
}

// Two of one name would stand in the menu.
QByteArray Hidden(QByteArray entry)
{
    constexpr const char* mark = "\nNoDisplay=true";
    return entry.contains(mark) ? entry : entry.replace("\nIcon=", QByteArray(mark) + "\nIcon=");
}

// ---- who opens what -------------------------------------------------------------------------------

// In the order in which they count; the last one is for all desktops.
QStringList ListFilesIn(const QString& folder)
{
    QStringList names;
    for (const QString& desktop : qEnvironmentVariable("XDG_CURRENT_DESKTOP").toLower().split(':', Qt::SkipEmptyParts))
        names += folder + desktop + "-mimeapps.list";
    return names << folder + "mimeapps.list";
}

QStringList ListFiles() { return ListFilesIn(ConfigHome()); }

// All that desktops go by: what a person has chosen, what the system prefers, and what programs say of themselves.
class TOpeners {
public:
    TOpeners()
    {
        for (const QString& folder : QStandardPaths::standardLocations(QStandardPaths::GenericConfigLocation))
            AddLists(folder + '/');
        for (const QString& folder : QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation)) {
            AddLists(folder + '/');
            offers.emplace_back(ReadFile(folder + "/mimeinfo.cache").value_or(""));
        }
    }

    // The first is the one that opens it.
    QByteArrayList Of(const QByteArray& type) const
    {
        QByteArrayList programs, removed;
        const auto add = [&](const TMimeApps& list, const char* group) {
            for (const QByteArray& program : list.Programs(group, type)) {
                if (!programs.contains(program) && !removed.contains(program)
                    && (program == Opener() || !EntryOf(program).isEmpty()))
                    programs += program;
            }
        };
        for (const TMimeApps& list : lists)
            add(list, TMimeApps::Defaults);
        for (const TMimeApps& list : lists) {
            add(list, TMimeApps::Added);
            removed += list.Programs(TMimeApps::Removed, type);
        }
        for (const TMimeApps& list : offers)
            add(list, "[MIME Cache]");
        programs.removeAll(Adder());
        return programs;
    }

private:
    void AddLists(const QString& folder)
    {
        for (const QString& name : ListFilesIn(folder))
            lists.emplace_back(ReadFile(name).value_or(""));
    }

    std::vector<TMimeApps> lists, offers;
};

// In the desktop's language, where it has a name in that.
QString NameOfProgram(const QByteArray& program)
{
    const TMimeApps entry(ReadFile(EntryOf(program)).value_or(""));
    const QByteArray own = "Name[" + QLocale().name().section('_', 0, 0).toLatin1() + ']';
    QByteArrayList name = entry.Programs("[Desktop Entry]", own);
    if (name.isEmpty())
        name = entry.Programs("[Desktop Entry]", "Name");
    return QString::fromUtf8(name.join(';'));
}

bool IsMedia(const QString& type) // ".ts" is a text too, ".zip" no matter for a player
{
    static const QStringList others { "application/vnd.ms-asf", "application/vnd.rn-realmedia", "application/ram",
        "application/mxf", "application/vnd.apple.mpegurl", "application/x-cue" };
    return type.startsWith(u"video/") || type.startsWith(u"audio/") || others.contains(type);
}

// The former program stays in the line, behind the player.
void Take(TMimeApps& list, const QByteArray& type, bool isForAllDesktops)
{
    if (isForAllDesktops || !list.Programs(TMimeApps::Defaults, type).isEmpty())
        list.PutFirst(TMimeApps::Defaults, type, Opener());
    if (!isForAllDesktops)
        return;
    for (const QByteArray& program : { Adder(), Opener() }) {
        list.PutFirst(TMimeApps::Added, type, program);
        list.Remove(TMimeApps::Removed, type, program);
    }
}

void GiveUp(TMimeApps& list, const QByteArray& type)
{
    for (const char* group : { TMimeApps::Defaults, TMimeApps::Added }) {
        list.Remove(group, type, Opener());
        list.Remove(group, type, Adder());
    }
}

// A system may prefer an installed player, though nobody has chosen it.
void LeaveToNext(TMimeApps& list, const QByteArray& type, const QByteArrayList& programs)
{
    if (programs.value(0) != Opener())
        return;
    if (programs.size() > 1)
        list.PutFirst(TMimeApps::Defaults, type, programs[1]);
    else
        list.PutFirst(TMimeApps::Removed, type, Opener());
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
    if (IsInstalled()) { // one that was built before it leaves the menu
        const auto built = ReadFile(applications + builtOpener);
        const bool hides = built && writer.Update(applications + builtOpener, Hidden(*built));
        if (RemoveFormerEntry(applications) || hides)
            UpdateIndex("update-desktop-database", applications);
        return writer.Error;
    }
    for (const auto [size, picture] : icons.asKeyValueRange())
        writer.Update(DataHome() + QString("icons/hicolor/%1x%1/apps/vantorel.png").arg(size), picture);
    writer.Update(applications + Adder(), entry(adderText));
    const bool isUncovered = RemoveFormerEntry(applications);
    const QByteArray built = entry(openerText);
    const bool hasNewEntry =
        writer.Update(applications + builtOpener, EntryOf(installedOpener).isEmpty() ? built : Hidden(built));
    const auto types = ReadFile(FindShipped("Desktop/vantorel.xml"));
    const bool hasNewTypes = types && writer.Update(mime + "packages/vantorel.xml", *types);
    if (!writer.Error.isEmpty())
        return writer.Error;
    if (hasNewEntry || isUncovered || !NamesOwnTypes(applications + "mimeinfo.cache"))
        UpdateIndex("update-desktop-database", applications);
    if (hasNewTypes || !NamesOwnTypes(mime + "mime.cache"))
        UpdateIndex("update-mime-database", mime);
    return {};
}

std::vector<TAssociation> ListAssociations(const QStringList& extensions)
{
    const TOpeners openers;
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
        QByteArrayList programs;
        for (const QString& type : found.Types)
            programs += openers.Of(type.toUtf8()).value(0);
        found.IsOurs = programs.count(Opener()) == programs.size();
        found.Program = NameOfProgram(programs.front());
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

    const TOpeners openers;
    TMimeApps list(ReadFile(names.back()).value_or(""));
    const QByteArray before = list.Text();
    for (const auto [type, isOurs] : types.asKeyValueRange()) {
        if (!isOurs)
            LeaveToNext(list, type.toUtf8(), openers.Of(type.toUtf8()));
    }
    if (list.Text() != before)
        writer.Update(names.back(), list.Text());
    return writer.Error;
}
