// A file on a web server, mostly one that gives parts of it.
#pragma once

#include "sources/network/Download.h"

class THTTPDownload : public IDownload {
public:
    THTTPDownload(const TURLParts& url, bool orWhole, const TURLParts& first)
        : first(first)
        , place(url)
        , orWhole(orWhole)
    {
    }
    bool GoTo(int64_t position) override;
    size_t Read(std::span<char> to) override;
    void Interrupt(bool interrupted) override { client.Connection.Interrupt(interrupted); }

private:
    bool TakePart(int64_t position);
    bool TakeWhole(int64_t position);

    const TURLParts first; // may have led to the others
    TURLParts place;       // that answered last, and is asked again
    bool asksFirst = false;
    const bool orWhole;
    THTTPClient client;
};

// "bytes 0-9/100". Nothing: it says something else, or not how large the file is.
struct TContentRange {
    int64_t First = 0, Last = 0, Total = 0;
};
std::optional<TContentRange> ParseContentRange(const QByteArray& text);
