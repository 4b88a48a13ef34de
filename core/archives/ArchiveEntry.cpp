#include "core/archives/ArchiveEntry.h"

#include "platform/text/FileName.h"

namespace {

constexpr const char* schemes[] = { "zip://", "rar://", "iso://" }; // by TKind

} // namespace

QString TArchiveEntry::Name() const { return schemes[Kind] + Archive + ',' + QString::number(Index); }

std::optional<TArchiveEntry> ParseArchiveEntry(const QString& name)
{
    for (const auto kind : { TArchiveEntry::Zip, TArchiveEntry::Rar, TArchiveEntry::Iso }) {
        const QLatin1String scheme(schemes[kind]);
        if (!name.startsWith(scheme, Qt::CaseInsensitive))
            continue;
        const QString place = name.mid(scheme.size());
        const qsizetype comma = place.lastIndexOf(u','); // the archive's own name may have some too
        bool isNumber = false;
        const int index = comma < 0 ? 0 : QStringView(place).sliced(comma + 1).toInt(&isNumber);
        return isNumber ? TArchiveEntry { kind, place.first(comma), index } : TArchiveEntry { kind, place };
    }
    return {};
}

bool MayBeDiscImage(const QString& fileName) { return MatchesMask(fileName, u"*.BIN;*.IMG;*.ISO;*.NRG"); }
