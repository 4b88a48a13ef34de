#include "demux/PacketChain.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

constexpr int64_t shortWay = 16 << 10; // is read, not searched
constexpr int64_t longestTail = 4 << 20;
constexpr Time mostApart = 10 * second;      // tracks in a file; one that is silent for longer has paused or ended
constexpr Time settling = 100 * millisecond; // of a sound decoder
constexpr Time mostOverlap = second / 2;

using TTrackName = std::pair<bool, int>;
TTrackName TrackOf(const TPacketMark& mark) { return { mark.IsPicture, mark.Track }; }

// A place whose first packet is not later than the target, and from which it is a short way to one that is.
// The place is guessed from the times; some steps halve instead, lest uneven rates make the search long.
int64_t Search(const TPacketChain& chain, Time target)
{
    struct TBound {
        int64_t Position;
        Time Start;
    } low { chain.Begin, 0 }, high { chain.End, chain.Length };
    for (int step = 1; high.Position - low.Position > 4 * shortWay; step++) {
        const bool guesses = step % 4 != 0 && low.Start <= target && target < high.Start;
        const double part = guesses ? double(target - low.Start) / double(high.Start - low.Start) : 0.5;
        const int64_t guess = low.Position + int64_t(part * double(high.Position - low.Position));
        TBound found { std::clamp(guess, low.Position + 2 * shortWay, high.Position - 2 * shortWay), high.Start };
        bool isBefore = false;
        chain.Walk(found.Position, [&](const TPacketMark& mark) {
            found.Start = mark.Start;
            isBefore = mark.Start <= target;
            return false;
        });
        (isBefore ? low : high) = found;
    }
    return low.Position;
}

// What lies between some place and the target.
struct TApproach {
    const Time Target;
    const bool Forward;
    const int PictureTrack, SoundTrack;

    std::optional<TPacketMark> KeyBefore = {}, KeyAfter = {}; // both may be at the target
    std::vector<TPacketMark> SoundKeys = {};
    Time Earliest = INT64_MAX;
    bool HasEarlierPicture = false;

    bool Take(const TPacketMark& mark)
    {
        Earliest = std::min(Earliest, mark.Start);
        if (!mark.IsPicture && mark.Track == SoundTrack) {
            if (mark.IsKey)
                SoundKeys.push_back(mark);
            if (PictureTrack < 0)
                return mark.Start <= Target;
        } else if (mark.IsPicture && mark.Track == PictureTrack) {
            HasEarlierPicture |= mark.Start <= Target;
            if (mark.IsKey && mark.Start <= Target)
                KeyBefore = mark;
            if (mark.IsKey && mark.Start >= Target)
                KeyAfter = mark;
            if (KeyAfter || (!Forward && HasEarlierPicture && mark.Start > Target))
                return false;
        }
        return (Forward && PictureTrack >= 0) || mark.Start <= Target + mostApart;
    }

    std::optional<TPacketMark> Key() const { return KeyAfter && (Forward || !KeyBefore) ? KeyAfter : KeyBefore; }
    bool IsSureOfKey() const { return PictureTrack < 0 || KeyBefore || (Forward && KeyAfter && HasEarlierPicture); }

    Time SoundTime() const
    {
        const Time key = Key() ? Key()->Start : Target;
        return (Forward ? key : std::min(key, Target)) - settling;
    }

    std::optional<int64_t> SoundPosition() const
    {
        const auto found = std::find_if(SoundKeys.rbegin(), SoundKeys.rend(),
            [time = SoundTime()](const TPacketMark& mark) { return mark.Start + mark.Duration <= time; });
        return found == SoundKeys.rend() ? std::nullopt : std::optional(found->Position);
    }
};

} // namespace

Time TPacketChain::EndTime() const
{
    struct TLast {
        Time Start = 0, Step = 0, End = 0;
    };
    for (int64_t tail = 4 * shortWay;; tail *= 4) {
        const int64_t from = std::max(Begin, End - tail);
        std::map<TTrackName, TLast> lasts;
        Walk(from, [&](const TPacketMark& mark) {
            TLast& last = lasts.try_emplace(TrackOf(mark), TLast { mark.Start }).first->second;
            if (mark.Start > last.Start)
                last = { mark.Start, mark.Start - last.Start };
            last.End = last.Start + (mark.Duration ? mark.Duration : last.Step);
            return true;
        });
        Time end = 0;
        bool isSure = false;
        for (const auto& [track, last] : lasts) {
            end = std::max(end, last.End);
            isSure |= last.End > last.Start;
        }
        if (isSure || from == Begin || tail >= longestTail)
            return end;
    }
}

bool TPacketChain::ClockJumps() const
{
    constexpr int parts = 4, marksOfEach = 8;
    std::map<TTrackName, TPacketMark> lasts;
    bool jumps = false;
    for (int part = 0; part <= parts && !jumps; part++) {
        int marks = 0;
        Walk(std::max(Begin, std::min(Begin + (End - Begin) / parts * part, End - shortWay)),
            [&](const TPacketMark& mark) {
                TPacketMark& last = lasts.try_emplace(TrackOf(mark), mark).first->second;
                if (mark.Position > last.Position) {
                    jumps = mark.Start < last.Start - mostOverlap;
                    last = mark;
                }
                return !jumps && (part == parts || ++marks < marksOfEach);
            });
    }
    return jumps;
}

TSeekPlace TPacketChain::Find(
    Time target, bool forward, int pictureTrack, int soundTrack, std::optional<int64_t> near) const
{
    if (target <= 0)
        return { Begin, {} };
    const int64_t low = near ? std::clamp(*near, Begin, std::max(Begin, End)) : Search(*this, target);
    for (int64_t back = shortWay;; back *= 3) {
        const int64_t from = std::max(Begin, low - back);
        TApproach way { target, forward, pictureTrack, soundTrack };
        Walk(from, [&](const TPacketMark& mark) { return way.Take(mark); });

        const auto key = way.Key();
        const auto sound = way.SoundPosition();
        const bool needsSound = soundTrack >= 0 && way.Earliest > way.SoundTime() - mostApart;
        const auto keyTime = key ? std::optional(key->Start) : std::nullopt;
        if (way.IsSureOfKey() && (sound || !needsSound))
            return { std::min(key ? key->Position : End, sound.value_or(key ? End : from)), keyTime };
        if (from == Begin)
            return { Begin, keyTime };
    }
}
