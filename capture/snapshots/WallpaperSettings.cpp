/*
 * Reads and writes the wallpaper settings of several desktops: TGsettings and TXfconf run command
 * line programs, TPlasma sends scripts over D-Bus. `OfDesktop` picks one by the environment.
 * Callers first `Read`, then pass the result to `With` to get the new values, and give either the
 * new or the old ones to `Write`. What a TWallpaper holds is in the form of the class that read
 * it, so it fits only the same kind of desktop again.
 */
#include "capture/snapshots/WallpaperSettings.h"

#include "platform/text/FileName.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QUrl>

namespace {

// For a single program run or bus call; an operation that makes several can take longer.
constexpr int patience = 10'000; // ms

// What it prints; nothing: it has failed. No shell reads the arguments.
std::optional<QString> Run(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    // A program that couldn't be started also ends up here. An empty output is still a success,
    // which `Write` relies on, as setting a value needn't print anything.
    if (!process.waitForFinished(patience) || process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        return {};
    return QString::fromUtf8(process.readAllStandardOutput()).trimmed();
}

// ---- GNOME and its relatives ----------------------------------------------------------------------

class TGsettings : public TWallpaperSettings {
public:
    enum TNaming { ByAddress, ByFileName };
    TGsettings(const char* schema, const char* key, TNaming naming)
        : schema(schema)
        , key(key)
        , naming(naming)
    {
    }

    std::optional<TWallpaper> Read() const override
    {
        // The values stay as gsettings prints them, texts in quotes, and `Write` gives them back
        // in that form.
        const auto picture = Ask("get", { key }), style = Ask("get", { "picture-options" });
        if (!picture || !style)
            return {};
        // A schema without the dark key yields an empty text, and `Write` then leaves that key
        // alone.
        return TWallpaper { *picture, Ask("get", { darkKey }).value_or(QString()), *style };
    }

    TWallpaper With(const QString& fileName, BackgroundStyle style, TWallpaper) const override
    {
        // Indexed by BackgroundStyle, so the order has to follow that enumeration, here and in the
        // other classes.
        constexpr const char* styles[] = { "centered", "wallpaper", "stretched" };
        QString name = naming == ByAddress ? AddressOfFile(fileName) : fileName;
        // Backslashes are doubled before quotes are escaped; the other way round the backslashes
        // added for the quotes would be doubled too. A file it's.bmp becomes 'it\'s.bmp'.
        name = '\'' + name.replace('\\', "\\\\").replace('\'', "\\'") + '\'';
        return { name, name, styles[int(style)] };
    }

    // Some have no dark picture.
    bool Write(const TWallpaper& wallpaper) const override
    {
        // The result is ignored, because a desktop without this key can still take the picture.
        if (!wallpaper.DarkPicture.isEmpty())
            Ask("set", { darkKey, wallpaper.DarkPicture });
        // The style goes first, and if it is refused the picture isn't touched.
        return Ask("set", { "picture-options", wallpaper.Style }) && Ask("set", { key, wallpaper.Picture });
    }

private:
    static constexpr auto darkKey = "picture-uri-dark";

    std::optional<QString> Ask(const QString& verb, const QStringList& arguments) const
    {
        return Run("gsettings", QStringList { verb, schema } + arguments);
    }

    const QString schema, key;
    const TNaming naming;
};

// ---- Xfce -----------------------------------------------------------------------------------------

// Each monitor and workspace has properties of its own. What isn't set is null.
class TXfconf : public TWallpaperSettings {
public:
    std::optional<TWallpaper> Read() const override
    {
        const auto listed = Ask({ "-l" });
        if (!listed)
            return {};
        QJsonObject values;
        // The list has the properties of the whole channel. Only those for pictures are kept, each
        // with its style beside it: /backdrop/a/last-image brings /backdrop/a/image-style, set or
        // not.
        for (const QString& name : listed->split('\n')) {
            if (!name.startsWith(u"/backdrop/") || !name.endsWith(picture))
                continue;
            for (const QString& each : { name, StyleOf(name) }) {
                const auto value = Ask({ "-p", each });
                values.insert(each, value ? QJsonValue(*value) : QJsonValue());
            }
        }
        // All properties travel as one JSON object in `Picture`; the other two fields stay empty.
        return TWallpaper { QString::fromUtf8(QJsonDocument(values).toJson(QJsonDocument::Compact)), {}, {} };
    }

    TWallpaper With(const QString& fileName, BackgroundStyle style, TWallpaper old) const override
    {
        constexpr const char* styles[] = { "1", "2", "3" };
        QJsonObject values = QJsonDocument::fromJson(old.Picture.toUtf8()).object();
        // The names found by `Read` stay and each value is replaced, including null ones, so every
        // listed monitor and workspace gets the picture.
        for (auto value = values.begin(); value != values.end(); ++value)
            *value = value.key().endsWith(picture) ? fileName : QString(styles[int(style)]);
        old.Picture = QString::fromUtf8(QJsonDocument(values).toJson(QJsonDocument::Compact));
        return old;
    }

    bool Write(const TWallpaper& wallpaper) const override
    {
        const QJsonObject values = QJsonDocument::fromJson(wallpaper.Picture.toUtf8()).object();
        // With no properties nothing would be set, so this counts as a failure and the caller can
        // try another way.
        bool isDone = !values.isEmpty();
        for (auto value = values.begin(); value != values.end(); ++value) {
            const QString type = value.key().endsWith(picture) ? "string" : "int";
            // Null means that the property wasn't set before, so it is reset rather than written.
            // The others are created with their type if they are missing. A failure doesn't stop
            // the loop, so the remaining monitors still get theirs.
            isDone &= bool(value->isNull() ? Ask({ "-p", value.key(), "-r" })
                                           : Ask({ "-p", value.key(), "-n", "-t", type, "-s", value->toString() }));
        }
        return isDone;
    }

private:
    static constexpr QStringView picture = u"/last-image";
    static QString StyleOf(const QString& name) { return name.chopped(picture.size()) + "/image-style"; }

    static std::optional<QString> Ask(const QStringList& arguments)
    {
        return Run("xfconf-query", QStringList { "-c", "xfce4-desktop" } + arguments);
    }
};

// ---- KDE ------------------------------------------------------------------------------------------

// https://develop.kde.org/docs/plasma/scripting/api/
class TPlasma : public TWallpaperSettings {
public:
    std::optional<TWallpaper> Read() const override
    {
        const auto all = Ask(R"(print(JSON.stringify(desktops().map(function(desktop) {
            desktop.currentConfigGroup = ["Wallpaper", "org.kde.image", "General"];
            return { id: desktop.id, plugin: desktop.wallpaperPlugin, image: desktop.readConfig("Image", ""),
                mode: desktop.readConfig("FillMode", "2") };
        }))))");
        // The script prints an array with one entry for each desktop; any other answer is taken as
        // a failure.
        if (!all || !QJsonDocument::fromJson(all->toUtf8()).isArray())
            return {};
        return TWallpaper { *all, {}, {} };
    }

    TWallpaper With(const QString& fileName, BackgroundStyle style, TWallpaper old) const override
    {
        constexpr const char* modes[] = { "6", "3", "0" };
        QJsonArray all;
        // Only the ids come from the old value. The plug-in is set as well, since a desktop may
        // have been showing something other than a picture.
        for (const QJsonValue& desktop : QJsonDocument::fromJson(old.Picture.toUtf8()).array())
            all.append(QJsonObject { { "id", desktop["id"] }, { "plugin", "org.kde.image" },
                { "image", AddressOfFile(fileName) }, { "mode", modes[int(style)] } });
        old.Picture = QString::fromUtf8(QJsonDocument(all).toJson(QJsonDocument::Compact));
        return old;
    }

    // A picture that comes again under its name is only read again after another one.
    bool Write(const TWallpaper& wallpaper) const override
    {
        // Two scripts, one after the other: the first empties the entry where the same address is
        // already set, the second writes the new values. The second isn't sent if the first got no
        // answer.
        return OnEachDesktop(wallpaper, R"(if (desktop.readConfig("Image", "") == wanted.image)
                desktop.writeConfig("Image", "");)")
            && OnEachDesktop(wallpaper, R"(desktop.wallpaperPlugin = wanted.plugin;
                desktop.writeConfig("FillMode", wanted.mode);
                desktop.writeConfig("Image", wanted.image);)");
    }

