#include "subtitles/SubtitleArchive.h"

#include "core/archives/RARReader.h"
#include "core/streams/ZipArchive.h"
#include "platform/text/CodePage.h"
#include "subtitles/SubtitleEncoding.h"
#include "subtitles/SubtitleTrack.h"

#include <QBuffer>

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

QString RecognizedName(const QString& name)
{
    const QByteArray bytes = BytesInCodePage(name), encoding = EncodingOfSubtitle(bytes, {});
    if (TextFromBytes(bytes) != name || !ChinesePage(bytes).isEmpty()) // whose short names look Korean
        return name;
    return TextInEncoding(bytes, encoding != "UTF-8" && IsKorean(bytes) ? "CP949" : encoding); // too short for others
}

TSubtitleArchive::TSubtitleArchive(QByteArray downloaded)
    : bytes(std::move(downloaded))
    , names(TReader(bytes).Names().mid(0, mostEntries))
{
    names.removeIf([](const QString& name) { return name.isEmpty() || name.endsWith(u'/') || name.endsWith(u'\\'); });
}

std::optional<QByteArray> TSubtitleArchive::Extract(const QString& name) const
{
    const auto found =
        std::ranges::find_if(names, [&](const QString& each) { return each.compare(name, Qt::CaseInsensitive) == 0; });
    return found == names.end() ? std::nullopt : TReader(bytes).Extract(names.contains(name) ? name : *found);
}
