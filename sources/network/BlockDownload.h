// A file on a server that hands out blocks over one lasting connection. All numbers have 32 bits, the lowest byte
// first; a text is its length and its bytes.
//
//     open   200, name, password, path      answer: the file's size; 0 or less: there is none
//     read   201, offset, length            answer: the length that follows, and so many bytes
#pragma once

#include "sources/network/Download.h"

class TBlockDownload : public IDownload {
public:
    TBlockDownload(const TURLParts& url, const TBlockServerLogin& login);
    bool GoTo(int64_t position) override;
    size_t Read(std::span<char> to) override;
    void Interrupt(bool interrupted) override { client.Interrupt(interrupted); }

    static constexpr int usualPort = 12345;

private:
    bool Open();

    const TURLParts url;
    const TBlockServerLogin login;
    TTcpConnection client;
    std::optional<TIncomingReader> reader;
    int64_t position = 0; // of what is read next
    int64_t left = 0;     // of the block that was asked for
};

// The answers, from what came. Nothing: it was cut off, or makes no sense.
std::optional<int64_t> ReadSizeAnswer(TIncomingReader& from);
std::optional<int64_t> ReadBlockAnswer(TIncomingReader& from, int64_t asked); // the length of what follows
