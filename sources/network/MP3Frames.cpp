#include "sources/network/MP3Frames.h"

namespace {

constexpr qsizetype headerSize = 4;

std::optional<TMpegAudioHeader> HeaderAt(QByteArrayView bytes)
{
    const auto header = ParseMpegAudioHeader(bytes);
    return header && header->Layer == 3 && header->Length > headerSize && header->SampleRate > 0 ? header
                                                                                                 : std::nullopt;
}

} // namespace

bool TMP3Frames::FollowsAt(qsizetype at, const TMpegAudioHeader& before) const
{
    const auto header = HeaderAt(QByteArrayView(buffer).sliced(at));
    return header && header->SampleRate == before.SampleRate && header->Version == before.Version;
}

QByteArray TMP3Frames::Next(TMP3Sound& sound, int& samples)
{
    qsizetype at = 0;
    QByteArray frame;
    while (at + headerSize <= buffer.size()) {
        const auto header = HeaderAt(QByteArrayView(buffer).sliced(at));
        // A few bytes can look like a header by chance, so the first must be followed by another.
        if (header && buffer.size() < at + header->Length + (isInStep ? 0 : headerSize))
            break;
        if (header && (isInStep || FollowsAt(at + header->Length, *header))) {
            frame = buffer.sliced(at, header->Length);
            sound = { header->SampleRate, header->Channels, header->BitRate };
            samples = header->Samples;
            isInStep = true;
            at += header->Length;
            break;
        }
        isInStep = false;
        const qsizetype next = buffer.indexOf('\xFF', at + 1);
        at = next < 0 ? buffer.size() : next;
    }
    buffer.remove(0, at);
    return frame;
}
