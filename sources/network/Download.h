// A file on a server, read on from any place in it.
#pragma once

#include "sources/network/HTTPClient.h"
#include "sources/network/UrlParts.h"

struct TBlockServerLogin {
    QByteArray Name, Password;
};

class IDownload {
public:
    virtual ~IDownload() = default;
    virtual bool GoTo(int64_t position) = 0;      // connects where it must; false: it can't be read from there, for now
    virtual size_t Read(std::span<char> to) = 0;  // what comes next; 0: nothing comes any more
    virtual void Interrupt(bool interrupted) = 0; // any thread: until it is taken back, the others fail at once

    // Fixed by the first GoTo.
    int64_t Size = 0;
    bool HasParts = true; // false: what comes first has to come before the rest, and each new start is at the beginning
};

// Over plain HTTP, or from a server of the block protocol ("vtl2://"). Null: neither has that address. `orWhole`: also
// from a web server that gives no parts of a file. `ledFrom`: an address that redirected to `url`.
std::unique_ptr<IDownload> MakeDownload(
    const TURLParts& url, const TBlockServerLogin& login, bool orWhole, const std::optional<TURLParts>& ledFrom = {});
