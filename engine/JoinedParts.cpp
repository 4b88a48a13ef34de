#include "engine/JoinedParts.h"

#include "core/AppPaths.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/SeamlessOptions.h"
#include "platform/threads/Prompt.h"
#include "playlist/PlayList.h"

#include <QRegularExpression>

QString PlayingFile(const TPlayer& player)
{
    QString name = player.Now.FileName;
    for (const TJoinedPart& part : player.Now.Parts) {
        if (part.Start <= player.Playback->GetMediaPosition())
            name = part.FileName;
    }
    return name;
}

// The title of the first part, which a person may have given it, without what is said there of the others.
static QString TitleAlone(const TPlayList& list, const QString& file)
{
    static const QRegularExpression others("^\\(\\+\\d+\\) ");
    return list.GetTitleOfFile(file).remove(others);
}

TJoinedParts::TJoinedParts(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
}

bool TJoinedParts::PromptSeamless(std::stop_token stop)
{
    return ::Prompt<bool>(stop, [stop](std::function<void(bool)> then) {
        if (Prompt)
            Prompt(stop, then);
        else
            then(false);
    }).value_or(false);
}

void TJoinedParts::NoteInList(TPlayer& player, const TOpenRequest& request)
{
    TPlayList& list = *player.PlayList;
    const std::vector<TJoinedPart>& parts = player.Now.Parts;
    QStringList names = request.JoinedParts;
    for (size_t i = 0; !request.JoinedParts.isEmpty() && i < parts.size(); i++)
        names += parts[i].FileName;
    for (const QString& name : names) {
        if (list.IndexOfFile(name) < 0)
            list.AddEntry({ .FileName = name, .CameAlong = true });
    }
    if (!parts.empty()) {
        const QString& first = parts[0].FileName;
        list.SetEntryTitle(first, QStringLiteral("(+%1) %2").arg(parts.size()).arg(TitleAlone(list, first)));
    }
}

void TJoinedParts::ItemCloses()
{
    if (const auto& parts = player.Now.Parts; !parts.empty())
        player.PlayList->SetEntryTitle(parts[0].FileName, TitleAlone(*player.PlayList, parts[0].FileName));
}

void TJoinedParts::Heartbeat(bool)
{
    const auto& parts = player.Now.Parts;
    if (parts.empty() || player.Now.IsOpening || !player.Playback->Graph())
        return;
    const Time position = player.Playback->GetMediaPosition() + player.Playback->RangeStart();
    const auto behind = std::ranges::upper_bound(parts, position, {}, &TJoinedPart::Start);
    const size_t part = size_t(std::max<ptrdiff_t>(behind - parts.begin() - 1, 0));
    if (!SkipToNextPart(part, position) && std::exchange(playing, part) != part)
        SeamlessNextFile();
}

// Each part's end and start are left out as a whole item's are.
bool TJoinedParts::SkipToNextPart(size_t part, Time position)
{
    const TPlaybackOptions& options = player.Playback->Options;
    const auto& parts = player.Now.Parts;
    if (!options.UseOnSeamless || !player.Now.IsRunning)
        return false;
    const Time atEnd = options.UseSkipEnd ? options.SkipEndPos * second : 0;
    const Time atStart = options.SkipStarModet == TPlaybackOptions::SkipStart ? options.SkipStartPos * second : 0;
    const Time end = part + 1 < parts.size() ? parts[part + 1].Start - atEnd : 0;
    const bool leaves = end > parts[part].Start && position >= end;
    const bool hasEntered = part == playing + 1 && position < parts[part].Start + std::min(atStart, second);
    if (!leaves && !hasEntered)
        return false;
    const Time target = parts[leaves ? part + 1 : part].Start + atStart;
    player.Playback->SeekTo(target - player.Playback->RangeStart(), { true, false });
    return true;
}

void TJoinedParts::SeamlessNextFile()
{
    const QString name = DisplayNameOfPath(player.Now.Parts[playing].FileName);
    if (!player.Options<TSeamlessOptions>().SeamlessReadOneCaption) { // each part counts as a film of its own
        player.Now.Title = name;
        player.Host->ShowTitle(name);
    }
    if (player.Now.IsRunning) // a film that has ended stands at its start
        player.Host->ShowMessage(name);
}
