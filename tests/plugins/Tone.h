// Files for the plug-in in examples/in_tone.c.
#pragma once

#include "tests/Media.h"

struct TTone {
    uint32_t Rate = 44100, Channels = 2, Bits = 16, Width = 0, Height = 0, Pictures = 0;
};

inline QString ToneFile(const QString& name, const TTone& tone, const QByteArray& samples)
{
    QByteArray bytes("TONE");
    bytes.append(reinterpret_cast<const char*>(&tone), sizeof tone);
    bytes.append(QByteArray("A tone in the dark").leftJustified(32, '\0'));
    QFile file(Folder() + "/" + name);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes + samples) > 0);
    return file.fileName();
}
