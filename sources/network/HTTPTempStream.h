// What a web server sends without end, or without saying where that is. A station that drops the connection is
// connected again, and its titles are taken out of the sound.
#pragma once

#include "sources/network/HTTPClient.h"
#include "sources/network/StationTitles.h"

#include <QIODevice>

#include <condition_variable>
#include <mutex>

class THTTPTempStream : public QIODevice {
public:
    // False: there is no such stream.
    bool Open(const QString& address);

    std::function<void(const QString& title)> OnTitle = [](const QString&) {}; // on the thread that opens or reads

    bool isSequential() const override { return true; }
    bool IsLost() const { return isLost; } // so it has ended: the station doesn't come back
    void Leave();                          // for good, from any thread

protected:
    qint64 readData(char* data, qint64 length) override; // as much as came
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    bool Connect();
    bool Rest(std::chrono::milliseconds pause);

    TURLParts place;
    THTTPClient client;
    std::optional<TStationTitles> sound;
    bool isStation = false;
    QString name; // the station's, while it names no song
    std::atomic<bool> isLost { false };

    std::mutex lock;
    std::condition_variable left;
    bool isLeft = false; // guarded by lock
};
