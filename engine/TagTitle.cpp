#include "engine/TagTitle.h"

#include "engine/OpeningOptions.h"
#include "engine/PlaybackOptions.h"
#include "engine/Player.h"
#include "playlist/PlayList.h"

#include <QHash>
#include <QRegularExpression>

// In ms. The list doesn't know it yet while its songs are being read.
static int LengthOf(const TPlayer& player, const QString& fileName, const TMediaTags& tags)
{
    if (const int listed = player.PlayList->GetLengthOfFile(fileName); listed > 0)
        return listed;
    const Time open = fileName == player.Now.FileName ? player.Now.Duration : 0; // of an album in one file, the song's
    return open > 0 ? int(open / millisecond) : tags.Duration.value_or(0);
}

static QHash<QString, QString> Fields(const TPlayer& player, const QString& fileName, const TMediaTags& tags)
{
    const TPlayList& list = *player.PlayList;
    const TNowPlaying& now = player.Now;
    const QString number = tags.TrackNumber == u"-1" ? QString() : tags.TrackNumber;
    const QString folder = fileName.section(u'/', 0, -2), bitRate = QString::number(tags.BitRate) + u'K';
    const int length = LengthOf(player, fileName, tags), seconds = length / 1000;
    return {
        { "streamtitle", now.Title },
        { "title", tags.Title },
        { "artist", tags.Artist },
        { "album", tags.Album },
        { "tracknumber", number },
        { "track", tags.TrackText.isEmpty() ? number : tags.TrackText },
        { "year", tags.Year },
        { "comment", tags.Comment },
        { "genre", tags.Genre },
        { "pllen", QString::number(list.Count()) },
        { "plpos", QString::number(list.IndexOfFile(fileName)) },
        { "watitle", list.GetTitleOfFile(fileName) },
        { "wastatus",
            now.IsRunning      ? "Playing"
                : now.IsPaused ? "Paused"
                               : "Stoping" },
        { "filename", fileName },
        { "dir", folder },
        { "parentdir", folder.section(u'/', -1) },
        { "playcount", "1" },
        { "rating", "1" },
        { "length", QString::number(length) },
        { "lengthf", QString::asprintf("%.2d.%.2d.%.2d", seconds / 3600, seconds / 60 % 60, seconds % 60) },
        { "bitrate", bitRate },
        { "bitratewa", bitRate },
        { "channelnum", QString::number(tags.Channels) },
        { "channels", tags.Channels == 1 ? "mono" : "stereo" },
        { "srate", "44100" },
        { "vol", QString::number(player.Options<TPlaybackOptions>().VolumeLevel) },
        { "ishttp", fileName.contains(u"://") ? "Yes" : "" },
    };
}

QString FormatTagTitle(const TPlayer& player, const QString& fileName, const TMediaTags& tags, const QString& format,
    const TTitleFields& first)
{
    const QHash<QString, QString> fields = Fields(player, fileName, tags);
    return FormatTitle(
        format, [&](const QString& name) { return fields.value(name); }, first);
}

static QString PlainTitle(const TMediaTags& tags)
{
    QString text = tags.Title;
    if (!tags.Album.isEmpty())
        text += '(' + tags.Album + ')';
    return tags.Artist.isEmpty() ? text : tags.Artist + " - " + text;
}

QString FormatTagTitle(const TPlayer& player, const QString& fileName, const TMediaTags& tags)
{
    const QString format = player.Options<TOpeningOptions>().AdvTitleFormat;
    const auto titleOf = [&](const TMediaTags& some) {
        return format.isEmpty() ? PlainTitle(some) : FormatTagTitle(player, fileName, some, format);
    };
    const QString title = titleOf(tags);
    if (!tags.Title.isEmpty())
        return title;
    const QChar mark(0xE000); // shows whether the missing title leaves a hole
    TMediaTags named = tags;
    named.Title = mark;
    QString whole = titleOf(named);
    return whole.contains(mark) && whole.remove(mark) == title ? QString() : title;
}

QString WithoutNumber(const QString& title)
{
    static const QRegularExpression number("^\\[\\d+/\\d+\\] ");
    return QString(title).remove(number);
}
