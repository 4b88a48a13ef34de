// An address as the first filter of a graph. Nobody can pull its bytes: a film on the web may lie in a thousand parts,
// and a camera has none. Who takes it apart speaks to the server itself.
#pragma once

#include "platform/graph/Filter.h"
#include "platform/graph/Roles.h"

inline constexpr Guid CLSID_URLReader = "{E436EBB6-524F-11CE-9F53-0020AF0BA770}"_guid;

// What its output pin answers to who speaks to the server.
class IAddress {
public:
    virtual ~IAddress() = default;
    virtual QByteArray Address() const = 0;    // for libavformat
    virtual QByteArray Proxy() const = 0;      // "http://proxy:8080", through which it is asked; empty: none of its own
    virtual bool IsInterrupted() const = 0;    // asked all the time: then let go of the server at once
    std::atomic<bool> HasRefused { false };    // although time was given for its last connection to end
    std::atomic<bool> HasLength { false };     // in bytes, which a channel lacks; known once a film is opened
    static const char* const allowedProtocols; // what an address may lead to: never a file or a device
};

class AddressReader : public Filter, public IFileSourceFilter, public IInterruptible {
public:
    AddressReader();
    Guid ClassId() const override { return CLSID_URLReader; }
    std::vector<Pin*> Pins() override { return { &output }; }

    Result Load(const QString& address, const MediaType* type = nullptr) override; // doesn't ask the server yet
    QString FileName() const override { return address; }
    void Interrupt() override { isLeft = true; }
    bool HasLength() const { return output.HasLength; }

private:
    class ReaderPin : public OutputPin, public IAsyncReader, public IAddress {
    public:
        explicit ReaderPin(AddressReader& reader);
        std::vector<MediaType> Types() const override;

        Result SyncRead(int64_t, std::span<std::byte>, size_t& actual) override;
        Result Length(int64_t& total, int64_t& available) override;
        bool CanSeek() override { return false; }
        void BeginFlush() override { isFlushing = true; }
        void EndFlush() override { isFlushing = false; }

        QByteArray Address() const override;
        QByteArray Proxy() const override;
        bool IsInterrupted() const override { return isFlushing || reader.isLeft; }

    private:
        AddressReader& reader;
        std::atomic<bool> isFlushing { false };
    };

    QString address;
    std::atomic<bool> isLeft { false }; // for good
    ReaderPin output;
};
