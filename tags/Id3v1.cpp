#include "tags/Id3v1.h"

#include "tags/Bytes.h"

// https://id3.org/ID3v1
void TID3v1::ReadFromFile(QIODevice& file)
{
    *this = {};
    const QByteArray block = ReadAt(file, file.size() - 128, 128);
    TBytes bytes = QByteArrayView(block);
    if (block.size() < 128 || bytes.Take(3) != "TAG")
        return;
    Exists = true;
    Title = TagText(bytes.Take(30));
    Artist = TagText(bytes.Take(30));
    Album = TagText(bytes.Take(30));
    Year = TagText(bytes.Take(4));
    const QByteArrayView comment = bytes.Take(30);
    const char separator = comment[28], track = comment[29];
    if ((separator == 0 && track != 0) || (separator == ' ' && track != ' ')) {
        VersionID = 2;
        Track = uchar(track);
    }
    Comment = TagText(VersionID == 2 ? comment.first(28) : comment);
    GenreID = bytes.Byte();
}
