#include "platform/text/CodePage.h"

#include <QByteArrayList>
#include <QStringConverter>

#include <algorithm>
#include <cerrno>
#include <iconv.h>
#include <mutex>

namespace {

std::mutex codePageLock;
QByteArray codePage = "CP949"; // guarded by codePageLock

class Converter {
public:
    Converter(const char* to, const char* from)
        : handle(iconv_open(to, from))
    {
    }
    ~Converter()
    {
        if (Works())
            iconv_close(handle);
    }
    Converter(const Converter&) = delete;
    Converter& operator=(const Converter&) = delete;

    bool Works() const { return handle != iconv_t(-1); }

    // In place of what can't be converted stands `substitute`; `length` says how many bytes that character takes.
    QByteArray Convert(QByteArrayView in, QByteArrayView substitute, size_t (*length)(const char* from, size_t left))
    {
        QByteArray out(in.size() * 2 + 16, Qt::Uninitialized);
        size_t used = 0;
        char* from = const_cast<char*>(in.data());
        size_t left = size_t(in.size());
        for (bool flushed = false; !flushed;) {
            char* to = out.data() + used;
            size_t room = size_t(out.size()) - used;
            flushed = left == 0; // the last call lets a code page with states return to its first one
            const size_t result =
                flushed ? iconv(handle, nullptr, nullptr, &to, &room) : iconv(handle, &from, &left, &to, &room);
            const int error = errno;
            used = size_t(out.size()) - room;
            if (result != size_t(-1))
                continue;
            if (error == E2BIG) {
                flushed = false;
                out.resize(out.size() * 2);
                continue;
            }
            if (left == 0)
                break;
            const size_t skipped = length(from, left);
            from += skipped;
            left -= skipped;
            if (size_t(out.size()) - used < size_t(substitute.size()))
                out.resize(out.size() * 2);
            std::copy(substitute.begin(), substitute.end(), out.data() + used);
            used += size_t(substitute.size());
        }
        out.truncate(qsizetype(used));
        return out;
    }

private:
    iconv_t handle;
};

// Read in the page of another script, an accent gives one of that script's letters. But it stands beside a Latin one,
// where those follow each other.
bool HasAccents(QStringView western)
{
    const auto isPlain = [&](qsizetype at) {
        return at >= 0 && at < western.size() && western[at].unicode() < 0x80 && western[at].isLetter();
    };
    qsizetype accents = 0, others = 0;
    for (qsizetype i = 0; i < western.size(); i++) {
        if (western[i].unicode() < 0x80 || !western[i].isLetter())
            continue;
        const bool isElided = i > 0 && QStringView(u"'’").contains(western[i - 1]); // "C'è"
        // A Hebrew or Arabic "and" stands without a blank before "Rihanna".
        const bool isFirst = isPlain(i + 1) && (western[i].isUpper() || western[i + 1].isLower());
        (isPlain(i - 1 - isElided) || isFirst ? accents : others)++;
    }
    return accents > others;
}

} // namespace

QByteArray ProcessCodePage()
{
    std::lock_guard hold(codePageLock);
    return codePage;
}

void SetProcessCodePage(const QByteArray& iconvName)
{
    std::lock_guard hold(codePageLock);
    codePage = iconvName;
}

QByteArray CodePageByNumber(int number)
{
    const QByteArray name = number == 65001  ? QByteArray("UTF-8")
        : number == 51949                    ? QByteArray("EUC-KR")
        : number == 20932                    ? QByteArray("EUC-JP")
        : number == 54936                    ? QByteArray("GB18030")
        : number >= 28591 && number <= 28605 ? "ISO-8859-" + QByteArray::number(number - 28590)
                                             : "CP" + QByteArray::number(number);
    return Converter("UTF-16LE", name.constData()).Works() ? name : QByteArray();
}

bool IsUtf8(QByteArrayView bytes) { return QUtf8StringView(bytes.data(), bytes.size()).isValidUtf8(); }

bool IsMostlyUtf8(QByteArrayView bytes)
{
    qsizetype strays = 0, others = 0;
    for (const QChar character : QString::fromUtf8(bytes)) {
        if (character == QChar::ReplacementCharacter)
            strays++;
        else if (character.unicode() > 0x7F && !character.isLowSurrogate())
            others++;
    }
    return strays == 0 || others > strays;
}

