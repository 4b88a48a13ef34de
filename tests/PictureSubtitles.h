// A Blu-ray's subtitles, which ffmpeg copies but can't make. On a frame of 320 x 180 a white box of 40 x 10 shows from
// each first time to the second, in ms.
#pragma once

#include "tests/Media.h"

#include <QtEndian>

// https://blog.thescorpius.com/index.php/2017/07/15/presentation-graphic-stream-sup-files-bluray-subtitle-format/
inline QString PictureSubtitles(const QString& name, std::initializer_list<std::pair<int, int>> times)
{
    QByteArray stream;
    const auto add = [&](int ms, const char* kind, const QByteArray& content) {
        char head[10] = { 'P', 'G' };
        qToBigEndian(uint32_t(ms) * 90, head + 2);
        char size[2];
        qToBigEndian(uint16_t(content.size()), size);
        stream += QByteArray(head, sizeof head) + QByteArray::fromHex(kind) + QByteArray(size, sizeof size) + content;
    };
    const QByteArray row = QByteArray::fromHex("00A801 0000"); // 40 pixels of colour 1
    for (const auto& [from, to] : times) {
        add(from, "16", QByteArray::fromHex("0140 00B4 10 0000 80 00 00 01 0000 00 00 008C 0096"));
        add(from, "14", QByteArray::fromHex("00 00 01 EB 80 80 FF"));
        add(from, "15", QByteArray::fromHex("0000 00 C0 000036 0028 000A") + row.repeated(10));
        add(from, "80", {});
        add(to, "16", QByteArray::fromHex("0140 00B4 10 0001 00 00 00 00"));
        add(to, "80", {});
    }
    QFile file(Folder() + "/" + name);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(stream) == stream.size());
    return file.fileName();
}
