#include "platform/disc/DiscTrack.h"

#include "platform/disc/Drives.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

// No regular expression matches a name with a byte that isn't UTF-8.
std::optional<DiscTrack> FindSoundIn(const QString& name)
{
    constexpr QStringView ending = u".cda";
    if (!name.endsWith(ending, Qt::CaseInsensitive))
        return {};
    const QStringView track = QStringView(name).chopped(ending.size());
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const auto number = std::find_if_not(track.rbegin(), track.rend(), isDigit).base();
    if (number == track.end())
        return {};
    const qsizetype drive = std::max<qsizetype>(track.lastIndexOf(u'/'), 0);
    return DiscTrack { name.first(drive), track.sliced(number - track.begin()).toInt(), {} };
}

std::optional<DiscTrack> FindFilmIn(const QString& name)
{
    const QStringView folder = QStringView(name).first(std::max<qsizetype>(name.lastIndexOf(u'/'), 0));
    const QStringView drive = folder.first(std::max<qsizetype>(folder.lastIndexOf(u'/'), 0));
    const QStringView kind = folder.sliced(drive.size());
    const bool isFilm =
        kind.compare(u"/MPEGAV", Qt::CaseInsensitive) == 0 || kind.compare(u"/MPEG2", Qt::CaseInsensitive) == 0;
    const bool isDisc = drive.endsWith(u".cue", Qt::CaseInsensitive)
        || (drive.startsWith(u"/dev/", Qt::CaseInsensitive) && drive.count(u'/') == 2);
    if (!isFilm || !isDisc || name.endsWith(u'/'))
        return {};
    return DiscTrack { drive.toString(), 0, name.sliced(drive.size()) };
}

const QRegularExpression& ListedName()
{
    static const QRegularExpression pattern(R"(^cda://([A-Z]).(\d{1,3}))", QRegularExpression::CaseInsensitiveOption);
    return pattern;
}

QString DriveOfLetter(QChar letter) { return DiscDrives().value(letter.toUpper().unicode() - 'D'); }

} // namespace

QString DiscTrack::Name() const
{
    return Drive + (Film.isEmpty() ? QString::asprintf("/Track%.2d.cda", Number) : Film);
}

bool IsDiscTrack(const QString& name)
{
    return name.endsWith(u".cda", Qt::CaseInsensitive) || name.startsWith(u"cda://", Qt::CaseInsensitive)
        || FindFilmIn(name);
}

std::optional<DiscTrack> FindDiscTrack(const QString& name)
{
    if (const auto listed = ListedName().match(name); listed.hasMatch()) // may end with ".cda" too
        return DiscTrack { DriveOfLetter(listed.captured(1).front()), listed.captured(2).toInt(), {} };
    const auto sound = FindSoundIn(name);
    return sound ? sound : FindFilmIn(name);
}
