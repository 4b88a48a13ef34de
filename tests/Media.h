// tests/Media.h
// Commands of the machine, and media made by ffmpeg when a test first needs it.
#pragma once

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

// What the command prints; one that fails fails the test.
inline QByteArray Shell(const QString& command, const QByteArray& input = {})
{
    QProcess shell;
    shell.start("/bin/sh", { "-c", command });
    shell.write(input);
    shell.closeWriteChannel();
    EXPECT_TRUE(shell.waitForFinished(60'000) && shell.exitCode() == 0)
        << command.toStdString() << ": " << shell.readAllStandardError().toStdString();
    return shell.readAllStandardOutput();
}

// Of this run of the tests.
inline QString Folder()
{
    static QTemporaryDir folder;
    return folder.path();
}

// Made once for all tests. `what` goes to ffmpeg before the name of the file, which may stand in folders of its own.
inline QString Media(const QString& name, const QString& what)
{
    const QString path = Folder() + "/" + name;
    if (!QFile::exists(path))
        Shell("mkdir -p \"$(dirname '" + path + "')\" && ffmpeg -v error -y " + what + " '" + path + "'");
    return path;
}
