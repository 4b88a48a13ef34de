#include "sources/midi/MIDIScore.h"

#include "core/streams/ByteReader.h"

#include <algorithm>

namespace {

constexpr uint8_t exclusive = 0xF0, exclusiveGoesOn = 0xF7, meta = 0xFF;
constexpr uint8_t endOfTrack = 0x2F, tempo = 0x51;
constexpr Time microsecond = second / 1'000'000;
constexpr int64_t usualTempo = 500'000; // microseconds for a quarter note

struct TTicked {
    int64_t Tick = 0;
    int64_t Tempo = 0; // a change of it; else an event
    TMIDIEvent Event = {};
};

uint32_t ReadLength(TByteReader& from)
{
    constexpr int longest = 4;
    uint32_t length = 0;
    for (int i = 0; i < longest; i++) {
        const uint8_t byte = from.ReadByte();
        length = length << 7 | (byte & 0x7F);
        if (byte < 0x80)
            break;
    }
    return length;
}

// From `tick` on; answers with its end. What is damaged ends it.
int64_t ReadTrack(TByteReader& track, int64_t tick, std::vector<TTicked>& to)
{
    for (uint8_t running = 0; !track.AtEnd();) {
        tick += ReadLength(track);
        const uint8_t byte = track.ReadByte();
        if (byte == meta) {
            const uint8_t type = track.ReadByte();
            const QByteArrayView body = track.View(ReadLength(track));
            if (type == endOfTrack)
                break;
            if (type == tempo && body.size() == 3)
                to.push_back({ tick, TByteReader(body).ReadBE24() });
        } else if (byte == exclusive || byte == exclusiveGoesOn) {
            QByteArray body = track.ReadBlock(ReadLength(track));
            if (byte == exclusive && body.endsWith(char(exclusiveGoesOn)))
                to.push_back({ tick, 0, { 0, exclusive, 0, 0, body.chopped(1) } });
        } else {
            running = byte < 0x80 ? running : byte;
            TMIDIEvent event { 0, running, byte < 0x80 ? byte : track.ReadByte() };
            const bool hasSecond = event.Kind() != 0xC0 && event.Kind() != 0xD0;
            event.Second = hasSecond ? track.ReadByte() : 0;
            if (running < 0x80 || running >= exclusive || track.HasRunOut() || (event.First | event.Second) >= 0x80)
                break;
            to.push_back({ tick, 0, event });
        }
    }
    return tick;
}

} // namespace

std::optional<TMIDIScore> ReadMIDIScore(QByteArrayView file)
{
    constexpr qsizetype mostBefore = 4096; // an RMI file has it inside
    constexpr auto longest = double(24 * 3600 * second);
    const qsizetype start = file.first(std::min(file.size(), mostBefore)).indexOf("MThd");
    if (start < 0)
        return {};
    TByteReader reader(file.sliced(start + 4));
    TByteReader header = reader.Part(reader.ReadBE32());
    const bool isSuite = header.ReadBE16() == 2; // its tracks follow each other
    header.Skip(2);
    const auto division = int16_t(header.ReadBE16());
    const int framesPerSecond = -(division >> 8), ticksPerFrame = division & 0xFF;
    if (division == 0 || (division < 0 && ticksPerFrame == 0))
        return {};

    std::vector<TTicked> ticked;
    int64_t end = 0;
    while (!reader.AtEnd()) {
        const QByteArrayView kind = reader.View(4);
        TByteReader part = reader.Part(reader.ReadBE32());
        if (kind == "MTrk")
            end = std::max(end, ReadTrack(part, isSuite ? end : 0, ticked));
    }
    std::ranges::stable_sort(ticked, {}, &TTicked::Tick);
    ticked.push_back({ end, usualTempo });

    TMIDIScore score;
    const auto lengthOfTick = [&](int64_t quarter) {
        return division > 0 ? double(quarter * microsecond) / division
                            : double(second) / framesPerSecond / ticksPerFrame;
    };
    double at = 0, tickLength = lengthOfTick(usualTempo);
    int64_t tick = 0;
    for (TTicked& each : ticked) {
        at += double(each.Tick - std::exchange(tick, each.Tick)) * tickLength;
        if (at > longest)
            return {};
        if (each.Tempo) {
            tickLength = lengthOfTick(each.Tempo);
        } else {
            each.Event.At = Time(at);
            score.Events.push_back(std::move(each.Event));
        }
    }
    score.Length = Time(at);
    return score.Events.empty() ? std::nullopt : std::optional(std::move(score));
}
