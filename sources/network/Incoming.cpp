#include "sources/network/Incoming.h"

#include <algorithm>

size_t TIncomingMemory::Recv(std::span<char> to)
{
    const size_t count = std::min({ to.size(), size_t(bytes.size()) - at, atOnce });
    std::copy_n(bytes.constData() + at, count, to.data());
    at += count;
    return count;
}

void TIncomingReader::Fill()
{
    buffer.remove(0, std::exchange(at, 0));
    const qsizetype had = buffer.size();
    buffer.resize(had + qsizetype(atOnce));
    buffer.truncate(had + qsizetype(from.Recv(std::span(buffer.data() + had, atOnce))));
}

size_t TIncomingReader::ReadSome(std::span<char> to)
{
    if (at == buffer.size())
        return to.empty() ? 0 : from.Recv(to);
    const size_t count = std::min(to.size(), size_t(buffer.size() - at));
    std::copy_n(buffer.constData() + at, count, to.data());
    at += qsizetype(count);
    return count;
}

bool TIncomingReader::Read(std::span<char> to)
{
    while (!to.empty()) {
        const size_t got = ReadSome(to);
        if (!got)
            return false;
        to = to.subspan(got);
    }
    return true;
}

std::optional<QByteArray> TIncomingReader::Read(qsizetype count)
{
    QByteArray bytes;
    while (bytes.size() < count) { // grows with what comes, whatever was announced
        const qsizetype had = bytes.size(), step = std::min<qsizetype>(count - had, 64 << 10);
        bytes.resize(had + step);
        if (!Read(std::span(bytes.data() + had, size_t(step))))
            return {};
    }
    return bytes;
}

std::optional<QByteArray> TIncomingReader::ReadLine(qsizetype longest)
{
    for (qsizetype searched = 0;;) {
        const qsizetype end = buffer.indexOf('\n', at + searched);
        if (end >= 0 && end - at <= longest) {
            QByteArray line = buffer.sliced(at, end - at);
            at = end + 1;
            if (line.endsWith('\r'))
                line.chop(1);
            return line;
        }
        searched = buffer.size() - at;
        if (searched > longest)
            return {};
        Fill();
        if (buffer.size() - at == searched)
            return {};
    }
}

QByteArrayView TIncomingReader::Peek(size_t count)
{
    for (qsizetype before = -1; size_t(buffer.size() - at) < count && before != buffer.size() - at;) {
        before = buffer.size() - at;
        Fill();
    }
    return QByteArrayView(buffer).sliced(at).first(std::min<qsizetype>(buffer.size() - at, qsizetype(count)));
}

bool TIncomingReader::Skip(int64_t count)
{
    char dropped[4096];
    while (count > 0) {
        const size_t got = ReadSome(std::span(dropped).first(size_t(std::min<int64_t>(count, sizeof dropped))));
        if (!got)
            return false;
        count -= int64_t(got);
    }
    return true;
}

uint32_t LittleEndian(QByteArrayView bytes, qsizetype at, int size)
{
    if (at < 0 || at + size > bytes.size())
        return 0;
    uint32_t number = 0;
    for (int i = 0; i < size; i++)
        number |= uint32_t(uint8_t(bytes[at + i])) << (8 * i);
    return number;
}

void AppendLittleEndian(QByteArray& to, uint64_t number, int size)
{
    for (int i = 0; i < size; i++)
        to += char(number >> (8 * i));
}
