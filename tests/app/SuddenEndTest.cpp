#include "app/start/SuddenEnd.h"

#include "core/settings/SettingsStore.h"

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
        TSettingsStore settings(file);
        const TSuddenEnd end(settings);
        settings.OpenArea().WriteInteger("VolumeLevel", 7);
        std::exit(0);
    };
    EXPECT_EXIT(loseScreen(), testing::ExitedWithCode(EXIT_FAILURE), "");
    EXPECT_EQ(TSettingsStore(file).OpenArea().ReadInteger("VolumeLevel"), 7);
}
