#include "forms/tools/VersionCheck.h"
#include "tests/FreshMachine.h"

#include <atomic>

namespace {

class VersionCheck : public FreshMachine { };

TEST_F(VersionCheck, SaysOnlyWhatWasAskedFor)
{
    using enum TVersionCheck::TAnswer;
    for (const bool byHand : { false, true }) {
        for (const auto answer : { IsNewest, HasNewer, Failed }) {
            std::vector<TVersionCheck::TAnswer> heard;
            std::atomic<bool> asked = false;
            TVersionCheck check;
            check.Start([&](std::stop_token) { return asked = true, answer; }, byHand,
                [&](TVersionCheck::TAnswer each) { heard.push_back(each); });
            EXPECT_TRUE(Until([&] { return asked.load(); }));
            const bool isHeard = byHand || answer == HasNewer;
            EXPECT_EQ(Until([&] { return !heard.empty(); }, isHeard ? 5000 : 50), isHeard);
        }
    }
    EXPECT_NE(TVersionCheck::TextOf(Failed), TVersionCheck::TextOf(IsNewest));
}

TEST_F(VersionCheck, EndsWithItsOwnerAndEmptiesOnlyTheProgramsOwnFolder)
{
    ASSERT_TRUE(MakeFolders(UserFolder() + "temp/kept") && MakeFolders(ProgramFolder() + "temp"));
    const QString own = UserFolder() + "temp/old.bin", other = ProgramFolder() + "temp/old.bin";
    ASSERT_TRUE(WriteFile(own, "x") && WriteFile(other, "x"));

    std::atomic<bool> started = false, ended = false;
    bool answered = false;
    {
        TVersionCheck check;
        check.Start(
            [&](std::stop_token stop) {
                started = true;
                while (!stop.stop_requested())
                    usleep(1000);
                ended = true;
                return TVersionCheck::HasNewer;
            },
            true, [&](TVersionCheck::TAnswer) { answered = true; });
        EXPECT_TRUE(Until([&] { return started.load(); }));
    }
    EXPECT_TRUE(ended);
    QCoreApplication::processEvents();
    EXPECT_FALSE(answered);
    EXPECT_FALSE(FileExists(own));
    EXPECT_TRUE(FileExists(other) && FolderExists(UserFolder() + "temp/kept"));
}

} // namespace
