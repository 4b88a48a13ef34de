#include "platform/threads/Prompt.h"

#include <gtest/gtest.h>

#include <future>

TEST(Prompt, EndsWithTheDialogThatCouldAnswerIt)
{
    std::function<void(int)> dialog;
    auto worker = std::async(std::launch::async,
        [&] { return Prompt<int>({}, [&](std::function<void(int)> then) { dialog = std::move(then); }); });
    while (!dialog)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 10);
    EXPECT_EQ(worker.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
    dialog = {};
    ASSERT_EQ(worker.wait_for(std::chrono::seconds(5)), std::future_status::ready);
    EXPECT_FALSE(worker.get().has_value());
}
