#include "demux/matroska/MkvBlocks.h"

#include <numeric>

namespace {

constexpr uint32_t timestampId = 0xE7, positionId = 0xA7, prevSizeId = 0xAB, silentTracksId = 0x5854,
                   simpleBlockId = 0xA3, blockGroupId = 0xA0;
constexpr uint32_t blockId = 0xA1, blockDurationId = 0x9B, referenceBlockId = 0xFB, discardPaddingId = 0x75A2;

constexpr uint32_t outsideClusters[] = { clusterId, cuesId, tagsId, seekHeadId, chaptersId, attachmentsId, infoId,
    tracksId, voidId, crcId };
constexpr uint32_t insideClusters[] = { simpleBlockId, blockGroupId, timestampId, positionId, prevSizeId,
    silentTracksId };

bool IsAmong(uint32_t id, std::span<const uint32_t> ids) { return std::ranges::find(ids, id) != ids.end(); }

// Section 10.3. The reader stands at the first frame afterwards.
std::vector<int64_t> ReadLaceSizes(TByteReader& data, TMkvBlock::TLacing lacing)
{
    const int count = data.ReadByte() + 1;
    if (lacing == TMkvBlock::Fixed)
        return std::vector<int64_t>(size_t(count), data.Left() / count);

    std::vector<int64_t> sizes;
    for (int i = 0; i < count - 1; i++) {
        int64_t size = 0;
        if (lacing == TMkvBlock::Xiph) {
            for (int part = 255; part == 255; size += part)
                part = data.ReadByte();
        } else if (i == 0) {
            size = ReadEbmlNumber(data).value_or(-1);
        } else {
            const auto difference = ReadSignedEbmlNumber(data);
            size = difference ? sizes.back() + *difference : -1;
        }
        if (size < 0 || size > data.Left())
            return {};
        sizes.push_back(size);
    }
    sizes.push_back(data.Left() - std::reduce(sizes.begin(), sizes.end()));
    return sizes.back() < 0 ? std::vector<int64_t>() : sizes;
}

} // namespace

bool TMkvBlockReader::Belongs(const TElementHead& head) const
{
    if (head.Id == clusterId) // it ends the open one, whatever size that had
        return true;
    if (head.IsOpenEnded || head.Size > stream->Left())
        return false;
    if (next < clusterHead.End())
        return head.End() <= clusterHead.End();
    return IsAmong(head.Id, outsideClusters) || (clusterHead.IsOpenEnded && IsAmong(head.Id, insideClusters));
}

// Without one it stays where it is: the file may grow.
bool TMkvBlockReader::FindCluster()
{
    static constexpr QByteArrayView mark("\x1F\x43\xB6\x75", 4);
    stream->SeekTo(std::max(next + 1, searchedEnd));
    for (QByteArrayView bytes; (bytes = stream->Peek(TByteReader::bufferSize)).size() >= mark.size();) {
        if (const qsizetype at = bytes.indexOf(mark); at >= 0) {
            next = stream->Tell() + at;
            return true;
        }
        stream->Skip(bytes.size() - mark.size() + 1);
        searchedEnd = stream->Tell();
    }
    return false;
}

// Enters clusters and notes their times. It steps over every other element, and leaves the stream at its value.
std::optional<TElementHead> TMkvBlockReader::NextElement()
{
    std::optional<TElementHead> head;
    for (;;) {
        stream->SeekTo(next);
        head = ReadElementHead(*stream);
        if (head && Belongs(*head))
            break;
        if (!FindCluster())
            return {};
    }
    if (head->Id == clusterId) {
        cluster.Position = next;
        clusterHead = *head;
    } else if (head->Id == timestampId) {
        cluster.Timestamp = TElement(head->Id, stream->View(head->Size)).Number();
    }
    next = head->Id == clusterId ? head->Start : head->End();
    return head;
}

std::optional<TMkvBlock> TMkvBlockReader::ReadBlockHead(const TElementHead& head)
{
    constexpr int keyFlag = 0x80;
    const auto track = ReadEbmlNumber(*stream);
    TMkvBlock block;
    block.Timestamp = cluster.Timestamp + int16_t(stream->ReadBE16());
    const int flags = stream->ReadByte();
    block.IsKey = flags & keyFlag;
    block.Lacing = TMkvBlock::TLacing(flags >> 1 & 3);
    block.Cluster = cluster.Position;
    block.DataStart = stream->Tell();
    block.DataSize = head.End() - block.DataStart;
    if (!track || *track > INT32_MAX || block.DataSize < 0)
        return {};
    block.Track = int(*track);
    return block;
}

std::optional<TMkvBlock> TMkvBlockReader::ReadBlockGroup(const TElementHead& group)
{
    std::optional<TMkvBlock> block;
    int64_t duration = 0, padding = 0;
    bool hasReference = false;
    while (stream->Tell() < group.End()) {
        const auto head = ReadElementHead(*stream);
        if (!head || head->End() > group.End())
            break;
        const auto value = [&] { return TElement(head->Id, stream->View(head->Size)); };
        // clang-format off
        switch (head->Id) {
        case blockId:          block = ReadBlockHead(*head); break;
        case blockDurationId:  duration = value().Number(); break;
        case discardPaddingId: padding = value().SignedNumber(); break;
        case referenceBlockId: hasReference = true; break;
        }
        // clang-format on
        stream->SeekTo(head->End());
    }
    if (block) {
        block->Duration = duration;
        block->DiscardPadding = padding;
        block->IsKey = !hasReference;
    }
    return block;
}

std::optional<TMkvBlock> TMkvBlockReader::NextBlock()
{
    while (const auto head = NextElement()) {
        if (head->Id != simpleBlockId && head->Id != blockGroupId)
            continue;
        if (const auto block = head->Id == simpleBlockId ? ReadBlockHead(*head) : ReadBlockGroup(*head))
            return block;
    }
    return {};
}

std::optional<TMkvCluster> TMkvBlockReader::NextCluster()
{
    if (stream->Size() < 0 || clusterHead.End() <= stream->Size())
        next = std::max(next, clusterHead.End());
    while (const auto head = NextElement()) {
        if (head->Id == timestampId)
            return cluster;
    }
    return {};
}

void TMkvBlockReader::SkipInCluster(int64_t relativePosition)
{
    if (relativePosition < clusterHead.Size)
        next = std::max(next, clusterHead.Start + relativePosition);
}

std::vector<QByteArray> TMkvBlockReader::ReadFrames(const TMkvBlock& block)
{
    stream->SeekTo(block.DataStart);
    QByteArray bytes = stream->ReadBlock(block.DataSize);
    std::vector<QByteArray> frames;
    if (block.Lacing == TMkvBlock::None) {
        frames.push_back(std::move(bytes));
        return frames;
    }
    TByteReader data(bytes);
    for (const int64_t size : ReadLaceSizes(data, block.Lacing))
        frames.push_back(data.ReadBlock(size));
    return frames;
}
