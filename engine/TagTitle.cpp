#include "engine/TagTitle.h"

#include "tags/MediaTags.h"

QString FormatTagTitle(const TMediaTags& tags)
{
    QString text = tags.Title;
    if (!tags.Album.isEmpty())
        text += '(' + tags.Album + ')';
    return tags.Artist.isEmpty() ? text : tags.Artist + " - " + text;
}
