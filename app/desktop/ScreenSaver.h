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

    void ResetServer();

    std::unique_ptr<TRequest> lit, awake, awakeInGnome;
    QElapsedTimer sinceReset;
};
