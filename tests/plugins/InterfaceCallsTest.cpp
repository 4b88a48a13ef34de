/*
 * Hands work from a second thread to the interface thread: it is done while that thread serves,
 * and refused with false when the thread is stuck in join or answering is switched off.
 */
#include "plugins/messages/InterfaceCalls.h"

#include "tests/FreshMachine.h"

#include <thread>

TEST(InterfaceCalls, AreServedWhileTheInterfaceWaits)
{
    int done = 0;
    std::stop_source over;
    std::thread plugIn([&] {
        for (int i = 0; i < 1000; i++)
            EXPECT_TRUE(DoOnInterface([&] { done++; }));
        // This ends ServeUntil below; without it the join would never be reached.
        over.request_stop();
    });
    ServeUntil(over.get_token());
    plugIn.join();
    EXPECT_EQ(done, 1000);
    QCoreApplication::processEvents(); // nothing comes twice
    EXPECT_EQ(done, 1000);
}

TEST(InterfaceCalls, GiveUpWhenItWaitsForTheThreadItself)
{
    // isTaken starts as true, so the false below must come from DoOnInterface.
    bool isDone = false, isTaken = true;
    std::thread([&] { isTaken = DoOnInterface([&] { isDone = true; }); }).join();
    QCoreApplication::processEvents();
    EXPECT_FALSE(isTaken);
    EXPECT_FALSE(isDone) << "what was given up may point to what is gone";
}

TEST(InterfaceCalls, HoldUpNobodyWhenThePlayerEnds)
{
    AnswerInterfaceCalls(false);
    const auto from = std::chrono::steady_clock::now();
    std::thread([] { EXPECT_FALSE(DoOnInterface([] {})); }).join();
    EXPECT_LT(std::chrono::steady_clock::now() - from, std::chrono::seconds(1));
    AnswerInterfaceCalls(true);
}
