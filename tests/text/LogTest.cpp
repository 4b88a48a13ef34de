#include "platform/text/Log.h"

#include <gtest/gtest.h>

TEST(Log, SecretsStayOut)
{
    const struct {
        const char *text, *line;
    } cases[] = {
        { "/films/a b.mkv, 3 tracks: video", "/films/a b.mkv, 3 tracks: video" },
        { "zip:///films/a.zip,3", "zip:///films/a.zip,3" },
        { "https://me:p@ss@host:81/live/me/pass/7.ts?key=1 fails", "https://host:81/…/7.ts fails" },
        { "'rtsp://host/a/b/c' and HTTP://host?key=1", "'rtsp://host/…/c' and HTTP://host" },
        { "Says film.ts?u=me&p=pass now", "Says film.ts now" },
        { "Sends\nProxy-Authorization: Basic bWU6\nset-cookie: a=1; b=2\nRange: 5-",
            "Sends\nProxy-Authorization …\nset-cookie …\nRange: 5-" },
        { "'headers' = 'Cookie=a'", "'headers' = 'Cookie …" },
    };
    for (const auto& [text, line] : cases)
        EXPECT_EQ(WithoutSecrets(text), line);
}

TEST(Log, LinesSayWhereTheyComeFrom)
{
    testing::internal::CaptureStderr();
    WriteLog("/home/me/player/engine/Playback.cpp", "Seeks to 5 s\n");
    EXPECT_TRUE(testing::internal::GetCapturedStderr().ends_with(" engine/Playback: Seeks to 5 s\n"));
}

TEST(Log, NothingIsFoundOutWhileNobodyAsks)
{
    if (!isLogging)
        Log("Never ", []() -> int { throw std::logic_error("was asked"); });
}
