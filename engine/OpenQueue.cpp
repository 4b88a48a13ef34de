#include "engine/OpenQueue.h"

#include "engine/Errand.h"
#include "engine/MediaLibraries.h"
#include "engine/OpenJob.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "playlist/FindNames.h"
#include "playlist/PlayList.h"

// One request's place in the row.
class TOpenQueue::TTurn {
public:
    void Then(std::function<void()> step) // at once, when this turn is over
    {
        next = std::move(step);
        if (isOver)
            End();
    }
    void End()
    {
        isOver = true;
        if (next)
            std::exchange(next, {})();
    }

private:
    bool isOver = false;
    std::function<void()> next;
};

void TOpenQueue::Open(TListRequest request)
{
    const auto turn = last = std::make_shared<TTurn>();
    const auto names = std::make_shared<QStringList>(request.Names);
    const auto errand = TErrand::Current();
    if (const auto before = std::exchange(opening, errand).lock(); before && before != errand)
        before->Cancel();
    player.PlayList->InBackground(
        [names] {
            LoadMediaLibraries();
            *names = FindNames(*names);
        },
        [this, turn, names, request, number = ++asked]() mutable {
            if (number < opened) { // a later one was quicker
                turn->End();
                return;
            }
            opened = number;
            request.Names = *names;
            request.Then = [turn] { turn->End(); };
            player.Opening->OpenList(std::move(request));
        });
    SayIfItTakesLong(
        player, [this, alive = std::weak_ptr(alive), number = asked] { return !alive.expired() && opened < number; });
}

void TOpenQueue::Add(const QStringList& names, bool alone)
{
    TPlayList& list = *player.PlayList;
    const auto turn = std::make_shared<TTurn>();
    const auto listing = player.Opening->JobForNames(names);
    listing->AddCompanions &= !alone;
    if (listing->Names.isEmpty() && player.Playback->Graph()) { // subtitles are no entries: they join what plays
        Open({ names });
        return;
    }
    const auto add = [&list, listing, turn, errand = TErrand::Current()] {
        const TErrand::TStep goesOn(errand);
        list.AddEntries(std::move(listing->Entries));
        turn->End();
    };
    list.InBackground(
        [listing] {
            LoadMediaLibraries();
            listing->Names = FindNames(listing->Names);
            listing->Run();
        },
        [add, before = std::exchange(last, turn)] { before ? before->Then(add) : add(); });
}
