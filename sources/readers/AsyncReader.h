// The core of the player's own readers: a filter with one output, from which a splitter pulls the bytes of a stream.
#pragma once

#include "platform/graph/Filter.h"
#include "platform/graph/Roles.h"
#include "sources/readers/AsyncIo.h"

class TAsyncReader;

class TAsyncOutputPin : public OutputPin, public IAsyncReader {
public:
    explicit TAsyncOutputPin(TAsyncReader& reader);

    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;
    Result CheckConnect(Pin& other) override;
    std::vector<MediaType> Types() const override; // the stream's, and then any stream
    bool Accepts(const MediaType& type) const override;
    Result Connected() override; // VFW_E_NO_TRANSPORT: the other side waits for samples, and none would come

    Result SyncRead(int64_t position, std::span<std::byte> to, size_t& actual) override;
    Result Length(int64_t& total, int64_t& available) override;
    bool CanSeek() override { return !Io() || Io()->Stream().CanSeek(); }
    void BeginFlush() override;
    void EndFlush() override;

    TAsyncIo* Io() const; // for queued reads; null: nothing is loaded

private:
    TAsyncReader& reader;
    std::atomic<bool> queriedForAsyncReader { false };
};

class TAsyncReader : public Filter {
public:
    std::vector<Pin*> Pins() override { return { &output }; }
    TAsyncOutputPin& Output() { return output; }

protected:
    TAsyncReader();
    void SetStream(std::unique_ptr<TAsyncStream> stream, const MediaType& type); // while the output is free

private:
    friend class TAsyncOutputPin;
    std::unique_ptr<TAsyncIo> io;
    MediaType type;
    TAsyncOutputPin output;
};
