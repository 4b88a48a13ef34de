#include "engine/ListTags.h"

#include "engine/Errand.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "engine/TagTitle.h"
#include "playlist/PlayList.h"

#include <QSet>

#include <deque>

namespace {

struct TListedFile {
    QString Name;
    bool IsSong = false;
    std::optional<TMediaTags> Tags = {};
};

struct TTagReader : std::enable_shared_from_this<TTagReader> {
    TPlayer& Player;
    std::deque<QString> Waiting = {};
    QSet<QString> AreWaiting = {}; // the same; a list may hold a file many times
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
        const TErrand::TStep nobodyWaits(nullptr); // for a long list's titles
        const auto batch = std::make_shared<std::vector<TListedFile>>();
        const auto& types = Player.Options<TFileTypeOptions>();
        for (; !Waiting.empty() && batch->size() < mostAtOnce; Waiting.pop_front()) {
            AreWaiting.remove(Waiting.front());
            batch->push_back({ Waiting.front(), types.IsMusicFileName(Waiting.front()) });
        }
        Player.PlayList->InBackground(
            [batch] {
                for (auto& [name, isSong, tags] : *batch)
                    tags = ReadMediaTags(name, isSong);
            },
            [this, self = shared_from_this(), batch] {
                TPlayList& list = *Player.PlayList;
                const TPlayList::TUpdate update(list);
                for (const auto& [name, isSong, tags] : *batch) {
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
        if (reader->AreWaiting.contains(fileName))
            return;
        reader->AreWaiting.insert(fileName);
        reader->Waiting.push_back(fileName);
        reader->ReadOn();
    };
}
