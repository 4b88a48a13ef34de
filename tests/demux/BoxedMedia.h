// Films for the parsers of Matroska, MP4 and AVI.
#pragma once

#include "tests/demux/AgainstFfprobe.h"

#include <QtEndian>

// Six seconds, with a key frame in each. `how` may name other codecs.
inline QString Film(const QString& name, const QString& how = {})
{
    return Media(name,
        "-f lavfi -i testsrc2=s=128x96:r=25:d=6 -f lavfi -i sine=r=48000:d=6 -c:v libx264 -preset veryfast -g 25 -c:a "
        "aac "
            + how);
}

inline QString Tone(const QString& name, const QString& how)
{
    return Media(name, "-f lavfi -i sine=r=48000:d=3 " + how);
}

inline QString Lines()
{
    return FileOfBytes(
        "lines.srt", "1\n00:00:00,500 --> 00:00:04,500\nlong\n\n2\n00:00:05,000 --> 00:00:05,500\n<i>short</i>\n");
}

// With other bytes at that distance from the first mark.
inline QByteArray Patched(QByteArray bytes, QByteArrayView mark, qsizetype distance, QByteArrayView other)
{
    const qsizetype at = bytes.indexOf(mark);
    EXPECT_GE(at, 0) << mark.toByteArray().toStdString();
    return bytes.replace(at + distance, other.size(), other);
}

inline QStringList ChaptersOf(const TDemuxContext& file)
{
    QStringList chapters;
    for (const TDemuxChapter& chapter : file.Chapters)
        chapters += QString("%1 %2").arg(chapter.Start / millisecond).arg(chapter.Name);
    return chapters;
}
