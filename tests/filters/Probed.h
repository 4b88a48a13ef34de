// What ffprobe decodes of a file, and a check that a recording holds the same.
#pragma once

#include "tests/filters/Tools.h"

#include <cmath>

struct Probed {
    std::vector<std::optional<Time>> pictures; // from the start of the file; the last of an AVI may have no time
    double soundSeconds = 0;
    double paddingSeconds = 0; // so much shorter than the frame before it is the last one
};

inline Probed Probe(const QString& file)
{
    const QByteArray answer =
        Shell("ffprobe -v error -of csv -show_frames -show_entries format=start_time:stream=sample_rate"
              ":frame=media_type,best_effort_timestamp_time,nb_samples '"
            + file + "'");
    Probed probed;
    double start = 0;
    double rate = 0;
    double samples = 0, last = 0, padding = 0;
    for (const auto& line : answer.split('\n')) {
        const auto fields = line.split(',');
        if (fields[0] == "format")
            start = fields[1].toDouble();
        else if (fields[0] == "stream" && fields.size() > 1 && fields[1].toDouble() > 0)
            rate = fields[1].toDouble();
        else if (line.startsWith("frame,audio")) {
            const double count = fields[3].toDouble();
            samples += count;
            padding = std::exchange(last, count) - count;
        } else if (line.startsWith("frame,video"))
            probed.pictures.push_back(
                fields[2] == "N/A" ? std::nullopt : std::optional(Time(std::llround(fields[2].toDouble() * 1e7))));
    }
    for (auto& time : probed.pictures) {
        if (time)
            *time -= Time(std::llround(start * 1e7));
    }
    probed.soundSeconds = rate ? samples / rate : 0;
    probed.paddingSeconds = rate ? std::max(padding, 0.0) / rate : 0;
    return probed;
}

inline double SecondsOf(const Recorder& sound)
{
    const MediaType type = sound.Input().Type();
    const auto* wave = type.As<WaveFormat>();
    double bytes = 0;
    for (const auto& note : sound.Notes())
        bytes += double(note.length);
    return wave ? bytes / wave->nAvgBytesPerSec : 0;
}

inline void ExpectAsProbed(const Recorder& seen, const Recorder& heard, const Probed& probed, Time leeway = 10)
{
    const auto pictures = seen.Notes();
    ASSERT_EQ(pictures.size(), probed.pictures.size());
    for (size_t i = 0; i < pictures.size(); i++) {
        const Time found = pictures[i].start.value_or(-1);
        ASSERT_NEAR(double(found), double(probed.pictures[i].value_or(found)), double(leeway)) << "picture " << i;
    }
    EXPECT_NEAR(SecondsOf(heard), probed.soundSeconds, 0.001);
}
