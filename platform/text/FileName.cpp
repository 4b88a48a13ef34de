#include "platform/text/FileName.h"

#include "platform/text/CodePage.h"
#include "platform/text/Compare.h"
#include "platform/text/Files.h"

#include <QDir>
#include <QRegularExpression>
#include <QUrl>

#include <algorithm>

namespace {

// The length of the UTF-8 character at the start, 0 when there is none.
qsizetype Utf8Length(QByteArrayView bytes)
{
    const uchar lead = uchar(bytes[0]);
    const qsizetype length = lead < 0x80 ? 1
        : lead < 0xC2                    ? 0
        : lead < 0xE0                    ? 2
        : lead < 0xF0                    ? 3
        : lead < 0xF5                    ? 4
                                         : 0;
    if (length == 0 || length > bytes.size())
        return 0;
    return QUtf8StringView(bytes.data(), length).isValidUtf8() ? length : 0;
}

// How long "scheme" is in "scheme://"; 0 for anything else. One letter is a drive.
qsizetype SchemeLength(QStringView name)
{
    const qsizetype end = name.indexOf(u"://");
    if (end < 2 || !name[0].isLetter())
        return 0;
    for (const QChar character : name.first(end)) {
        if (character.unicode() > 127 || !(character.isLetterOrNumber() || QStringView(u"+-._").contains(character)))
            return 0;
    }
    return end;
}

// Where the last part of a path starts. The host of an address is no such part.
qsizetype StartOfLastPart(QStringView name)
{
    const qsizetype scheme = SchemeLength(name);
    const qsizetype slash = name.lastIndexOf(u'/');
    return scheme > 0 && slash < scheme + 3 ? name.size() : slash + 1;
}

// The dot of the extension and the end of it, both at the end of the name when there is none.
std::pair<qsizetype, qsizetype> FindExtension(QStringView name)
{
    const qsizetype start = StartOfLastPart(name);
    qsizetype end = name.size();
    if (IsWebAddress(name)) {
        for (qsizetype i = start; i < end; i++) {
            if (name[i] == u'?' || name[i] == u'#')
                end = i;
        }
    }
    const qsizetype dot = name.first(end).lastIndexOf(u'.');
    return dot > start ? std::pair(dot, end) : std::pair(end, end);
}

// Translates a path as another system writes it.
QString NativePath(QString path, const QString& folder)
{
    if (path.startsWith(u'/'))
        return QDir::cleanPath(path);
    if (path.contains(u'\\') && !FileExists(QDir::cleanPath(folder + u'/' + path)))
        path.replace(u'\\', u'/');
    if (StartsWithDrive(path))
        path = u'/' + path.sliced(2);
    if (path == u"~" || path.startsWith(u"~/"))
        path = NameFromNative(qgetenv("HOME")) + path.sliced(1);
    return QDir::cleanPath(path.startsWith(u'/') ? path : folder + u'/' + path);
}

// A French keyboard has no É and no œ, and many people leave the accents out.
QChar WithoutLatinAccents(QChar letter)
{
    while (letter.script() == QChar::Script_Latin && letter.decompositionTag() == QChar::Canonical)
        letter = letter.decomposition()[0];
    return letter;
}

} // namespace

bool StartsWithDrive(QStringView name)
{
    return name.size() >= 2 && name[1] == u':' && name[0].unicode() < 128 && name[0].isLetter()
        && (name.size() == 2 || name[2] == u'\\' || name[2] == u'/');
}

QByteArray NativeName(QStringView name)
{
    QByteArray native;
    native.reserve(name.size() + name.size() / 2);
    qsizetype plain = 0; // where the text that isn't converted yet starts
    for (qsizetype i = 0; i < name.size(); i++) {
        const char16_t unit = name[i].unicode();
        if (QChar::isHighSurrogate(unit) && i + 1 < name.size() && name[i + 1].isLowSurrogate()) {
            i++;
        } else if (unit >= 0xDC80 && unit <= 0xDCFF) {
            native += name.sliced(plain, i - plain).toUtf8();
            native += char(unit - 0xDC00);
            plain = i + 1;
        }
    }
    native += name.sliced(plain).toUtf8();
    return native;
}

QString NameFromNative(QByteArrayView native)
{
    QString name;
    name.reserve(native.size());
    while (!native.isEmpty()) {
        const uchar lead = uchar(native[0]);
        const qsizetype length = Utf8Length(native);
        if (length == 0)
            name += QChar(char16_t(0xDC00 + lead));
        else if (length == 1)
            name += QChar(char16_t(lead));
        else if (native.startsWith("\xEF\xBB\xBF"))
            name += QChar(u'\uFEFF'); // which Qt takes for a byte-order mark and drops
        else
            name += QString::fromUtf8(native.first(length));
        native = native.sliced(std::max<qsizetype>(length, 1));
    }
    return name;
}

QString ReadableNames(const QString& written)
{
    static const QRegularExpression password(QStringLiteral("(://[^/?#:\\s]*):[^/?#\\n]*@"));
    const QString text = written.contains(u'@') ? QString(written).replace(password, QStringLiteral("\\1@")) : written;
    constexpr qsizetype longest = 2000; // of a line; a message with more has no room for its buttons
    if (text.size() <= longest && text.isValidUtf16())
        return text;
    QStringList lines = text.split('\n');
    for (QString& line : lines) {
        QStringList parts = line.split('/'); // an old folder may lie in one that was named today
        for (QString& part : parts)
            part = TextFromBytes(NativeName(part));
        line = Shortened(parts.join('/'), longest);
    }
    return lines.join('\n');
}

