// What a server sends, in its order: over a connection, or out of memory, which is how tests and ./fuzz feed the
// readers of answers.
#pragma once

#include <QByteArray>

#include <optional>
#include <span>

class IIncoming {
public:
    virtual ~IIncoming() = default;
    virtual size_t Recv(std::span<char> to) = 0; // waits for the first byte; 0: the end, or nothing comes any more
};

class TIncomingMemory : public IIncoming {
public:
    explicit TIncomingMemory(QByteArray bytes, size_t atOnce = SIZE_MAX) // as many as come with one packet
        : bytes(std::move(bytes))
        , atOnce(atOnce)
    {
    }
    size_t Recv(std::span<char> to) override;

private:
    const QByteArray bytes;
    const size_t atOnce;
    size_t at = 0;
};

// Through a small buffer, for headers and chunks.
class TIncomingReader {
public:
    explicit TIncomingReader(IIncoming& from)
        : from(from)
    {
    }

    size_t ReadSome(std::span<char> to); // at least one byte; 0: the end
    bool Read(std::span<char> to);       // all of it; false: it ended before
    std::optional<QByteArray> Read(qsizetype count);
    std::optional<QByteArray> ReadLine(qsizetype longest); // without its end; nothing: it is longer, or cut off
    QByteArrayView Peek(size_t count);                     // fewer at the end
    bool Skip(int64_t count);

private:
    static constexpr size_t atOnce = 4096;

    void Fill();

    IIncoming& from;
    QByteArray buffer; // what was received and not read yet begins at `at`
    qsizetype at = 0;
};

// As one record of a protocol holds it.
uint32_t LittleEndian(QByteArrayView bytes, qsizetype at, int size = 4); // 0 where it doesn't reach so far
void AppendLittleEndian(QByteArray& to, uint64_t number, int size = 4);
