#include "engine/Failures.h"

#include "engine/OpeningOptions.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "playlist/PlayList.h"

TFailures::TFailures(const TPlayer& player, const TOpeningOptions& options)
    : player(player)
    , options(options)
{
}

bool TFailures::TriesNext(const TFailure& failure) const
{
    if (failure.StopsList)
        return false;
    // All of an album's MIDI files lack the same, so it goes on without a window for each.
    if (failure.LacksInstruments)
        return true;
    const int entries = player.PlayList->Count();
    const bool mayAnotherPlay = inARow < entries; // else none plays, and that has to be said
    // A slide show leaves out damaged photos, too. For a phone's many machines have no decoder. But of a disk that is
    // away all would be passed, and marked as seen.
    constexpr int mostAway = 3;
    if (failure.IsPhoto && mayAnotherPlay && awayInARow <= mostAway)
        return true;
    // Of the television in a list some is always silent. A window for each would stop whoever looks through it.
    if (failure.IsChannel && options.AutoPlayNextFile && mayAnotherPlay)
        return true;
    const bool isWanted = player.Playback->EndsProgram(failure.IsAmongMusic)
        || (options.AutoPlayNextFile && (!options.UseAutoPlayAudio || failure.IsAmongMusic));
    // Films that are repeated may play where nobody could start them again when their disk is back.
    const bool waits = failure.MayComeBack && !failure.IsAmongMusic && entries > 0
        && player.Playback->Options.VideoCompOperation == TPlayback::RepeatAlbum;
    return isWanted && (waits || mayAnotherPlay);
}

bool TFailures::PassesAtOnce() { return ++passed < player.PlayList->Count(); }

void TFailures::NoteUnopened(bool isPhotoAway)
{
    inARow++;
    awayInARow = isPhotoAway ? awayInARow + 1 : 0;
}

void TFailures::NoteOpened()
{
    awayInARow = passed = 0;
    outcome = HasPlayed;
    beforeOpen = std::exchange(inARow, 0);
}
