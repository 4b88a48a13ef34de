// app/VersionCheck.h
// Finds out whether there is a newer version, without holding up the window.
#pragma once

#include <functional>
#include <memory>
#include <thread>

class TVersionCheck {
public:
    enum TAnswer { IsNewest, HasNewer, Failed };

    // `ask` looks it up, on a thread of its own, and ends soon when it is told to stop.
    TVersionCheck(std::function<TAnswer(std::stop_token)> ask, std::function<void()> showNewer);

    // Who asks by hand hears every answer, else only that there is a newer one. One check runs at a time.
    void Start(bool saysAll);

private:
    const std::function<TAnswer(std::stop_token)> ask;
    const std::function<void()> showNewer;
    bool isRunning = false;
    std::shared_ptr<int> alive = std::make_shared<int>();
    std::jthread worker; // the last member: it uses the others, and is waited for
};
