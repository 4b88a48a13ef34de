#include "tags/MediaTags.h"

#include "platform/disc/DiscTrack.h"
#include "platform/text/Files.h"
#include "tags/AacFile.h"
#include "tags/CDTrackInfo.h"
#include "tags/ContainerTags.h"
#include "tags/MpegAudio.h"
#include "tags/OggVorbis.h"
#include "tags/WmaFile.h"

namespace {

// Fields that the tags of all kinds of files have.
template <class Tag> TMediaTags TagsOf(const Tag& tag, int noTrack)
{
    TMediaTags tags;
    tags.Title = tag.Title;
    tags.Artist = tag.Artist;
    tags.Album = tag.Album;
    tags.Comment = tag.Comment;
    if (tag.Track != noTrack)
        tags.TrackNumber = QString::number(tag.Track);
    return tags;
}

// Some programs leave a tag that names nothing but themselves.
template <class Tag> bool NamesSong(const Tag& tag)
{
    return !tag.Title.isEmpty() || !tag.Artist.isEmpty() || !tag.Album.isEmpty();
}

// ID3v1 has 30 bytes for a text, and may end it within a letter.
void Complete(QString& text, const QString& whole)
{
    if (!text.isEmpty() && whole.startsWith(QString(text).remove(QChar::ReplacementCharacter)))
        text = whole;
}

// One tag answers for all fields: the newest that names the song.
template <class File> TMediaTags TagsAround(const File& file, bool takesApe)
{
    TMediaTags tags;
    if (!NamesSong(file.ID3v2) && NamesSong(file.ID3v1)) {
        tags = TagsOf(file.ID3v1, -1);
        tags.Year = file.ID3v1.Year;
        if (takesApe) {
            Complete(tags.Title, file.APEtag.Title);
            Complete(tags.Artist, file.APEtag.Artist);
            Complete(tags.Album, file.APEtag.Album);
        }
    } else if (!NamesSong(file.ID3v2) && takesApe && NamesSong(file.APEtag)) {
        tags = TagsOf(file.APEtag, 0);
        tags.Year = file.APEtag.Year;
        tags.Genre = file.APEtag.Genre;
    } else {
        tags = TagsOf(file.ID3v2, -1);
        tags.TrackText = file.ID3v2.TrackString;
        tags.Year = file.ID3v2.Year;
        tags.Genre = file.ID3v2.Genre;
    }
    tags.Lyrics = file.ID3v2.Lyrics;
    return tags;
}

int Milliseconds(double seconds) { return int(std::min(seconds * 1000, 2147483647.)); }

} // namespace

std::optional<TMediaTags> ReadMediaTags(QIODevice& file)
{
    if (TMPEGaudio mpeg; mpeg.ReadFromFile(file), mpeg.IsValid()) {
        TMediaTags tags = TagsAround(mpeg, true);
        tags.Channels = mpeg.GetChannels();
        tags.BitRate = mpeg.GetBitRate();
        tags.Duration = Milliseconds(mpeg.GetDuration());
        return tags;
    }
    if (TOggVorbis ogg; ogg.ReadFromFile(file) && ogg.IsValid()) {
        TMediaTags tags = TagsOf(ogg, 0);
        tags.Year = ogg.Date;
        tags.Genre = ogg.Genre;
        tags.Lyrics = ogg.Lyrics;
        tags.Channels = ogg.Channels;
        tags.BitRate = ogg.GetBitRate();
        tags.Duration = Milliseconds(ogg.GetDuration());
        return tags;
    }
    if (TWMAfile wma; wma.ReadFromFile(file), wma.Valid) {
        TMediaTags tags = TagsOf(wma, 0);
        tags.Year = wma.Year;
        tags.Genre = wma.Genre;
        tags.Channels = wma.Channels;
        tags.BitRate = wma.BitRate;
        tags.Duration = Milliseconds(wma.Duration);
        return tags;
    }
    if (TAACfile aac; aac.ReadFromFile(file), aac.IsValid()) {
        TMediaTags tags = TagsAround(aac, false);
        tags.Channels = aac.Channels;
        tags.BitRate = aac.BitRate / 1000;
        return tags;
    }
    return BeginsLikeSong(file) ? ReadContainerTags(file) : std::nullopt;
}

static std::optional<TMediaTags> TagsOfDiscTrack(const QString& fileName)
{
    const auto text = GetCDTrackInfo(fileName);
    if (!text)
        return {};
    TMediaTags tags;
    tags.Title = text->Title;
    tags.Artist = text->Artist;
    tags.TrackNumber = text->TrackNo;
    tags.Channels = 2;
    tags.BitRate = 1536;
    return tags;
}

std::optional<TMediaTags> ReadMediaTags(const QString& fileName, bool isSong)
{
    if (IsDiscTrack(fileName))
        return TagsOfDiscTrack(fileName);
    QFile file;
    if (!OpenFile(file, fileName, QIODevice::ReadOnly))
        return {};
    const auto tags = ReadMediaTags(file);
    return tags || !isSong ? tags : ReadContainerTags(file);
}
