// What other programs of the same user may ask, through the socket of app/start/Instance.h. Only numbers and copied
// text come in: commands by their names, the requests, buttons and messages of plug-ins by their numbers, and the codes
// of a VTLCopyData. Records and addresses stay inside, and are answered by "0".
#pragma once

#include <QByteArrayList>

#include <functional>
#include <memory>

struct TPlayer;

class TOutsideDoor {
public:
    enum TCode { // and their arguments
        AddFile = 100,
        AddFileToo = 1100,
        Request = 11000, // an argument, and the request that it is for
        Command = 22000, // a command's name or number, or a query's code; a number
    };

    explicit TOutsideDoor(TPlayer& player)
        : player(player)
    {
    }

    // "PlayStopCmd", "100 /a.mkv". The answer comes when it is done, and says so if it has failed.
    using TReply = std::function<void(const QByteArray& answer)>;
    void Ask(const QByteArray& line, const TReply& reply);

    QByteArray Answer(int number, const QByteArray& text); // at once. "22000", "PlayStopCmd": a number, or a text

private:
    class TSeeks;

    void RunCommand(const QByteArray& name, const QByteArray& argument);
    QByteArray AnswerCommand(const QByteArray& nameOrNumber, int argument);

    TPlayer& player;
    std::shared_ptr<TSeeks> seeks; // made with the first question
};
