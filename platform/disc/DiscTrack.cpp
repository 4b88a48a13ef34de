#include "platform/disc/DiscTrack.h"

#include "platform/disc/Drives.h"

#include <QRegularExpression>

namespace {

const QRegularExpression& SoundName()
{
    static const QRegularExpression pattern(R"(^(.*?)/?[^/]*?(\d+)\.cda$)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    return pattern;
}

const QRegularExpression& FilmName()
{
    static const QRegularExpression pattern(R"(^(/dev/[^/]+|.*\.cue)(/(?:MPEGAV|MPEG2)/[^/]+)$)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    return pattern;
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
        || FilmName().match(name).hasMatch();
}

std::optional<DiscTrack> FindDiscTrack(const QString& name)
{
    if (const auto listed = ListedName().match(name); listed.hasMatch()) // may end with ".cda" too
        return DiscTrack { DriveOfLetter(listed.captured(1).front()), listed.captured(2).toInt(), {} };
    if (const auto sound = SoundName().match(name); sound.hasMatch())
        return DiscTrack { sound.captured(1), sound.captured(2).toInt(), {} };
    if (const auto film = FilmName().match(name); film.hasMatch())
        return DiscTrack { film.captured(1), 0, film.captured(2) };
    return {};
}
