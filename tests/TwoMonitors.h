// Two monitors side by side. The toolkit learns of them as it starts, so the test runs once more, in a process that has
// them:
//
//     if (!HasTwoMonitors())
//         return; // the other process has told
#pragma once

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryFile>

#include <gtest/gtest.h>

inline bool HasTwoMonitors(bool isRightMain = false)
{
    const char *const platform = "QT_QPA_PLATFORM", *const withFile = "offscreen:configfile=";
    if (qgetenv(platform).startsWith(withFile))
        return true;
    QTemporaryFile monitors;
    EXPECT_TRUE(monitors.open());
    QByteArray both = R"({ "screens": [
        { "name": "Left", "x": 0, "y": 0, "width": 1280, "height": 800 },
        { "name": "Right", "x": 1280, "y": 0, "width": 1920, "height": 1080 } ] })";
    monitors.write(isRightMain ? both.replace("Right", "First") : both); // by name, the first is the main one
    monitors.close();
    QProcess again;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(platform, withFile + monitors.fileName());
    again.setProcessEnvironment(environment);
    again.setProcessChannelMode(QProcess::ForwardedChannels);
    const auto& test = *testing::UnitTest::GetInstance()->current_test_info();
    again.start(QCoreApplication::applicationFilePath(),
        { QStringLiteral("--gtest_filter=%1.%2").arg(test.test_suite_name(), test.name()) });
    EXPECT_TRUE(again.waitForFinished(120000) && again.exitCode() == 0);
    return false;
}
