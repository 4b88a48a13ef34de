// Reads ZIP archives: skins, downloaded subtitles, archived media.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <vector>

class QIODevice;

// Why an entry can't be had. The text names the archive and the entry.
class EZipError : public std::runtime_error {
public:
    enum TReason { Encrypted, UnknownMethod, Damaged, TooLarge };
    EZipError(TReason reason, const QString& text)
        : runtime_error(text.toStdString())
        , Reason(reason)
    {
    }
    const TReason Reason;
};

class TZipArchive {
public:
    TZipArchive();
    ~TZipArchive();

    // False when it is no archive, or an empty one; what was open before is closed in any case.
    // A download that was cut short lists what has arrived.
    bool Open(const QString& fileName);
    bool OpenStream(QIODevice& stream); // from where it stands; it has to outlive the archive
    void Close();

    // In the order of the data. Stored lists count on it: "zip://a.zip,3" is the fourth entry.
    int Count() const { return int(entries.size()); }
    QStringList GetFileNames(bool withPath) const;
    int64_t SizeOf(int index) const;
    std::optional<int64_t> FindStored(int index) const; // where it lies in the archive, whole and as it is

    // An index outside the archive throws std::out_of_range, all else EZipError.
    QByteArray Extract(int index, int64_t atMost = 512 << 20) const;
    // For what is too large to be held in memory; may throw EStreamError too.
    void ExtractTo(int index, QIODevice& target) const;

    // The first one that fits, in any case of letters.
    std::optional<QByteArray> ExtractByName(const QString& fullName) const;
    std::optional<QByteArray> ExtractFirstContaining(const QString& partOfName, int64_t atMost = 512 << 20) const;

    struct TEntry {
        QString Name;
        int64_t Header = 0; // where its local header stands
        int Flags = 0, Method = 0;
        uint32_t Checksum = 0;
        int64_t PackedSize = 0, Size = 0;
    };

private:
    bool List(QIODevice& newStream);
    const TEntry& At(int index) const;
    void Unpack(const TEntry& entry, const std::function<bool(QByteArrayView)>& take) const;

    QString archiveName;             // for errors: "a.zip: "; empty for a stream
    std::unique_ptr<QIODevice> file; // where the archive was opened by name
    QIODevice* stream = nullptr;
    std::vector<TEntry> entries;
};
