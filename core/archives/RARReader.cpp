#include "core/archives/RARReader.h"

#include "core/streams/GrowingFileStream.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QRegularExpression>

#include <archive.h>
#include <archive_entry.h>

namespace {

constexpr int mostEntries = 100'000;
constexpr int mostVolumes = 1000;

// "a.part03.rar"
struct TNumberedName {
    QString Before, Number, Behind;
    QString With(int number, qsizetype digits) const
    {
        return Before + QString::number(number).rightJustified(digits, '0') + Behind;
    }
};

std::optional<TNumberedName> ReadNumberedName(const QString& name)
{
    static const QRegularExpression pattern("^(.*\\.part)(\\d+)(\\.rar)$", QRegularExpression::CaseInsensitiveOption);
    const auto match = pattern.match(name);
    return match.hasMatch() ? std::optional(TNumberedName { match.captured(1), match.captured(2), match.captured(3) })
                            : std::nullopt;
}

// "a.part1.rar" goes on in "a.part2.rar", and "a.rar" in "a.r00", "a.r01" to "a.s00".
QString NextVolume(const QString& name, bool isFirst)
{
    static const QRegularExpression lettered("^(.*\\.)([r-z])(\\d\\d)$", QRegularExpression::CaseInsensitiveOption);
    if (const auto numbered = ReadNumberedName(name))
        return numbered->With(numbered->Number.toInt() + 1, numbered->Number.size());
    if (isFirst)
        return WithExtension(name, u".r00");
    const auto match = lettered.match(name);
    if (!match.hasMatch())
        return {};
    const int number = match.captured(3).toInt() + 1;
    const QChar letter(match.captured(2)[0].unicode() + (number == 100));
    return match.captured(1) + letter + QString::number(number % 100).rightJustified(2, '0');
}

} // namespace

QString FirstRarVolume(const QString& fileName)
{
    const auto numbered = ReadNumberedName(fileName);
    if (!numbered)
        return fileName;
    for (const qsizetype digits : { numbered->Number.size(), qsizetype(1) }) { // "part1" to "part10"
        if (const QString first = FindIgnoringCase(numbered->With(1, digits)); !first.isEmpty())
            return first;
    }
    return fileName;
}

// One walk through the headers. The library only goes forward, so each question begins anew.
struct TRARReader::TWalk {
    explicit TWalk(const TRARReader& reader)
    {
        archive_read_support_format_rar(Rar.get());
        archive_read_support_format_rar5(Rar.get());
        if (!reader.memory.isNull()) {
            Outcome = archive_read_open_memory(Rar.get(), reader.memory.data(), size_t(reader.memory.size()));
            return;
        }
        std::vector<const char*> names;
        for (const QByteArray& volume : reader.volumes)
            names.push_back(volume.constData());
        names.push_back(nullptr);
        Outcome = archive_read_open_filenames(Rar.get(), names.data(), 1 << 18);
    }

    bool Next()
    {
        if (Outcome == ARCHIVE_OK || Outcome == ARCHIVE_WARN)
            Outcome = archive_read_next_header(Rar.get(), &Entry);
        return Outcome == ARCHIVE_OK || Outcome == ARCHIVE_WARN;
    }

    std::optional<ERarError::TReason> Problem() const
    {
        // The library has no better sign of these.
        const QByteArray text = QByteArray(archive_error_string(Rar.get())).toLower();
        if (text.contains("encrypt"))
            return ERarError::Encrypted;
        if (text.contains("support"))
            return ERarError::Unsupported;
        return text.contains("unrecognized archive format") ? std::nullopt : std::optional(ERarError::Damaged);
    }

    const std::unique_ptr<archive, int (*)(archive*)> Rar { archive_read_new(), archive_read_free };
    archive_entry* Entry = nullptr;
    int Outcome = ARCHIVE_FATAL;
};

bool TRARReader::OpenArchive(const QString& fileName)
{
    memory = {};
    archiveName = NameInFolder(fileName) + ": ";
    volumes.clear();
    for (QString name = fileName; !name.isEmpty() && int(volumes.size()) < mostVolumes && FileExists(name);
         name = FindIgnoringCase(NextVolume(name, volumes.size() == 1)))
        volumes.push_back(NativeName(name));
    return List();
}

bool TRARReader::OpenBytes(const QByteArray& bytes)
{
    memory = bytes.isNull() ? QByteArray("") : bytes;
    archiveName.clear();
    volumes.clear();
    return List();
}

bool TRARReader::List()
{
    entries.clear();
    sizes.clear();
    whyNot.reset();
    if (volumes.empty() && memory.isNull())
        return false;
    TWalk walk(*this);
    while (Count() < mostEntries && walk.Next()) {
        const char* const bytes = archive_entry_pathname(walk.Entry);
        QString name = TextFromBytes(bytes ? bytes : archive_entry_pathname_utf8(walk.Entry));
        if (archive_entry_filetype(walk.Entry) != AE_IFREG && !name.endsWith(u'/'))
            name += u'/';
        entries += name;
        sizes.push_back(std::max<int64_t>(archive_entry_size(walk.Entry), 0));
    }
    if (entries.isEmpty() && walk.Outcome != ARCHIVE_EOF)
        whyNot = walk.Problem();
    return !entries.isEmpty();
}

QByteArray TRARReader::ExtractFileByIndex(int index, int64_t atMost) const
{
    QByteArray bytes;
    Unpack(index, [&](QByteArrayView piece) {
        if (bytes.size() + piece.size() > atMost)
            throw ERarError(ERarError::TooLarge, archiveName + entries[index] + ": larger than allowed");
        bytes.append(piece);
    });
    return bytes;
}

void TRARReader::ExtractTo(int index, QIODevice& target) const
{
    Unpack(index, [&](QByteArrayView piece) {
        if (target.write(piece.data(), piece.size()) != piece.size())
            throw EStreamError(target.errorString().toStdString());
    });
}

std::optional<QByteArray> TRARReader::ExtractFile(const QString& partOfName, int64_t atMost) const
{
    const QString wanted = FoldedName(partOfName);
    for (int i = 0; i < Count(); i++) {
        if (!IsFolder(i) && FoldedName(entries[i]).contains(wanted))
            return ExtractFileByIndex(i, atMost);
    }
    return {};
}

void TRARReader::Unpack(int index, const std::function<void(QByteArrayView)>& take) const
{
    if (index < 0 || index >= Count())
        throw std::out_of_range("Index out of range.");
    TWalk walk(*this);
    bool isThere = true;
    for (int i = 0; i <= index && isThere; i++)
        isThere = walk.Next();
    if (isThere && archive_entry_is_encrypted(walk.Entry)) // the library would give its bytes as they are
        throw ERarError(ERarError::Encrypted, archiveName + entries[index] + ": encrypted");
    std::vector<char> block(1 << 16);
    la_ssize_t size = isThere ? 1 : -1;
    while (size > 0 && (size = archive_read_data(walk.Rar.get(), block.data(), block.size())) > 0)
        take(QByteArrayView(block.data(), size));
    if (size < 0) {
        const char* const why = archive_error_string(walk.Rar.get());
        throw ERarError(walk.Problem().value_or(ERarError::Damaged),
            archiveName + entries[index] + ": " + (why ? why : "the archive ends early"));
    }
}
