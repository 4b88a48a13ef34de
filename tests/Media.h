// Commands of the machine, and media made by ffmpeg when a test first needs it.
#pragma once

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

// What the command prints; one that fails fails the test.
inline QByteArray Shell(const QString& command, const QByteArray& input = {})
{
    // Not by QProcess, after whose kind of fork the thread sanitizer gives up.
    const QTemporaryDir folder;
    const auto write = [&](const char* name, const QByteArray& bytes) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    };
    const auto read = [&](const char* name) {
        QFile file(folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    write("command", command.toLocal8Bit());
    write("in", input);
    const QString line =
        QStringLiteral("timeout 240 sh '%1/command' <'%1/in' >'%1/out' 2>'%1/error'").arg(folder.path());
    EXPECT_EQ(std::system(line.toLocal8Bit()), 0) << command.toStdString() << ": " << read("error").toStdString();
    return read("out");
}

// The folder belongs to this run of the tests.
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
