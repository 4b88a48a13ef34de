#include "platform/filters/MatroskaLength.h"

#include <QByteArray>

#include <bit>

namespace {

// https://www.rfc-editor.org/rfc/rfc9559 section 5.1.3
constexpr QByteArrayView clusterMark("\x1F\x43\xB6\x75", 4);
constexpr uint64_t checksumId = 0xBF, timestampId = 0xE7, blockGroupId = 0xA0, blockId = 0xA1, simpleBlockId = 0xA3;

class ElementReader {
public:
    explicit ElementReader(QByteArrayView bytes)
        : bytes(bytes)
    {
    }

    uint64_t Number(int count) // 0 behind the end
    {
        uint64_t number = 0;
        for (int i = 0; i < count; i++)
            number = number << 8 | (at < bytes.size() ? uint8_t(bytes[at++]) : 0);
        return number;
    }
    uint64_t Id() { return Number(LengthOfNext()); }
    uint64_t Size()
    {
        const int length = LengthOfNext();
        return Number(length) & ((uint64_t(1) << 7 * length) - 1);
    }
    void Skip(uint64_t count) { at += qsizetype(std::min<uint64_t>(count, uint64_t(bytes.size() - at))); }
    qsizetype At() const { return at; }
    bool AtEnd() const { return at >= bytes.size(); }

private:
    int LengthOfNext() const { return AtEnd() ? 1 : std::min(std::countl_zero(uint8_t(bytes[at])) + 1, 8); }

    const QByteArrayView bytes;
    qsizetype at = 0;
};

std::optional<int64_t> LatestTimeIn(QByteArrayView cluster)
{
    std::optional<int64_t> latest;
    int64_t start = -1;
    ElementReader elements(cluster.sliced(clusterMark.size()));
    elements.Size(); // often unknown
    while (!elements.AtEnd()) {
        const uint64_t id = elements.Id(), size = elements.Size();
        const qsizetype value = elements.At();
        if (start < 0 && id != timestampId && id != checksumId) // it only looks like a cluster
            return {};
        if (id == blockGroupId)
            continue;
        if (id == timestampId) {
            start = int64_t(elements.Number(int(std::min<uint64_t>(size, 7))));
        } else if (id == blockId || id == simpleBlockId) {
            elements.Size(); // the track's number
            latest = std::max(latest.value_or(0), start + int16_t(elements.Number(2)));
        }
        elements.Skip(size - std::min(size, uint64_t(elements.At() - value)));
    }
    return latest;
}

} // namespace

std::optional<int64_t> LastMatroskaTime(IAsyncReader& reader, int64_t most)
{
    constexpr int64_t first = 256 << 10;
    int64_t length = 0, available = 0;
    (void)reader.Length(length, available);
    for (int64_t size = first; size <= most; size *= 4) {
        QByteArray tail(qsizetype(std::min(size, std::max<int64_t>(length, 0))), Qt::Uninitialized);
        size_t got = 0;
        if (Failed(reader.SyncRead(length - tail.size(), std::as_writable_bytes(std::span(tail)), got)))
            return {};
        tail.truncate(qsizetype(got));
        qsizetype left = 4 * tail.size(); // to be looked through: a damaged file may consist of marks
        for (qsizetype at = tail.size(); at > 0 && (at = tail.lastIndexOf(clusterMark, at - 1)) >= 0;) {
            if ((left -= tail.size() - at) < 0)
                break;
            if (const auto time = LatestTimeIn(QByteArrayView(tail).sliced(at)))
                return time;
        }
        if (size >= length)
            break;
    }
    return {};
}
