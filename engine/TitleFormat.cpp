#include "engine/TitleFormat.h"

#include "core/AppPaths.h"
#include "platform/text/FileName.h"

#include <QStringList>

#include <algorithm>

namespace {

// The format's own quotes become a mark. So do the signs in a value that would mean something to a function.
constexpr char16_t quoteMark = 1, firstSignMark = 2;
constexpr QStringView protectedSigns = u"',$()";

QString MarkTitleQuotes(QString format) { return format.replace(u'\'', quoteMark); }

QString Protected(QString value)
{
    for (QChar& each : value) {
        if (const qsizetype sign = protectedSigns.indexOf(each); sign >= 0)
            each = QChar(int(firstSignMark + sign));
        else if (each.unicode() < firstSignMark + protectedSigns.size())
            each = u' ';
    }
    return value;
}

QString Unprotected(QString text)
{
    for (qsizetype sign = 0; sign < protectedSigns.size(); sign++)
        text.replace(QChar(int(firstSignMark + sign)), protectedSigns[sign]);
    return text;
}

// Where the bracket at `open` is closed; -1: nowhere.
qsizetype PartnerOf(QStringView text, qsizetype open, QChar closing, bool skipsQuoted)
{
    bool isQuoted = false;
    for (qsizetype i = open, depth = 0; i < text.size(); i++) {
        if (skipsQuoted && text[i] == quoteMark)
            isQuoted = !isQuoted;
        else if (!isQuoted && text[i] == text[open])
            depth++;
        else if (!isQuoted && text[i] == closing && --depth == 0)
            return i;
    }
    return -1;
}

// ---- fields ---------------------------------------------------------------------------------------

QString FieldValue(const QString& name, const TTitleFields& fields, const TTitleFields& first);

QString Operand(const QString& text, const TTitleFields& fields, const TTitleFields& first) // ":year" is that field
{
    if (!text.startsWith(u':'))
        return text;
    const QString name = text.sliced(1), value = first ? first(name) : QString();
    return value.isEmpty() ? FieldValue(name, fields, first) : value;
}

// "x<=n)": x, where that holds.
QString Compared(const QString& condition, const TTitleFields& fields, const TTitleFields& first)
{
    for (const QChar sign : { u'<', u'>', u'=' }) {
        const qsizetype at = condition.indexOf(sign);
        if (at < 0)
            continue;
        const QString left = Operand(condition.first(at), fields, first);
        QString right = condition.sliced(at + 1).section(u')', 0, 0);
        const bool orEqual = sign != u'=' && right.startsWith(u'=');
        const int value = left.toInt(), limit = right.remove(0, orEqual).toInt();
        const bool holds = value == limit ? orEqual || sign == u'=' : sign == (value < limit ? u'<' : u'>');
        return holds ? left : QString();
    }
    return {};
}

QString FieldValue(const QString& name, const TTitleFields& fields, const TTitleFields& first)
{
    if (name.startsWith(u"cmp("))
        return Compared(name.section(u'(', 1), fields, first);
    if (name.startsWith(u"tagln("))
        return QString::number(Operand(name.section(u'(', 1).section(u')', 0, 0), fields, first).toInt());
    return fields(name);
}

QString SubstituteTitleFields(QStringView text, const TTitleFields& fields, const TTitleFields& first, bool& isFound)
{
    QString result;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (const qsizetype end = text[i] == u'[' ? PartnerOf(text, i, u']', false) : -1; end >= 0) {
            bool isFoundInside = false;
            const QString inside = SubstituteTitleFields(text.sliced(i + 1, end - i - 1), fields, first, isFoundInside);
            if (isFoundInside)
                result += inside;
            i = end;
        } else if (text[i] == u'%') {
            const qsizetype nameEnd = text.indexOf(u'%', i + 1);
            if (nameEnd < 0)
                break;
            const QString name = text.sliced(i + 1, nameEnd - i - 1).toString();
            QString value = name.isEmpty() ? QStringLiteral("%") : first ? first(name) : QString();
            if (value.isEmpty())
                value = Protected(FieldValue(name.toLower(), fields, first));
            isFound |= !name.isEmpty() && !value.isEmpty();
            result += value;
            i = nameEnd;
        } else {
            result += text[i];
        }
    }
    return result;
}

// ---- functions ------------------------------------------------------------------------------------

QString WithCapitals(QString text, bool onlyLatin)
{
    for (qsizetype i = 0; i < text.size(); i++) {
        if ((i == 0 || text[i - 1] == u' ') && (!onlyLatin || text[i].unicode() < 128))
            text[i] = text[i].toUpper();
    }
    return text;
}

QString ApplyFunction(QStringView name, const QString& argumentText)
{
    constexpr int mostDigits = 255;
    const QStringList arguments = argumentText.split(u',');
    const QString text = arguments.value(0);
    const int number = arguments.value(1).toInt();

    if (name == u"abbr") {
        const QString capitals = QString(text).removeIf([](QChar each) { return each < u'A' || each > u'Z'; });
        return arguments.size() > 1 && capitals.size() >= number ? text : capitals;
    }
    if (name == u"lower")
        return text.toLower();
    if (name == u"upper")
        return text.toUpper();
    if (name == u"num")
        return arguments.size() < 2 ? QString()
                                    : QString::asprintf("%.*d", std::clamp(number, 1, mostDigits), text.toInt());
    if (name == u"filepart") {
        const QString file = DisplayNameOfPath(text);
        return file.left(file.lastIndexOf(u'.'));
    }
    if (name == u"fileext")
        return ExtensionOfFile(text);
    if (name == u"caps")
        return WithCapitals(text.toLower(), false);
    if (name == u"caps2")
        return WithCapitals(text, true);
    if (name == u"if")
        return arguments.size() < 3 ? QString() : arguments[text.isEmpty() ? 2 : 1];
    if (name == u"if2")
        return arguments.size() < 2 ? QString() : arguments[text.isEmpty() ? 1 : 0];
    if (name == u"pad" || name == u"cut" || name == u"padcut") // none of them pads
        return text.left(std::max(number, 0));
    return argumentText;
}

QString EvaluateTitleFunctions(QStringView text)
{
    QString result;
    std::optional<QString> name; // of the function whose bracket is looked for
    bool isQuoted = false;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (text[i] == quoteMark) {
            isQuoted = !isQuoted;
        } else if (isQuoted || (!name && text[i] != u'$')) {
            result += text[i];
        } else if (!name) {
            name.emplace();
        } else if (text[i] != u'(') {
            *name += text[i];
        } else if (const qsizetype end = PartnerOf(text, i, u')', true); end >= 0) {
            result += ApplyFunction(*name, EvaluateTitleFunctions(text.sliced(i + 1, end - i - 1)));
            name.reset();
            i = end;
        }
    }
    return result;
}

} // namespace

QString FormatTitle(const QString& format, const TTitleFields& fields, const TTitleFields& first)
{
    bool isFound = false;
    return Unprotected(EvaluateTitleFunctions(SubstituteTitleFields(MarkTitleQuotes(format), fields, first, isFound)));
}
