#include "engine/OpenQueue.h"

#include "engine/MediaLibraries.h"
#include "engine/Opening.h"
#include "playlist/FindNames.h"
#include "playlist/FolderFiles.h"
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
}

void TOpenQueue::Add(const QStringList& names)
{
    TPlayList& list = *player.PlayList;
    const auto turn = std::make_shared<TTurn>();
    const auto entries = std::make_shared<std::vector<TPlayListEntry>>();
    const auto add = [&list, entries, turn] {
        list.AddEntries(std::move(*entries));
        turn->End();
    };
    list.InBackground(
        [entries, names, lists = list.Settings()] {
            LoadMediaLibraries();
            for (const QString& name : FindNames(names)) {
                auto found = EntriesOfName(name, lists).value_or(std::vector<TPlayListEntry> { { name } });
                std::ranges::move(found, std::back_inserter(*entries));
            }
        },
        [add, before = std::exchange(last, turn)] { before ? before->Then(add) : add(); });
}
