#include "engine/ListTags.h"

#include "engine/Errand.h"
#include "engine/FileTypes.h"
#include "engine/OpeningOptions.h"
#include "engine/Player.h"
#include "engine/TagTitle.h"
#include "playlist/Albums.h"
#include "playlist/PlayList.h"

#include <QHash>
#include <QSet>

#include <deque>

namespace {

struct TListedFile {
    QString Name;
    QString Album; // that asked. Others may have a title of a person's for the same song
    bool IsSong = false, IsWish = false;
    std::optional<TMediaTags> Tags = {};
};

struct TTagReader : std::enable_shared_from_this<TTagReader> {
    TPlayer& Player;
    std::deque<QString> Waiting = {};
    QHash<QString, QString> Askers = {}; // the album that asked last for each; a list may hold a file many times
    QSet<QString> Wishes = {};           // of these a person wants the titles, whatever the options and the list say
    bool IsBusy = false;

    explicit TTagReader(TPlayer& player)
        : Player(player)
    {
    }

    QString ShownAlbum() const { return Player.Albums ? Player.Albums->Album().Name : QString(); }

    // One of the player's own lists keeps what is learned of its songs, where its file can be written.
    bool KeepsAllByItself() const
    {
        return Player.Albums && Player.Albums->Album().File.endsWith(u".vpl", Qt::CaseInsensitive);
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
            const QString& name = Waiting.front();
            batch->push_back({ name, Askers.take(name), types.IsMusicFileName(name), Wishes.remove(name) });
        }
        Player.PlayList->InBackground(
            [batch] {
                for (auto& [name, album, isSong, isWish, tags] : *batch)
                    tags = ReadMediaTags(name, isSong);
            },
            [this, self = shared_from_this(), batch] {
                TPlayList& list = *Player.PlayList;
                const TPlayList::TUpdate update(list);
                const bool takesTitles = !Player.Options<TOpeningOptions>().CannotGetTitleInfo;
                for (const auto& [name, album, isSong, isWish, tags] : *batch) {
                    const bool isAsker = album == ShownAlbum();
                    if (tags) // a copy of that album has them, too
                        list.TakeTags(name, isWish || takesTitles ? FormatTagTitle(Player, name, *tags) : QString(),
                            tags->Duration.value_or(0), isWish && isAsker, isAsker && (isWish || !KeepsAllByItself()));
                }
                IsBusy = false;
                ReadOn();
            });
    }
};

} // namespace

std::function<void(const QString& fileName, bool isWish)> MakeTagReader(TPlayer& player)
{
    return [reader = std::make_shared<TTagReader>(player)](const QString& fileName, bool isWish) {
        if (!reader->Askers.contains(fileName))
            reader->Waiting.push_back(fileName);
        reader->Askers[fileName] = reader->ShownAlbum();
        if (isWish)
            reader->Wishes += fileName;
        reader->ReadOn();
    };
}
