#include "subtitles/SubtitleArchive.h"

#include "core/streams/UnZipManager.h"
#include "platform/text/CodePage.h"
#include "subtitles/SmiAnalysis.h"

#include <QBuffer>

#include <archive.h>
#include <archive_entry.h>

namespace {

constexpr int64_t largestEntry = 128 << 20; // the pictures of a DVD in all its languages
constexpr int mostEntries = 10'000;

// Old archives don't name their code page, and their names were read in ours. Korean ones are known as subtitles are.
QString Recognized(const QString& name)
{
    const QByteArray bytes = BytesInCodePage(name);
    return TextFromBytes(bytes) == name ? DecodeSubtitleText(bytes, ProcessCodePage()) : name;
}

class TZipReader {
public:
    explicit TZipReader(const QByteArray& bytes)
    {
        buffer.setData(bytes);
        buffer.open(QIODevice::ReadOnly);
        zip.OpenStream(buffer);
    }

    QStringList Names() const
    {
        QStringList names = zip.GetFileNames(true);
        std::ranges::transform(names, names.begin(), Recognized);
        return names;
    }

    std::optional<QByteArray> Extract(const QString& name) const
    {
        try {
            return zip.Extract(int(Names().indexOf(name)), largestEntry);
        } catch (const EZipError&) {
            return {};
        }
    }

private:
    QBuffer buffer;
    TUnZipManager zip;
};

class TRARReader {
public:
    explicit TRARReader(const QByteArray& bytes)
    {
        archive_read_support_format_rar(reader.get());
        archive_read_support_format_rar5(reader.get());
        isOpen = archive_read_open_memory(reader.get(), bytes.data(), size_t(bytes.size())) == ARCHIVE_OK;
    }

    QStringList Names()
    {
        QStringList names;
        while (const auto name = NextFile())
            names << *name;
        return names;
    }

    std::optional<QByteArray> Extract(const QString& wanted)
    {
        while (const auto name = NextFile()) {
            if (*name != wanted)
                continue;
            QByteArray data;
            char block[1 << 16];
            la_ssize_t size;
            while ((size = archive_read_data(reader.get(), block, sizeof block)) > 0 && data.size() < largestEntry)
                data.append(block, qsizetype(size));
            return size == 0 ? std::optional(data) : std::nullopt;
        }
        return {};
    }

private:
    std::optional<QString> NextFile()
    {
        archive_entry* entry = nullptr;
        while (isOpen && seen++ < mostEntries) {
            if (const int result = archive_read_next_header(reader.get(), &entry);
                result != ARCHIVE_OK && result != ARCHIVE_WARN)
                break;
            const char* name = archive_entry_pathname(entry);
            if (archive_entry_filetype(entry) == AE_IFREG)
                return Recognized(TextFromBytes(name ? name : archive_entry_pathname_utf8(entry)));
        }
        return {};
    }

    const std::unique_ptr<archive, int (*)(archive*)> reader { archive_read_new(), archive_read_free };
    bool isOpen = false;
    int seen = 0;
};

} // namespace

TSubtitleArchive::TSubtitleArchive(QByteArray downloaded)
    : bytes(std::move(downloaded))
{
    names = (IsZip() ? TZipReader(bytes).Names() : TRARReader(bytes).Names()).mid(0, mostEntries);
    names.removeIf([](const QString& name) { return name.isEmpty() || name.endsWith(u'/') || name.endsWith(u'\\'); });
}

std::optional<QByteArray> TSubtitleArchive::Extract(const QString& name) const
{
    const auto found =
        std::ranges::find_if(names, [&](const QString& each) { return each.compare(name, Qt::CaseInsensitive) == 0; });
    if (found == names.end())
        return {};
    const QString& exact = names.contains(name) ? name : *found;
    return IsZip() ? TZipReader(bytes).Extract(exact) : TRARReader(bytes).Extract(exact);
}
