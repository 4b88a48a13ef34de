// Renders tracker modules with libopenmpt, which is bound when the first one is opened.
#pragma once

#include "platform/graph/MediaType.h"
#include "platform/graph/Time.h"

#include <QByteArray>

#include <memory>
#include <span>

class TMODDecoder {
public:
    explicit TMODDecoder(const QByteArray& bytes);
    ~TMODDecoder();
    explicit operator bool() const; // false: it is no module, or the library isn't there

    static constexpr int SampleRate = 48000, Channels = 2;
    static MediaType Type();

    Time Duration() const;
    void SeekTo(Time position);
    size_t Read(std::span<float> to); // sample frames; 0: the end

private:
    struct TLibrary;
    struct TModule;
    std::unique_ptr<TModule> module;
};