QString WithoutCodes(QString name)
{
    static const QRegularExpression plain(
        QStringLiteral("%(?![0-9A-F]{2})|%(?=00)"), QRegularExpression::CaseInsensitiveOption);
    return NameFromNative(QByteArray::fromPercentEncoding(NativeName(name.replace(plain, QStringLiteral("%25")))));
}

QString NameFromElsewhere(const QString& name, const QString& folder)
{
    if (name.isEmpty() || IsWebAddress(name))
        return name;
    static const QRegularExpression partOfFile(QStringLiteral("^<[0-9.]+,[0-9.]+>(?=/)")); // a song of an album
    if (const qsizetype part = partOfFile.match(name).capturedLength(); part > 0)
        return name.first(part) + NameFromElsewhere(name.sliced(part), folder);

    QString path = name;
    const bool isAddress = path.startsWith(u"file:", Qt::CaseInsensitive);
    if (isAddress) {
        path = WithoutCodes(path.sliced(5));
        if (path.startsWith(u"//")) // a host, mostly an empty one
            path = path.sliced(std::max<qsizetype>(path.indexOf(u'/', 2), 2));
        if (path.startsWith(u'/') && StartsWithDrive(QStringView(path).sliced(1)))
            path = path.sliced(1);
    } else if (IsWebAddress(folder)) { // what an address says is about its own host, never about this machine
        path.replace(u'\\', u'/');
        return QUrl(folder).resolved(QUrl(path.startsWith(u'/') ? path : "./" + path)).toString(QUrl::FullyEncoded);
    }

    const QString native = NativePath(path, folder);
    if (isAddress || !path.contains(u'%') || LookAt(native))
        return native;
    // Many players write plain names as in an address, too: "a%20b.mp3".
    const QString decoded = NativePath(WithoutCodes(path), folder);
    return LookAt(decoded) ? decoded : native;
}

QString AddressOfFile(QStringView name)
{
    return "file://" + QString::fromLatin1(NativeName(name).toPercentEncoding("/"));
}

bool IsWebAddress(QStringView name)
{
    const qsizetype length = SchemeLength(name);
    return length > 0 && name.first(length).compare(u"file", Qt::CaseInsensitive) != 0;
}

QString FolderOfFile(QStringView name) { return name.first(StartOfLastPart(name)).toString(); }

QString NameInFolder(QStringView name) { return name.sliced(StartOfLastPart(name)).toString(); }

QString ExtensionOfFile(QStringView name)
{
    const auto [dot, end] = FindExtension(name);
    return name.sliced(dot, end - dot).toString();
}

QString WithExtension(QStringView name, QStringView extension)
{
    return name.first(FindExtension(name).first).toString().append(extension);
}

bool MatchesPattern(QStringView text, QStringView pattern)
{
    if (pattern == u"*.*")
        return true;
    const auto width = [&](qsizetype at) { return at + 1 < text.size() && text[at].isHighSurrogate() ? 2 : 1; };
    qsizetype i = 0, k = 0;
    qsizetype star = -1, resume = 0; // the last "*", and where in the text it gives up the rest
    while (i < text.size()) {
        if (k < pattern.size() && pattern[k] == u'*') {
            star = k++;
            resume = i;
        } else if (k < pattern.size() && pattern[k] == u'?') {
            i += width(i);
            k++;
        } else if (k < pattern.size() && text[i].toCaseFolded() == pattern[k].toCaseFolded()) {
            i++;
            k++;
        } else if (star >= 0) {
            i = ++resume;
            k = star + 1;
        } else {
            return false;
        }
    }
    while (k < pattern.size() && pattern[k] == u'*')
        k++;
    return k == pattern.size();
}

bool MatchesMask(QStringView fileName, QStringView mask)
{
    for (const QStringView pattern : mask.split(u';', Qt::SkipEmptyParts)) {
        if (!pattern.trimmed().isEmpty() && MatchesPattern(fileName, pattern.trimmed()))
            return true;
    }
    return false;
}

QString FoldedName(QStringView name) { return name.toString().normalized(QString::NormalizationForm_C).toCaseFolded(); }

QString SearchKey(QStringView text)
{
    // Arabic is often typed without its hamza and dots, and a Persian keyboard has a kaf and a yeh of its own.
    static constexpr std::pair<char16_t, char16_t> alike[] = { { u'İ', u'i' }, { u'ı', u'i' }, { u'أ', u'ا' },
        { u'إ', u'ا' }, { u'آ', u'ا' }, { u'ى', u'ي' }, { u'ی', u'ي' }, { u'ک', u'ك' }, { u'ة', u'ه' },
        { u'〜', u'~' } };
    QString key = text.toString().normalized(QString::NormalizationForm_KC); // Japanese television writes wide letters
    for (const auto& [written, typed] : alike)
        key.replace(QChar(written), QChar(typed));
    std::ranges::transform(key, key.begin(), [](QChar letter) {
        const bool isKatakana = letter >= u'ァ' && letter <= u'ヶ';
        return isKatakana ? QChar(letter.unicode() - u'ァ' + u'ぁ') : WithoutLatinAccents(WithoutGreekAccent(letter));
    });
    key = key.toCaseFolded().replace(u'œ', QStringLiteral("oe"));
    return key.replace(u'ł', u'l').replace(u'đ', u'd').replace(u'ø', u'o'); // these are no letters with an accent
}
