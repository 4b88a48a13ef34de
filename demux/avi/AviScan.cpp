#include "demux/avi/AviScan.h"

#include "platform/filters/Ffmpeg.h"

#include <QtEndian>

using namespace std::chrono_literals;

namespace {

constexpr int64_t stepSize = 1 << 20;
constexpr int chunksOfStep = 1000;

// Data that are still coming.
constexpr auto pollInterval = 50ms;
constexpr auto longestWait = 50s;

constexpr uint32_t plausibleSize = 1 << 20; // a larger chunk must be followed by another

uint32_t Number(QByteArrayView bytes, qsizetype at)
{
    return at + 4 <= bytes.size() ? qFromLittleEndian<uint32_t>(bytes.data() + at) : 0;
}

// ISO/IEC 14496-2 section 6.2.5: the two bits behind the start code of a picture are 0 where it needs no other.
bool IsMpeg4Key(QByteArrayView start)
{
    const qsizetype picture = start.indexOf(QByteArrayView("\0\0\1\xB6", 4));
    return picture >= 0 && picture + 4 < start.size() && (start[picture + 4] & 0xC0) == 0;
}

// The forerunners of MPEG-4 have no start code.
bool IsEarlyMpeg4Key(QByteArrayView start) { return !start.isEmpty() && (start[0] & 0xC0) == 0; }

constexpr qsizetype longestKeyMark = 4096; // some encoders write long notes before the picture

} // namespace

TAviKeyTest AviKeyTestOf(uint32_t compression)
{
    const AVCodecTag* const tags[] = { avformat_get_riff_video_tags(), nullptr };
    const AVCodecID codec = av_codec_get_id(tags, compression);
    const AVCodecDescriptor* about = avcodec_descriptor_get(codec);
    if (about && about->type == AVMEDIA_TYPE_VIDEO && (about->props & AV_CODEC_PROP_INTRA_ONLY))
        return [](QByteArrayView) { return true; };
    switch (codec) {
    case AV_CODEC_ID_MPEG4:
        return IsMpeg4Key;
    case AV_CODEC_ID_MSMPEG4V2:
    case AV_CODEC_ID_MSMPEG4V3:
        return IsEarlyMpeg4Key;
    default:
        return nullptr;
    }
}

// ---- the walk -------------------------------------------------------------------------------------

TAviWalk::TAviWalk(IByteSource& source, std::vector<TAviKeyTest> keyTests, int64_t from)
    : source(source)
    , file(source)
    , keyTests(std::move(keyTests))
    , position(from)
{
}

void TAviWalk::SetPatience(bool waitsForSuccessors)
{
    isPatient = waitsForSuccessors;
    file = TByteReader(source);
}

// The head of a chunk of pictures, sound or an index, as far as eight bytes can tell.
bool TAviWalk::IsChunk(QByteArrayView head, int64_t at) const
{
    constexpr uint16_t kinds[] = { 'w' | 'b' << 8, 'd' | 'b' << 8, 'd' | 'c' << 8, 'i' | 'v' << 8, '_' | '_' << 8,
        'x' | 'x' << 8 };
    const uint32_t id = Number(head, 0);
    const bool isKnown = AviStreamNumber(id) < keyTests.size() && std::ranges::count(kinds, uint16_t(id >> 16)) > 0;
    return isKnown && at + aviChunkHeadSize + Number(head, 4) <= file.Size();
}

// Something else that may stand between the chunks.
bool TAviWalk::IsPart(QByteArrayView head, int64_t at) const
{
    const uint32_t id = Number(head, 0);
    constexpr uint32_t others[] = { FourCC("LIST"), FourCC("RIFF"), FourCC("JUNK"), FourCC("JUNQ"), FourCC("idx1") };
    const bool isIndex = uint16_t(id) == ('i' | 'x' << 8) && AviStreamNumber(id >> 16) < keyTests.size();
    return (isIndex || std::ranges::count(others, id) > 0)
        && (id == FourCC("LIST") || id == FourCC("RIFF") || at + aviChunkHeadSize + Number(head, 4) <= file.Size());
}

// The end of the data is as good as a successor.
bool TAviWalk::IsFollowed(int64_t end)
{
    end += end & 1;
    if (end >= file.Size())
        return true;
    file.SeekTo(end);
    const QByteArrayView head = file.Peek(aviChunkHeadSize);
    return head.size() < aviChunkHeadSize ? !isPatient : IsChunk(head, end) || IsPart(head, end);
}