QByteArray ChinesePage(QByteArrayView bytes)
{
    const QByteArray own = ProcessCodePage();
    if (own != "CP936" && own != "CP950")
        return {};
    // Both pages begin with their signs and their frequent letters.
    qsizetype letters = 0, rareSimplified = 0, rareTraditional = 0;
    for (qsizetype i = 0; i + 1 < bytes.size(); i++) {
        const uchar lead = uchar(bytes[i]), trail = uchar(bytes[i + 1]);
        if (lead < 0x80)
            continue;
        i++;
        letters++;
        rareSimplified += lead < 0xA1 || (lead >= 0xAA && lead <= 0xAF) || lead > 0xD7 || trail < 0xA1;
        rareTraditional += lead < 0xA1 || lead > 0xC6 || trail < 0x40 || (trail > 0x7E && trail < 0xA1);
    }
    const QByteArray page = rareTraditional > 4 * rareSimplified ? "CP936"
        : rareSimplified > 4 * rareTraditional                   ? "CP950"
                                                                 : own;
    return 2 * (page == "CP936" ? rareSimplified : rareTraditional) < letters ? page : QByteArray();
}

// Western text in another country's code page gives letters by chance, but also bytes that fit nowhere. Text that is
// merely damaged has few of those.
QString TextFromBytes(QByteArrayView bytes)
{
    static const QByteArrayList withoutPairs { "CP1251", "CP1253", "CP1255", "CP1256", "CP874" };
    if (IsUtf8(bytes))
        return QString::fromUtf8(bytes);
    if (withoutPairs.contains(ProcessCodePage())) { // there nearly every byte is a letter
        if (const QString western = TextFromCodePage(bytes, "CP1252"); HasAccents(western))
            return western;
    }
    const QByteArray chinese = ChinesePage(bytes);
    const QString text = TextFromCodePage(bytes, chinese.isEmpty() ? ProcessCodePage() : chinese);
    const auto isStray = [](QChar c) {
        return c == QChar::ReplacementCharacter || c.category() == QChar::Other_PrivateUse;
    };
    const auto strays = std::ranges::count_if(text, isStray);
    const auto others = std::ranges::count_if(text, [](QChar c) { return c.unicode() > 0x7F; }) - strays;
    return strays > 0 && strays >= others ? TextFromCodePage(bytes, "CP1252") : text;
}

QString Shortened(const QString& text, qsizetype most)
{
    if (text.size() <= most)
        return text;
    return text.first(text[most - 1].isHighSurrogate() ? most - 1 : most);
}

QString TextFromFile(QByteArrayView bytes)
{
    if (bytes.startsWith("\xEF\xBB\xBF"))
        return QString::fromUtf8(bytes.sliced(3));
    if (bytes.startsWith("\xFF\xFE"))
        return QStringDecoder(QStringDecoder::Utf16LE).decode(bytes.sliced(2));
    if (bytes.startsWith("\xFE\xFF"))
        return QStringDecoder(QStringDecoder::Utf16BE).decode(bytes.sliced(2));
    return TextFromBytes(bytes);
}

QString TextFromCodePage(QByteArrayView bytes, const QByteArray& iconvName)
{
    Converter converter("UTF-16LE", iconvName.constData());
    if (!converter.Works())
        return QString::fromLatin1(bytes);
    const QByteArray units = converter.Convert(bytes, "\xFD\xFF", [](const char*, size_t) { return size_t(1); });
    return QString(reinterpret_cast<const QChar*>(units.constData()), units.size() / 2);
}

QByteArray BytesInCodePage(QStringView text, const QByteArray& iconvName)
{
    Converter converter(iconvName.constData(), "UTF-16LE");
    if (!converter.Works())
        return text.toLatin1();
    const QByteArrayView units(reinterpret_cast<const char*>(text.data()), text.size() * 2);
    return converter.Convert(units, "?", [](const char* from, size_t left) {
        const bool pair = left >= 4 && (from[1] & 0xFC) == 0xD8 && (from[3] & 0xFC) == 0xDC;
        return size_t(pair ? 4 : 2);
    });
}