private:
    // The script gets names only percent-encoded, as a text that can't end early.
    static bool OnEachDesktop(const TWallpaper& wallpaper, const QString& action)
    {
        // The encoding leaves only ASCII letters, digits, a few marks and percent signs, so no
        // quote or backslash from a file name reaches the script, and Latin-1 is enough to hold
        // it.
        const QString all = QString::fromLatin1(QUrl::toPercentEncoding(wallpaper.Picture));
        // Entries are matched by id, so a desktop that has been removed since the reading is
        // passed over and a new one keeps its own picture.
        return bool(Ask("var all = JSON.parse(decodeURIComponent(\"" + all + R"("));
            desktops().forEach(function(desktop) {
                desktop.currentConfigGroup = ["Wallpaper", "org.kde.image", "General"];
                all.filter(function(each) { return each.id == desktop.id; }).forEach(function(wanted) {)"
            + action + "}); });"));
    }

    static std::optional<QString> Ask(const QString& script)
    {
        // Each call opens a connection of its own under this name and closes it again. The lock in
        // Wallpaper.cpp keeps two workers from using the name at once.
        const QString name = QStringLiteral("wallpaper");
        QDBusMessage request = QDBusMessage::createMethodCall(
            "org.kde.plasmashell", "/PlasmaShell", "org.kde.PlasmaShell", "evaluateScript");
        request << script;
        const QDBusMessage answer =
            QDBusConnection::connectToBus(QDBusConnection::SessionBus, name).call(request, QDBus::Block, patience);
        QDBusConnection::disconnectFromBus(name);
        // Errors and timeouts arrive as messages of another type.
        if (answer.type() != QDBusMessage::ReplyMessage)
            return {};
        // A script that prints nothing gives an empty text, which still counts as success in
        // `OnEachDesktop`.
        return answer.arguments().value(0).toString().trimmed();
    }
};

} // namespace

const TWallpaperSettings* TWallpaperSettings::OfDesktop()
{
    // Static, so the returned pointer stays valid after the call.
    static const TGsettings gnome("org.gnome.desktop.background", "picture-uri", TGsettings::ByAddress),
        cinnamon("org.cinnamon.desktop.background", "picture-uri", TGsettings::ByAddress),
        mate("org.mate.background", "picture-filename", TGsettings::ByFileName);
    static const TXfconf xfce;
    static const TPlasma plasma;
    const struct {
        QStringView Names;
        const TWallpaperSettings& Settings;
    } desktops[] = { { u"GNOME*;Unity;Budgie;Pantheon", gnome }, { u"X-Cinnamon;Cinnamon", cinnamon },
        { u"MATE", mate }, { u"XFCE", xfce }, { u"KDE", plasma } };
    // The variable can list several names, and the first that is known decides: with
    // "ubuntu:GNOME" the first part fits no entry and the second chooses `gnome`.
    for (const QString& name : qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(u':')) {
        for (const auto& each : desktops) {
            if (MatchesMask(name, each.Names))
                return &each.Settings;
        }
    }
    // An unknown desktop. `SetWallpaper` then turns to the root window.
    return nullptr;
}
