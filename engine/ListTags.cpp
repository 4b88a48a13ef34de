#include "engine/ListTags.h"

#include "engine/Errand.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "engine/TagTitle.h"
#include "playlist/Albums.h"
#include "playlist/PlayList.h"

#include <QHash>

#include <deque>

namespace {

struct TListedFile {
    QString Name;
    QString Album; // that asked. Others may have a title of a person's for the same song
    bool IsSong = false;
    std::optional<TMediaTags> Tags = {};
};

struct TTagReader : std::enable_shared_from_this<TTagReader> {
    TPlayer& Player;
    std::deque<QString> Waiting = {};
    QHash<QString, QString> Askers = {}; // the album that asked last for each; a list may hold a file many times
    bool IsBusy = false;

    explicit TTagReader(TPlayer& player)
        : Player(player)
    {
    }

    QString ShownAlbum() const { return Player.Albums ? Player.Albums->Album().Name : QString(); }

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
            const QString& name = Waiting.front();
            batch->push_back({ name, Askers.take(name), types.IsMusicFileName(name) });
        }
        Player.PlayList->InBackground(
            [batch] {
                for (auto& [name, album, isSong, tags] : *batch)
                    tags = ReadMediaTags(name, isSong);
            },
            [this, self = shared_from_this(), batch] {
                TPlayList& list = *Player.PlayList;
                const TPlayList::TUpdate update(list);
                for (const auto& [name, album, isSong, tags] : *batch) {
                    if (tags) // a copy of that album has them, too
                        list.TakeTags(name, FormatTagTitle(Player, name, *tags), tags->Duration.value_or(0),
                            album == ShownAlbum());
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
        if (!reader->Askers.contains(fileName))
            reader->Waiting.push_back(fileName);
        reader->Askers[fileName] = reader->ShownAlbum();
        reader->ReadOn();
    };
}
