// SSF: blocks in braces, with definitions that others refer to by name.
//
//     #early { time { start: 0:00:01; stop: +2s; }; }
//     subtitle : early { @ { Hello }; }
#include "subtitles/Converters.h"

#include "core/texts/TextRoutines.h"
#include "subtitles/SamiWriter.h"

#include <map>
#include <vector>

namespace {

struct TEntry { // a block inside a root block
    QString Name;
    QStringList Values; // "start=0:00:01"
};

struct TRoot {
    QString Name;
    std::vector<TEntry> Entries;
    QStringList References;
};

// Reads character by character with state that outlives the line, so blocks, quotes and comments
// may span several. Roots is complete only after the last ReadLine.
class TSsfReader {
public:
    void ReadLine(QStringView line)
    {
        for (qsizetype i = 0; i < line.size(); i++) {
            const QStringView two = line.sliced(i, std::min<qsizetype>(2, line.size() - i));
            if (two == u"/*") {
                commentDepth++;
                i++;
            } else if (two == u"*/") {
                commentDepth = std::max(0, commentDepth - 1);
                i++;
            } else if (commentDepth == 0) {
                ReadCharacter(line[i]);
            }
        }
        keyPending = false;
    }

    std::vector<TRoot> Roots;

private:
    bool IsRaw() const { return !open.isEmpty() && open.back() == u"@"; }

    void ReadCharacter(QChar c)
    {
        // The order of the tests matters: inside quotes even braces are text, and inside "@"
        // neither ";" nor ":" ends anything. Only the first ":" makes a key, so "start: 0:00:01"
        // keeps the colons of its time.
        if (c == u'"')
            quoted = !quoted;
        else if (quoted)
            text += c;
        else if (c == u'\t')
            return;
        else if (c == u'{')
            OpenBrace();
        else if (c == u'}')
            CloseBrace();
        else if (c == u';' && !IsRaw())
            EndValue();
        else if (c == u':' && !IsRaw() && key.isEmpty())
            keyPending = !(key = std::exchange(text, {})).isEmpty();
        else
            text += c;
    }

    void OpenBrace()
    {
        if (IsRaw()) {
            text += u'{';
            rawBraces++;
            return;
        }
        // Closing an "@" leaves this at -1, so each block starts anew.
        rawBraces = 0;
        QStringList references;
        // For "subtitle : early {" the key is the block's name, and the text after the colon lists
        // the references.
        if (!key.isEmpty()) {
            references = text.split(u' ', Qt::SkipEmptyParts);
            text = key;
        }
        const QString name = text.trimmed();
        if (open.isEmpty())
            Roots.push_back({ name, {}, references });
        else if (open.size() == 1)
            Roots.back().Entries.push_back({ name, {} });
        open << name;
        text.clear();
        key.clear();
    }

    void CloseBrace()
    {
        if (IsRaw()) {
            // In "@ { a {b} c }" the inner pair is counted and kept, and the last "}" finds 0 and
            // closes the block. The text is added before the name leaves `open`, because AddValue
            // checks the depth.
            if (rawBraces-- > 0) {
                text += u'}';
                return;
            }
            AddValue(text);
        }
        if (!open.isEmpty())
            open.removeLast();
        text.clear();
    }

    void EndValue()
    {
        if (keyPending)
            AddValue(key.trimmed() + "=" + text.trimmed());
        keyPending = false;
        text.clear();
        key.clear();
    }

    void AddValue(const QString& value)
    {
        // At depth 2 OpenBrace has already added the entry, so back() is valid.
        if (open.size() == 2) // deeper blocks only style the text
            Roots.back().Entries.back().Values << value;
    }

