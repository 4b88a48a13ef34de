#include "subtitles/SubtitleArchive.h"

#include "core/archives/RARReader.h"
#include "core/streams/ZipArchive.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "subtitles/SubtitleEncoding.h"
#include "subtitles/SubtitleTrack.h"

#include <QBuffer>
#include <QRegularExpression>

namespace {

constexpr int64_t largestEntry = 128 << 20; // the pictures of a DVD in all its languages
constexpr int mostEntries = 10'000;

class TReader {
public:
    explicit TReader(const QByteArray& bytes)
    {
        buffer.setData(bytes);
        buffer.open(QIODevice::ReadOnly);
        if (bytes.startsWith("PK"))
            zip.OpenStream(buffer);
        else
            rar.OpenBytes(bytes);
    }

    QStringList Names() const
    {
        QStringList names = zip.Count() ? zip.GetFileNames(true) : rar.GetFileList();
        std::ranges::transform(names, names.begin(), RecognizedName);
        return names;
    }

    std::optional<QByteArray> Extract(const QString& name) const
    try {
        const int index = int(Names().indexOf(name));
        return zip.Count() ? zip.Extract(index, largestEntry) : rar.ExtractFileByIndex(index, largestEntry);
    } catch (const std::runtime_error&) { // of either kind
        return {};
    }

private:
    QBuffer buffer;
    TZipArchive zip;
    TRARReader rar;
};

} // namespace

// Not "²É" or "ÝÛéÒ", as a wrong guess gives. But signs belong to East Asian letters: "「さくら」～".
static bool HasWords(QString text)
{
    static const QRegularExpression words(R"(\P{L}{0,3}[\p{Han}\p{Hangul}\p{Hiragana}\p{Katakana}ー]+\P{L}{0,3}|)"
                                          R"(\p{L}[\p{Ll}\p{Lo}\p{M}]{2,}|(?<!\p{L})\p{Lu}(?!\p{L}))");
    return std::ranges::all_of(text.remove(words), [](QChar c) { return c.unicode() < 0x80; });
}

QString RecognizedName(const QString& name)
{
    const QByteArray bytes = BytesInCodePage(name), encoding = EncodingOfSubtitle(bytes, {});
    if (TextFromBytes(bytes) != name || !ChinesePage(bytes).isEmpty()) // whose short names look Korean
        return name;
    const bool isKorean = !bytes.isValidUtf8() && IsKorean(bytes);              // some are nearly UTF-8
    const QString guess = TextInEncoding(bytes, isKorean ? "CP949" : encoding); // too short for others
    const bool isEastAsian = BytesInCodePage(u"一").size() == 2; // then most names are right as they were read
    return isEastAsian && !HasWords(guess) ? name : guess;
}

TSubtitleArchive::TSubtitleArchive(QByteArray downloaded)
    : bytes(std::move(downloaded))
    , names(TReader(bytes).Names().mid(0, mostEntries))
{
    names.removeIf([](QString name) {
        const QString file = NameInFolder(name.replace(u'\\', u'/'));
        return file.isEmpty() || file.startsWith(u"._"); // a folder, or a note that macOS adds to each file
    });
}

std::optional<QByteArray> TSubtitleArchive::Extract(const QString& name) const
{
    const auto found =
        std::ranges::find_if(names, [&](const QString& each) { return each.compare(name, Qt::CaseInsensitive) == 0; });
    return found == names.end() ? std::nullopt : TReader(bytes).Extract(names.contains(name) ? name : *found);
}
