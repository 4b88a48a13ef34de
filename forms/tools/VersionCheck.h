// Finds out whether there is a newer version, without holding up the window. It ends before its owner goes.
#pragma once

#include <QString>

#include <functional>
#include <memory>
#include <thread>

class TVersionCheck {
public:
    enum TAnswer { IsNewest, HasNewer, Failed };
    static QString TextOf(TAnswer answer); // for one who asked by hand; empty for a newer one, which has its own window

    // `ask` looks it up on a thread of its own, and ends soon when it is told to stop. Who asks by hand hears every
    // answer, on the interface thread; else only that there is a newer version. One check runs at a time.
    void Start(std::function<TAnswer(std::stop_token)> ask, bool byHand, std::function<void(TAnswer)> answered);

private:
    bool isRunning = false;
    std::shared_ptr<int> alive = std::make_shared<int>();
    std::jthread worker; // the last member: it is waited for while the others are still there
};
