#include "app/start/CommandLine.h"

#include "core/Extensions.h"
#include "core/settings/IniFile.h"
#include "core/texts/LanguageFile.h"
#include "core/texts/MessageTable.h"
#include "core/texts/TextRoutines.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/FindNames.h"

#include <QLocale>

#include <algorithm>
#include <cstdio>
#include <functional>

namespace {

constexpr TMessage ignoredWord { "IgnoredWordMsg", "그런 파일이나 스위치, 값이 없어 무시합니다: %s" };
constexpr QChar subtitleMark(3); // some programs hand a film over with its subtitles behind this

struct TSwitch {
    const char* Word;
    void (*Take)(TCommandLine& line, const QString& value, const QString& folder);
    bool HasValue = false;
    bool (*IsSet)(const TCommandLine& line);
    QString (*Value)(const TCommandLine& line) = nullptr;
    bool (*Fits)(const QString& value, const QString& folder) = nullptr;
};

bool IsThere(const QString& name)
{
    if (name.startsWith(u'<')) // a part of a file; other names are absolute
        return IsThere(name.sliced(name.indexOf(u'>') + 1));
    return name.contains(u"://") || name.startsWith(u"//") || LookAt(name) || FindNames({ name }) != QStringList(name);
}

template <auto Member, auto value> constexpr TSwitch Word(const char* word)
{
    return { word, [](TCommandLine& line, const QString&, const QString&) { line.*Member = value; }, false,
        [](const TCommandLine& line) { return line.*Member == value; } };
}

template <TCommandLine::TChannels channel> constexpr TSwitch Channel(const char* word)
{
    return { word, [](TCommandLine& line, const QString&, const QString&) { line.Channels |= channel; }, false,
        [](const TCommandLine& line) { return (line.Channels & channel) != 0; } };
}

using Line = TCommandLine;
constexpr TSwitch switches[] = {
    { "/SUB",
        [](Line& line, const QString& value, const QString& folder) {
            line.SubtitleFile = NameFromElsewhere(value, folder);
        },
        true, [](const Line& line) { return !line.SubtitleFile.isEmpty(); },
        [](const Line& line) { return line.SubtitleFile; },
        [](const QString& value, const QString& folder) { return IsThere(NameFromElsewhere(value, folder)); } },
    { "/START",
        [](Line& line, const QString& value, const QString&) {
            line.Start = std::max(ParseInteger(value).value_or(0), 0) * millisecond;
        },
        true, [](const Line& line) { return line.Start > 0; },
        [](const Line& line) { return QString::number(line.Start / millisecond); },
        [](const QString& value, const QString&) { return ParseInteger(value).has_value(); } },
    { "/SKININI", [](Line& line, const QString& value, const QString&) { line.SkinIni = value; }, true,
        [](const Line& line) { return !line.SkinIni.isEmpty(); }, [](const Line& line) { return line.SkinIni; } },
    Word<&Line::OnlyAdds, true>("/ADD"),
    Word<&Line::IsFullScreen, true>("/FULLSCREEN"),
    Word<&Line::OnDesktop, true>("/DESKTOP"),
    Word<&Line::DeletesUpdate, true>("__DEL_UPDATE"),
    Channel<Line::Left>("/CH:LEFT"),
    Channel<Line::Right>("/CH:RIGHT"),
    Channel<Line::All>("/CH:ALL"),
    Word<&Line::Source, Line::Dvd>("/DVD"),
    Word<&Line::Source, Line::Disc>("/CD"),
    Word<&Line::Source, Line::Device>("/WDM"),
    Word<&Line::Source, Line::DefaultDevice>("/DEFWDM"),
    Word<&Line::Source, Line::AnalogDevice>("/ANALWDM"),
    Word<&Line::Source, Line::HdtvDevice>("/HDTVWDM"),
    Word<&Line::Asks, Line::Usage>("--HELP"),
    Word<&Line::Asks, Line::Usage>("-H"),
    Word<&Line::Asks, Line::Version>("--VERSION"),
    Word<&Line::AtEnd, Line::Exit>("/CLOSE"),
    Word<&Line::AtEnd, Line::PowerOff>("/SHUTDOWN"),
};

const TSwitch* FindSwitch(const QString& argument)
{
    const QString word = argument.trimmed().toUpper();
    for (const TSwitch& each : switches) {
        if (word == QLatin1String(each.Word))
            return LookAt(argument) ? nullptr : &each;
    }
    return nullptr;
}

// Words that the toolkit takes out of the line when it starts, with one dash or two. A session that is restored starts
// the player with "-session".
constexpr QByteArrayView toolkitWords[] = { "-dograb", "-nograb", "-qdebug", "-qdevel", "-reverse", "-testability",
    "-widgetcount" };
constexpr QByteArrayView toolkitValues[] = { "-display", "-geometry", "-icon", "-name", "-platform",
    "-platformpluginpath", "-platformtheme", "-plugin", "-qmljsdebugger", "-qwindowgeometry", "-qwindowicon",
    "-qwindowtitle", "-session", "-style", "-stylesheet", "-title", "-visual" };

// The others load modules, styles and pictures, from where a line says: "vantorel *" may be said in any folder.
constexpr QByteArrayView harmlessWords[] = { "-dograb", "-nograb", "-qdebug", "-qdevel", "-reverse", "-widgetcount",
    "-display", "-geometry", "-name", "-qwindowgeometry", "-qwindowtitle", "-session", "-title", "-visual" };

QByteArrayView WithOneDash(QByteArrayView argument) { return argument.sliced(argument.startsWith("--") ? 1 : 0); }

// How many arguments, from this one on, are the toolkit's.
qsizetype ToolkitTakes(const QByteArray& argument)
{
    const QByteArrayView said = WithOneDash(argument);
    qsizetype count = std::ranges::count(toolkitWords, said) + 2 * std::ranges::count(toolkitValues, said);
    for (const QByteArrayView word : { "-style=", "-stylesheet=", "-qmljsdebugger=" })
        count += said.startsWith(word);
    return count && LookAt(NameFromNative(argument)) ? 0 : count;
}

TCommandLine ParseLine(const QList<QByteArray>& arguments, const QString& folder, QStringList* ignored)
{
    TCommandLine line;
    for (qsizetype i = 0; i < arguments.size(); i++) {
        if (const qsizetype taken = ToolkitTakes(arguments[i])) {
            i += taken - 1;
            continue;
        }
        const QString argument = NameFromNative(arguments[i]);
        if (argument.trimmed().isEmpty())
            continue;
        if (const TSwitch* found = FindSwitch(argument)) {
            const QString value = found->HasValue ? NameFromNative(arguments.value(++i)) : QString();
            if (i < arguments.size())
                found->Take(line, value, folder);
            if (ignored && (i >= arguments.size() || (found->Fits && !found->Fits(value, folder))))
                *ignored += (argument + ' ' + value).trimmed();
            continue;
        }
        const qsizetype mark = argument.indexOf(subtitleMark);
        const bool isPair = mark > 0 && !LookAt(argument);
        if (isPair)
            line.SubtitleFile = NameFromElsewhere(argument.sliced(mark + 1), folder);
        const bool isInput = argument == '-' && !LookAt(argument);
        const QString name =
            isInput ? QString("/dev/stdin") : NameFromElsewhere(isPair ? argument.first(mark) : argument, folder);
        (IsSkinFile(name) ? line.Skins : line.Names) += name;
        if (ignored && !IsThere(name))
            *ignored += argument;
    }
    return line;
}

} // namespace

