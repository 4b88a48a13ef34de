#include "platform/threads/Background.h"

#include <QApplication>
#include <QTemporaryDir>

#include <gtest/gtest.h>

// The platform without a screen says so of every window, and hides what a test has to say.
static QtMessageHandler tell;
static void TellWhatMatters(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    if (!text.startsWith("This plugin does not support "))
        tell(type, context, text);
}

int main(int argc, char** argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen"); // no test needs a screen
    qputenv("SPEECHD_CMD", "false");             // nor a speech server, which may take a minute to start

    // All that a test leaves behind goes with this folder, even what comes when its own is gone: the sound library
    // makes one for each home that has no place for sockets, and the toolkit writes its settings at the end.
    const QTemporaryDir traces(QDir::tempPath() + "/tests-XXXXXX");
    qputenv("TMPDIR", traces.path().toUtf8());
    qputenv("XDG_RUNTIME_DIR", traces.path().toUtf8());

    tell = qInstallMessageHandler(TellWhatMatters);
    QApplication application(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    const int result = RUN_ALL_TESTS();
    // Threads that still read something need the application. Those that hang hold up nobody, as in the player.
    if (!BackgroundEnded(std::chrono::seconds(5))) {
        QDir(traces.path()).removeRecursively();
        std::_Exit(result);
    }
    return result;
}
