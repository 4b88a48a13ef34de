// A way to wait, and folders of its own for each test, as a fresh machine has them.
#pragma once

#include "core/settings/SettingsStore.h"
#include "platform/text/Files.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <unistd.h>

template <class Ready> bool Until(Ready ready, int ms = 60000)
{
    QElapsedTimer timer;
    timer.start();
    while (!ready() && timer.elapsed() < ms) {
        QCoreApplication::processEvents();
        usleep(1000);
    }
    return ready();
}

class FreshMachine : public testing::Test {
protected:
    FreshMachine()
    {
        qputenv("HOME", folder.path().toUtf8());
        SetFoldersForTests(folder.path() + "/program", folder.path() + "/user");
    }

    void Ship(const QString& name, const QByteArray& text) // beside the program
    {
        MakeFolders(FolderOf(folder.path() + "/program/data/" + name));
        ASSERT_TRUE(WriteFile(folder.path() + "/program/data/" + name, text));
    }

private:
    static QString FolderOf(const QString& name) { return name.section('/', 0, -2); }

    QTemporaryDir folder;

protected:
    TSettingsStore Settings { folder.path() + "/user/settings.ini" };
};