bool TAviWalk::Step(std::vector<TChunk>& found)
{
    const int64_t stepEnd = position + stepSize;
    for (int chunks = 0; position < stepEnd && chunks < chunksOfStep; chunks++) {
        file.SeekTo(position);
        const QByteArrayView head = file.Peek(aviChunkHeadSize);
        if (head.size() < aviChunkHeadSize)
            return false;
        const uint32_t id = Number(head, 0), size = Number(head, 4);
        if (id == FourCC("LIST") || id == FourCC("RIFF"))
            position += aviChunkHeadSize + 4;
        else if (IsPart(head, position))
            position += aviChunkHeadSize + size + (size & 1);
        else if (IsChunk(head, position) && TakeChunk(id, size, found))
            continue;
        else if (isPatient || id == FourCC("idx1")) // whose entries look like chunks
            return false;
        else
            return FindNext();
    }
    return true;
}

// False: what follows shows that it isn't what it seems to be.
bool TAviWalk::TakeChunk(uint32_t id, uint32_t size, std::vector<TChunk>& found)
{
    const size_t stream = AviStreamNumber(id);
    TIndexedSample sample { .Position = position, .Size = size, .IsKey = true };
    if (const TAviKeyTest isKey = keyTests[stream]) {
        file.Skip(aviChunkHeadSize);
        sample.IsKey = isKey(file.Peek(std::min<int64_t>(size, longestKeyMark)));
    }
    const int64_t end = position + aviChunkHeadSize + size;
    if ((isPatient || size > plausibleSize) && !IsFollowed(end))
        return false;
    found.push_back({ stream, sample });
    position = end + (end & 1);
    return true;
}

// Goes to the next place where one chunk follows another.
bool TAviWalk::FindNext()
{
    const int64_t searchEnd = position + stepSize;
    for (int64_t at = position + 1; at < searchEnd;) {
        file.SeekTo(at);
        const QByteArrayView bytes = file.Peek(TByteReader::bufferSize);
        if (bytes.size() < aviChunkHeadSize) {
            position = at;
            return false;
        }
        qsizetype i = 0;
        while (i + aviChunkHeadSize <= bytes.size() && !IsChunk(bytes.sliced(i, aviChunkHeadSize), at + i))
            i++;
        at += i;
        if (i + aviChunkHeadSize > bytes.size())
            continue;
        if (IsFollowed(at + aviChunkHeadSize + Number(bytes, i + 4))) {
            position = at;
            return true;
        }
        at++;
    }
    position = searchEnd;
    return true;
}

// ---- ahead of the film ----------------------------------------------------------------------------

TAviScan::TAviScan(IByteSource& source, std::vector<TAviKeyTest> keyTests, int64_t from)
    : source(source)
    , position(from)
    , walk(source, std::move(keyTests), from)
{
}

TAviScan::~TAviScan()
{
    if (!ahead.joinable())
        return;
    ahead.request_stop();
    source.Interrupt(true);
    ahead.join();
    source.Interrupt(false);
}

std::vector<TAviWalk::TChunk> TAviScan::Take()
{
    std::lock_guard hold(foundLock);
    return std::exchange(found, {});
}

// False: nothing new.
bool TAviScan::Step()
{
    std::lock_guard hold(walkLock);
    const TSupply supply = source.Supply(); // asked first: when it has come, so have the last bytes
    const bool isComing = isPatient && (supply == TSupply::Growing || supply == TSupply::Arriving);
    if (std::exchange(wasComing, isComing) || isComing)
        walk.SetPatience(isComing);
    std::vector<TAviWalk::TChunk> fresh;
    const int64_t before = position;
    const bool goesOn = walk.Step(fresh);
    position = walk.Position();
    isWaiting = !goesOn && isComing;

    const auto now = std::chrono::steady_clock::now();
    if (position != before || !isWaiting)
        movedAt = now;
    isPatient &= now - movedAt < longestWait;

    std::lock_guard holdFound(foundLock);
    found.insert(found.end(), fresh.begin(), fresh.end());
    foundCount += fresh.size();
    hasEnded = (!goesOn && !isComing) || foundCount > TSampleIndex::mostSamples;
    return goesOn || hasEnded || position != before;
}

bool TAviScan::GoOn()
{
    if (hasEnded)
        return false;
    if (Step())
        return true;
    std::this_thread::sleep_for(pollInterval);
    std::byte next[1];
    (void)source.ReadAt(position, next); // fails when the wait is called off
    return true;
}

void TAviScan::RunAhead()
{
    ahead = std::jthread([this](std::stop_token stop) {
        while (!stop.stop_requested()) {
            try {
                if (!GoOn())
                    return;
            } catch (const EReadFailed&) { // a seek calls off all reads for a moment
                std::this_thread::sleep_for(pollInterval);
            }
        }
    });
}
