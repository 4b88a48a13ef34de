// Keeps the screen lit while a film plays, and the computer awake while music does.
#pragma once

#include <QElapsedTimer>

#include <memory>

class TScreenSaver {
public:
    TScreenSaver();
    ~TScreenSaver();

    // As often as wanted.
    void Prevent(bool on);
    void PreventSleep(bool on); // which a lit screen prevents too

private:
    class TRequest;
    class TIdleLock;

    void ResetServer();

    std::unique_ptr<TRequest> lit, awake, awakeInGnome;
    std::unique_ptr<TIdleLock> litByMachine;
    QElapsedTimer sinceReset;
};
