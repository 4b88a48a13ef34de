#include "app/start/SuddenEnd.h"

#include "core/settings/TntRegistry.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <cstdlib>

TEST(SuddenEnd, StoresTheSettingsAndDestroysNothing)
{
    const QTemporaryDir folder;
    const QString file = folder.path() + "/settings.ini";
    const auto loseScreen = [&] {
        struct TTable {
            ~TTable() { std::_Exit(99); } // a thread may still look at it
        };
        static const TTable table;
        TTntRegistry settings(file);
        const TSuddenEnd end(settings);
        settings.OpenArea().WriteInteger("VolumeLevel", 7);
        std::exit(0);
    };
    EXPECT_EXIT(loseScreen(), testing::ExitedWithCode(EXIT_FAILURE), "");
    EXPECT_EQ(TTntRegistry(file).OpenArea().ReadInteger("VolumeLevel"), 7);
}
