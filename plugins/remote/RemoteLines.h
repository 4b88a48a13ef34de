// What the servers of remote controls say: a line for each press of a button, and for each moment that it is held.
#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

enum class TRemoteProtocol {
    WinLIRC, // "0000000000001 00 play myremote": a code, how often, the button and the remote control
    UICE,    // "play|0": the button and how often
};

struct TRemotePress {
    QString Button;
    int Repeat = 0; // 0: it was pressed just now
    bool operator==(const TRemotePress&) const = default;
};

class TRemoteLines {
public:
    explicit TRemoteLines(TRemoteProtocol protocol)
        : protocol(protocol)
    {
    }

    // The presses that these bytes complete. Lines may come in pieces, or several at once; what is no press, such as
    // the server's own notices, is left out.
    std::vector<TRemotePress> Take(QByteArrayView bytes);

private:
    const TRemoteProtocol protocol;
    QByteArray unfinished;
};
