// The devices that a test sees, as long as this lives. See StandIn.h for what stands in the folder.
#pragma once

#include "tests/Media.h"

class DeviceFolder {
public:
    DeviceFolder() { qputenv("STANDIN_DEVICES", folder.path().toLocal8Bit()); }
    ~DeviceFolder() { qunsetenv("STANDIN_DEVICES"); }

    void Write(const QString& name, const QByteArray& bytes) const
    {
        const QString path = folder.filePath(name);
        EXPECT_TRUE(QDir().mkpath(path.section('/', 0, -2)));
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    }
    void Remove(const QString& name) const { EXPECT_TRUE(QFile::remove(folder.filePath(name))); }
    void Link(const QString& name, const QString& to) const { EXPECT_TRUE(QFile::link(to, folder.filePath(name))); }

    // Grey pictures of 64x48, one after another.
    static QByteArray Pictures(std::initializer_list<int> brightness)
    {
        constexpr int pixels = 64 * 48;
        QByteArray bytes;
        for (const int grey : brightness) {
            for (int i = 0; i < pixels; i++)
                bytes += QByteArray(1, char(grey)) + '\x80';
        }
        return bytes;
    }

    const QTemporaryDir folder;
};
