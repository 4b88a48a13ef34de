// An Ogg file of several songs, one behind another, as joined files and recorded stations are. In its search for a
// place libavformat takes the others for further streams, and can't read them any more. So each is opened by itself.
#pragma once

#include "platform/filters/Container.h"

// The first byte of the one behind that which begins there. Only for songs: pictures are streams beside their sound.
std::optional<int64_t> NextOggSong(IAsyncReader& reader, int64_t begin);

class OggSongs : public Container {
public:
    explicit OggSongs(std::unique_ptr<OpenedFilm> film);
    PacketPtr Read() override;
    std::optional<Time> Seek(Time position, KeyFrame which) override;
    int64_t ReadUpTo() const override { return song ? songs.at(start) + song->ReadUpTo() : 1; }
    void GoOn() override;
    std::shared_ptr<const std::vector<MediaType>> SongTypes() const override { return types; }

private:
    bool Open(Time from, int64_t byte);
    bool OpenNext();

    std::unique_ptr<Container> song; // null: the first can't be opened
    std::shared_ptr<const std::vector<MediaType>> types;
    Time start = -1;
    std::map<Time, int64_t> songs { { 0, 0 } }; // their first bytes by their starts, as far as they are known
};
