// A sound server of the test's own, with a sink of six speakers and one of two.
#pragma once

#include "tests/Media.h"

#include <QDeadlineTimer>

#include <thread>

template <class Ready> bool Soon(Ready ready)
{
    const QDeadlineTimer end(10'000);
    while (!ready() && !end.hasExpired())
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    return !end.hasExpired();
}

class SoundServerTest : public testing::Test {
protected:
    void SetUp() override { StartServer(); }

    void StartServer()
    {
        const QString socket = folder.filePath("socket");
        // On a desktop's bus only one such server may be.
        server.start("env",
            { "HOME=" + folder.path(), "XDG_RUNTIME_DIR=" + folder.path(), "DBUS_SESSION_BUS_ADDRESS=none",
                "pulseaudio", "-n", "--exit-idle-time=60", "-L",
                "module-native-protocol-unix auth-anonymous=1 socket=" + socket, "-L",
                "module-null-sink sink_name=six channel_map=surround-51 channels=6", "-L",
                "module-null-sink sink_name=two", "-L", "module-device-restore" });
        qputenv("PULSE_SERVER", "unix:" + socket.toUtf8());
        ASSERT_TRUE(Soon([] { return Shell("pactl set-default-sink two 2>&1 || true").isEmpty(); }));
    }

    void TearDown() override
    {
        server.kill();
        server.waitForFinished();
        before.isNull() ? qunsetenv("PULSE_SERVER") : qputenv("PULSE_SERVER", before);
    }

    const QByteArray before = qgetenv("PULSE_SERVER");
    QTemporaryDir folder;
    QProcess server;
};
