// Reads RAR archives, also one in several volumes of which the first is named. Neither locked ones nor solid ones of
// the old kind can be unpacked.
#pragma once

#include <QByteArray>
#include <QStringList>

#include <functional>
#include <optional>
#include <stdexcept>
#include <vector>

class QIODevice;
struct archive;

// Why an entry, or the whole archive, can't be had. The text names it.
class ERarError : public std::runtime_error {
public:
    enum TReason { Encrypted, Unsupported, Damaged, TooLarge };
    ERarError(TReason reason, const QString& text)
        : runtime_error(text.toStdString())
        , Reason(reason)
    {
    }
    const TReason Reason;
};

// "a.part1.rar" for "a.part3.rar", where it is there; else the name itself.
QString FirstRarVolume(const QString& fileName);

class TRARReader {
public:
    // False when nothing can be listed: WhyNot says more. What was open before is closed in any case.
    bool OpenArchive(const QString& fileName);
    bool OpenBytes(const QByteArray& bytes);
    std::optional<ERarError::TReason> WhyNot() const { return whyNot; } // none: it is no such archive, or an empty one

    // In the archive's order, folders too. Stored lists count on it: "rar://a.rar,3" is the fourth entry.
    int Count() const { return int(entries.size()); }
    const QStringList& GetFileList() const { return entries; }
    bool IsFolder(int index) const { return entries.at(index).endsWith(u'/'); }
    int64_t SizeOf(int index) const { return sizes.at(size_t(index)); } // as the archive says

    // An index outside the archive throws std::out_of_range, all else ERarError.
    QByteArray ExtractFileByIndex(int index, int64_t atMost = 512 << 20) const;
    // For what is too large to be held in memory; may throw EStreamError too.
    void ExtractTo(int index, QIODevice& target) const;

    // The first file whose name contains that, in any case of letters.
    std::optional<QByteArray> ExtractFile(const QString& partOfName, int64_t atMost = 512 << 20) const;

private:
    struct TWalk;
    bool List();
    void Unpack(int index, const std::function<void(QByteArrayView)>& take) const;

    std::vector<QByteArray> volumes; // native names
    QByteArray memory;               // instead of them
    QString archiveName;             // for errors: "a.rar: "
    QStringList entries;             // a folder ends in "/"
    std::vector<int64_t> sizes;
    std::optional<ERarError::TReason> whyNot;
};
