/*
 * Builds a label for each sound track from its codec, rate and channels, then makes labels within
 * one language distinct, first by bit rate and then by a number.
 */
#include "platform/filters/SoundNames.h"

#include <QLocale>

#include <algorithm>
#include <set>

QString SoundName(const QString& codec, int sampleRate, int channels)
{
    return QStringLiteral("Audio %1(%2Hz %3Ch)").arg(codec, QLocale().toString(sampleRate)).arg(channels);
}

static QString Text(const AVStream* track, const char* key)
{
    const auto* entry = av_dict_get(track->metadata, key, nullptr, 0);
    return entry ? QString::fromUtf8(entry->value) : QString();
}

QStringList SoundNames(const std::vector<const AVStream*>& tracks)
{
    const auto known = [](const AVStream* track) {
        const AVCodecParameters& sound = *track->codecpar;
        // Only what stands before the first underscore is kept, so pcm_s16le becomes PCM.
        const QString codec = QString(avcodec_get_name(sound.codec_id)).section('_', 0, 0).toUpper();
        return std::pair(SoundName(codec, sound.sample_rate, sound.ch_layout.nb_channels), Text(track, "language"));
    };
    QStringList names;
    std::set<std::pair<QString, QString>> taken;
    for (const AVStream* track : tracks) {
        auto [plain, language] = known(track);
        const auto isAlike = [&](const AVStream* other) { return known(other) == known(track); };
        // The count includes the track itself, hence more than 1. A missing or unreadable bit rate
        // gives 0 and adds nothing.
        if (const int rate = Text(track, "variant_bitrate").toInt(); rate && std::ranges::count_if(tracks, isAlike) > 1)
            plain += QStringLiteral(", %1 kbit/s").arg(rate / 1000);
        names += plain;
        // Tries 2, 3 and so on until the pair is new; equal names in different languages both
        // stay.
        for (int number = 2; !taken.emplace(names.last(), language).second; number++)
            names.last() = plain + ' ' + QString::number(number);
    }
    return names;
}