TCommandLine TCommandLine::Parse(const QList<QByteArray>& arguments, const QString& folder)
{
    return ParseLine(arguments, folder, nullptr);
}

bool TCommandLine::OpensNothing() const
{
    return Names.isEmpty() && Skins.isEmpty() && SubtitleFile.isEmpty() && Source == Files;
}

bool TCommandLine::ReadsPipe() const { return std::ranges::any_of(Names, IsOwnPipe); }

bool TCommandLine::NamesOnlyMissing() const { return !Names.isEmpty() && std::ranges::none_of(Names, IsThere); }

QList<QByteArray> TCommandLine::ForToolkit(const QList<QByteArray>& arguments)
{
    QList<QByteArray> passedOn;
    for (qsizetype i = 0, taken = 0; i < arguments.size(); i += std::max<qsizetype>(taken, 1)) {
        taken = ToolkitTakes(arguments[i]);
        if (taken && std::ranges::count(harmlessWords, WithOneDash(arguments[i])))
            passedOn += arguments.mid(i, taken);
    }
    return passedOn;
}

// The language of the windows may not be loaded yet.
void TellIgnoredWords(const QList<QByteArray>& arguments, const QString& folder)
{
    QStringList ignored;
    ParseLine(arguments, folder, &ignored);
    if (ignored.isEmpty())
        return;
    const QString text = TIniFile(LanguageFileFor()).ReadString(u"InternalMessage", ignoredWord.Key(), ignoredWord);
    for (const QString& word : std::as_const(ignored))
        std::fprintf(stderr, "%s\n", qPrintable(FillPlaceholders(text, { word })));
}

QString TCommandLine::UsageText()
{
    constexpr int widestSwitch = 38;
    const QString page = FindShipped(QLocale().language() == QLocale::Korean ? "Help/using.ko.md" : "Help/using.md");
    const QString help = QString::fromUtf8(ReadFile(page).value_or(""));
    QString text;
    for (const QString& line : help.mid(help.indexOf("`vantorel [")).section("\n## ", 0, 0).remove('`').split('\n')) {
        const QStringList cells = line.split('|');
        if (cells.size() < 3)
            text += line + '\n';
        else if (!line.startsWith(u"|---") && !cells[2].trimmed().isEmpty())
            text += "  " + cells[1].trimmed().leftJustified(widestSwitch) + cells[2].trimmed() + '\n';
    }
    return text.trimmed();
}

QList<QByteArray> TCommandLine::Arguments() const
{
    QList<QByteArray> arguments;
    for (const TSwitch& each : switches) {
        if (!each.IsSet(*this))
            continue;
        arguments += each.Word;
        if (each.HasValue)
            arguments += NativeName(each.Value(*this));
    }
    for (const QString& name : Skins + Names)
        arguments += NativeName(name);
    return arguments;
}