    QStringList open; // names of the blocks around the place that is read
    QString text;
    QString key;
    bool keyPending = false; // since the line began
    bool quoted = false;
    int commentDepth = 0;
    int rawBraces = 0; // inside a text
};

// "0:00:05.250", "90", "2m", or from `base` on: "+2s".
int64_t ReadSsfTime(QStringView text, int64_t base)
{
    text = text.trimmed();
    const bool back = text.startsWith(u'-');
    const bool relative = back || text.startsWith(u'+');

    // Caps each step, so a long row of digits can't overflow.
    constexpr int64_t limit = 2'000'000'000;
    int64_t value = 0, time = 0;
    bool hasUnit = false;
    for (const QChar character : text) {
        const char16_t c = character.toLower().unicode();
        if (c >= '0' && c <= '9') {
            value = std::min(value * 10 + (c - '0'), limit);
        } else if (c == ':') {
            // Each colon makes the sum 60 times larger, ready for the next field: "1:02:03" goes
            // through 60 and 3720 s to 3723000 ms. A dot turns the sum into ms, so "0:00:05.250"
            // is 5000 + 250.
            time = std::min(time * 60 + value * 60, limit);
            value = 0;
        } else if (c == '.') {
            hasUnit = true;
            time = std::min((value + time) * 1000, limit);
            value = 0;
        } else if (c == 'h' || c == 'm' || c == 's') {
            hasUnit = true;
            time = value * (c == 'h' ? 3'600'000 : c == 'm' ? 60'000 : 1000);
            value = 0;
            break;
        }
    }
    time = hasUnit ? time + value : (time + value) * 1000;
    return std::min(relative ? base + (back ? -time : time) : time, limit);
}

QString TextOf(const TEntry& entry)
{
    QString text;
    // Needs a name because `rest` points into it. "Hi [b]all" becomes "Hi all", but a "[" that is
    // never closed stays with the text after it.
    const QString source = entry.Values.join(QString());
    for (QStringView rest = source; !rest.isEmpty();) { // "[style]" goes
        const qsizetype start = rest.indexOf(u'[');
        const qsizetype end = start < 0 ? -1 : rest.indexOf(u']', start);
        text += end < 0 ? rest : rest.first(start);
        rest = end < 0 ? QStringView() : rest.sliced(end + 1);
    }
    // Breaks are put in after the escaping, so that their own brackets stay.
    return EscapeBrackets(text.remove(u'{').remove(u'}')).replace("\\n", "<BR>");
}

} // namespace

TSamiLines ConvertSsfToSami(TTextLines source, const QString& className)
{
    TSsfReader reader;
    for (size_t i = 0; i < source.size() && (i <= 101 || !reader.Roots.empty()); i++)
        reader.ReadLine(source[i]);

    TSamiWriter sami(className);
    // Both last from root to root: an entry that sets only one leaves the other as it was.
    int64_t start = 0, stop = 0;
    const auto readTime = [&](const TEntry& entry) {
        for (const QString& value : entry.Values) {
            if (value.startsWith("start="))
                start = ReadSsfTime(QStringView(value).sliced(6), start);
            else if (value.startsWith("stop="))
                stop = ReadSsfTime(QStringView(value).sliced(5), stop);
        }
    };
    // The pointers stay valid because reader.Roots no longer grows.
    std::map<QString, const TRoot*> definitions;
    for (const TRoot& root : reader.Roots) {
        for (const QString& name : root.References) {
            // References lack the "#" that the definition's name has. Their times are read before
            // the root's own entries, which can therefore replace them.
            if (const auto found = definitions.find("#" + name); found != definitions.end()) {
                for (const TEntry& entry : found->second->Entries) {
                    if (entry.Name == "time")
                        readTime(entry);
                }
            }
        }
        for (const TEntry& entry : root.Entries) {
            // Each caption adds two lines, so the numbers run 1, 3, 5: where it begins in the
            // output.
            const size_t caption = size_t(sami.Lines.size()) + 1;
            if (entry.Name == "time")
                readTime(entry);
            else if (entry.Name == "@" && start < stop)
                sami.AddTimedCaption(start, stop, TextOf(entry), caption);
            else if (entry.Name == "@")
                sami.AddOpenCaption(start, TextOf(entry), caption);
        }
        // Added last, so a root can refer only to earlier ones; of equal names the first stays.
        definitions.try_emplace(root.Name, &root);
    }
    return sami.Lines;
}
