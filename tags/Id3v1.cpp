#include "tags/Id3v1.h"

#include "core/streams/ByteReader.h"
#include "tags/TagText.h"

#include <QIODevice>

// https://id3.org/ID3v1
void TID3v1::ReadFromFile(QIODevice& file)
{
    *this = {};
    const QByteArray block = ReadAt(file, file.size() - 128, 128);
    TByteReader bytes(block);
    if (block.size() < 128 || bytes.View(3) != "TAG")
        return;
    Exists = true;
    Title = TagText(bytes.View(30));
    Artist = TagText(bytes.View(30));
    Album = TagText(bytes.View(30));
    Year = TagText(bytes.View(4));
    const QByteArrayView comment = bytes.View(30);
    const char separator = comment[28], track = comment[29];
    if ((separator == 0 && track != 0) || (separator == ' ' && track != ' ')) {
        VersionID = 2;
        Track = uchar(track);
    }
    Comment = TagText(VersionID == 2 ? comment.first(28) : comment);
    GenreID = bytes.ReadByte();
}
