#include "platform/graph/TrackChoice.h"

#include "platform/text/LanguageName.h"

#include <QRegularExpression>

#include <algorithm>
#include <tuple>
#include <vector>

namespace {

enum Fit { Exactly, InPart, Not };

Fit FitOf(const TrackFacts& track, const QString& wish)
{
    const auto equals = [&](const QString& name) { return name.compare(wish, Qt::CaseInsensitive) == 0; };
    const QLocale::Language wanted = LanguageOf(wish), spoken = LanguageOf(track.language);
    if (equals(track.title) || equals(track.language) || (wanted != QLocale::AnyLanguage && wanted == spoken))
        return Exactly;
    // "eng" is meant by "Full English", but "ita" not by "Digital", and "us" not by "Russian".
    const QRegularExpression part((wanted == QLocale::AnyLanguage ? "" : "\\b") + QRegularExpression::escape(wish),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return wish.size() > 2 && track.title.contains(part) ? InPart : Not;
}

} // namespace

int ChooseTrack(std::span<const TrackFacts> tracks, const QStringList& wishes)
{
    using TPlace = std::tuple<bool, qsizetype, Fit, bool, bool>; // the lowest plays
    std::vector<std::pair<TPlace, int>> places;
    for (size_t i = 0; i < tracks.size(); i++) {
        const TrackFlags& flags = tracks[i].flags;
        qsizetype rank = 0;
        Fit fit = wishes.isEmpty() ? Exactly : Not;
        for (; rank < wishes.size() && (fit = FitOf(tracks[i], wishes[rank])) == Not;)
            rank++;
        if (fit != Not)
            places.push_back(
                { { flags.isForced || flags.isCover, rank, fit, !flags.isDefault, flags.isComment }, int(i) });
    }
    return places.empty() ? -1 : std::ranges::min(places).second;
}
