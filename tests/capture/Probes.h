// What other programs find in the files that were captured.
#pragma once

#include "tests/Media.h"

#include <QDir>

#include <span>

inline QString NewFolder()
{
    static int count = 0;
    return Folder() + "/out" + QString::number(++count) + '/';
}

inline QStringList FilesIn(const QString& folder) { return QDir(folder).entryList(QDir::Files, QDir::Name); }

inline QString Probe(const QString& file, const QString& entries)
{
    return Shell("ffprobe -v error -select_streams v -count_frames -of csv=p=0 -show_entries stream=" + entries + " '"
        + file + "'")
        .trimmed()
        .split('\n')
        .first();
}

inline QString Complaints(const QString& file) { return Shell("ffmpeg -v error -i '" + file + "' -f null - 2>&1"); }

inline QByteArray Decoded(const QString& file, const QString& how)
{
    return Shell("ffmpeg -v error -i '" + file + "' " + how + " -");
}
inline QByteArray Planes(const QString& file) // black is 16, whatever range the file has
{
    return Decoded(file, "-fps_mode passthrough -vf scale=out_range=tv -pix_fmt yuv420p -f rawvideo");
}

// In seconds on the file's own time line: the first bright picture, and the first loud sample.
inline double FlashIn(const QString& file)
{
    return Shell("ffprobe -v error -f lavfi -i \"movie='" + file
        + "',signalstats\" -of csv=p=0 -show_entries frame=best_effort_timestamp_time:frame_tags=lavfi.signalstats.YAVG"
          " | awk -F, '$2 > 128 { if (!seen++) print $1 }'")
        .trimmed()
        .toDouble();
}
inline double BeepIn(const QString& file)
{
    const QByteArray bytes = Decoded(file, "-copyts -vn -af aresample=48000:async=1:first_pts=0 -ac 1 -f s16le");
    const std::span samples(reinterpret_cast<const int16_t*>(bytes.data()), size_t(bytes.size() / 2));
    return double(std::ranges::find_if(samples, [](int value) { return value > 2000; }) - samples.begin()) / 48000;
}
