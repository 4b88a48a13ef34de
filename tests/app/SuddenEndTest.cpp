#include "app/start/SuddenEnd.h"

#include "core/settings/SettingsStore.h"
#include "filterbase/PlugInModule.h"
#include "tests/FreshMachine.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <cstdlib>
#include <future>
#include <thread>

TEST(SuddenEnd, StoresTheSettingsAndDestroysNothing)
{
    const QTemporaryDir folder;
    const QString file = folder.path() + "/settings.ini";
    const auto loseScreen = [&] {
        struct TTable {
            ~TTable() { std::_Exit(99); } // a thread may still look at it
        };
        static const TTable table;
        TSettingsStore settings(file);
        const TSuddenEnd end(settings);
        settings.OpenArea().WriteInteger("VolumeLevel", 7);
        std::exit(0);
    };
    EXPECT_EXIT(loseScreen(), testing::ExitedWithCode(EXIT_FAILURE), "");
    EXPECT_EQ(TSettingsStore(file).OpenArea().ReadInteger("VolumeLevel"), 7);
}

class PlugInsAtWork : public FreshMachine { };

// One that ends the program itself would do so at every start.
TEST_F(PlugInsAtWork, AreLeftOutOnlyWhereTheyEndTheProgram)
{
    const auto loseScreen = [this] {
        const TSuddenEnd end(Settings);
        std::promise<void> begun;
        std::thread([&] {
            const TPlugInTrial elsewhere("/slow.so");
            begun.set_value();
            std::this_thread::sleep_for(std::chrono::hours(1));
        }).detach();
        begun.get_future().wait();
        const TPlugInTrial here("/ends.so");
        std::exit(0);
    };
    EXPECT_EXIT(loseScreen(), testing::ExitedWithCode(EXIT_FAILURE), "");
    EXPECT_EQ(TakeNewCrashes(), QStringList("/ends.so"));
}
