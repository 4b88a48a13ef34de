// What the machine's splitter does for subtitles.
#pragma once

#include "platform/filters/Ffmpeg.h"
#include "platform/graph/AttachedFonts.h"
#include "platform/graph/Time.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>

class Container;

bool IsFontFile(const QByteArray& name, const QByteArray& mediaType); // of what a film brings along
std::vector<AttachedFont> FontsAmong(std::span<AVStream* const> streams);

// A sample of MP4's timed text as UTF-8, with <b>, <i> and <u>. Empty between lines. 3GPP TS 26.245, section 5.17.
QByteArray TextOfTimedText(QByteArrayView sample);
void MakePlainText(const AVStream& stream, AVPacket& packet); // leaves other kinds alone

struct LongSubtitle {
    Time start, end; // by the file's own times
};
using LongSubtitlesReader = std::function<std::vector<LongSubtitle>(Time longerThan)>;

// Some containers store a line where it begins, so a seek would miss those that began before the key frame.
class EarlierSubtitles {
public:
    static constexpr Time usualLookBack = 10 * second; // further only where somebody waits for it

    EarlierSubtitles();
    EarlierSubtitles& operator=(EarlierSubtitles&&) noexcept;
    ~EarlierSubtitles();

    // Who knows how long lines last: libavformat's index has only where they begin. It is asked once, by the first
    // seek.
    void FindLongOnesWith(LongSubtitlesReader reader) { readLongOnes = std::move(reader); }

    // The container has gone to this key frame, and stands there again afterwards. The packets are those of the
    // selected streams from so long before it, without those that are known to be over, and the known long ones
    // that still run. A server isn't asked for them: that would hold up every seek. Where they are far, it asks now and
    // then whether it may go on. Nothing: it mayn't, and the next call does.
    std::optional<std::vector<PacketPtr>> Before(
        Container& container, Time keyFrame, const std::function<bool()>& mayGoOn = [] { return true; },
        Time lookBack = usualLookBack);
    Time From() const { return from; } // where the packets of the last time begin

    // Nothing lists them, so finding them takes long. The container stays where it is, and may go on before. Many
    // containers lead to those that still run by themselves, but to no more.
    static bool AreFarToSeek(const Container& container, bool areMoreWanted = false);

private:
    std::unique_ptr<Container> scout; // looks for them then
    LongSubtitlesReader readLongOnes;
    std::optional<std::vector<LongSubtitle>> lasting; // all whose length is known
    std::vector<PacketPtr> packets;                   // of the last time: steps of single pictures read nothing
    Time readFor = 0, lookedBack = 0, from = 0;
    bool isUnderWay = false; // the scout, where it gave way
};
