#include "engine/ListTags.h"

#include "engine/Player.h"
#include "engine/TagTitle.h"
#include "playlist/PlayList.h"

#include <deque>

namespace {

struct TTagReader : std::enable_shared_from_this<TTagReader> {
    TPlayer& Player;
    std::deque<QString> Waiting = {};
    bool IsBusy = false;

    explicit TTagReader(TPlayer& player)
        : Player(player)
    {
    }

    void ReadOn()
    {
        constexpr size_t mostAtOnce = 32;
        if (IsBusy || Waiting.empty())
            return;
        IsBusy = true;
        const auto batch = std::make_shared<std::vector<std::pair<QString, std::optional<TMediaTags>>>>();
        for (; !Waiting.empty() && batch->size() < mostAtOnce; Waiting.pop_front())
            batch->emplace_back(Waiting.front(), std::nullopt);
        Player.PlayList->InBackground(
            [batch] {
                for (auto& [name, tags] : *batch)
                    tags = ReadMediaTags(name);
            },
            [this, self = shared_from_this(), batch] {
                TPlayList& list = *Player.PlayList;
                const TPlayList::TUpdate update(list);
                for (const auto& [name, tags] : *batch) {
                    if (tags)
                        list.TakeTags(name, FormatTagTitle(Player, name, *tags), tags->Duration.value_or(0));
                }
                IsBusy = false;
                ReadOn();
            });
    }
};

} // namespace

std::function<void(const QString& fileName)> MakeTagReader(TPlayer& player)
{
    return [reader = std::make_shared<TTagReader>(player)](const QString& fileName) {
        reader->Waiting.push_back(fileName);
        reader->ReadOn();
    };
}
