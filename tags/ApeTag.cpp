#include "tags/ApeTag.h"

#include "core/streams/ByteReader.h"
#include "tags/TagText.h"

#include <QIODevice>

namespace {

constexpr int footerSize = 32;
constexpr int longestKey = 255;
constexpr int longestText = 250;
constexpr uint64_t mostItems = 1000;

constexpr std::pair<const char*, QString TAPEtag::*> fields[] = {
    { "title", &TAPEtag::Title },
    { "artist", &TAPEtag::Artist },
    { "album", &TAPEtag::Album },
    { "year", &TAPEtag::Year },
    { "genre", &TAPEtag::Genre },
    { "comment", &TAPEtag::Comment },
    { "copyright", &TAPEtag::Copyright },
};

} // namespace

// https://wiki.hydrogenaud.io/index.php?title=APEv2_specification
void TAPEtag::ReadFromFile(QIODevice& file)
{
    *this = {};
    const int64_t end = file.size() - (ReadAt(file, file.size() - 128, 3) == "TAG" ? 128 : 0);
    const QByteArray block = ReadAt(file, end - footerSize, footerSize);
    TByteReader footer(block);
    if (footer.View(8) != "APETAGEX")
        return;
    Exists = true;
    Version = int(footer.ReadLE(4));
    Size = int64_t(footer.ReadLE(4));
    const uint64_t count = std::min(footer.ReadLE(4), mostItems);

    int64_t item = end - Size;
    for (uint64_t i = 0; i < count && item >= 0 && item < end - footerSize; i++) {
        const QByteArray start = ReadAt(file, item, 8 + longestKey + 1 + longestText);
        TByteReader bytes(start);
        const int64_t length = int64_t(bytes.ReadLE(4));
        bytes.Skip(4); // flags
        const qsizetype keyLength = start.indexOf('\0', 8) - 8;
        if (keyLength < 0)
            return;
        const QByteArray key = bytes.View(keyLength).toByteArray().trimmed().toLower();
        bytes.Skip(1);
        const QByteArrayView value = bytes.View(std::min<int64_t>(length, longestText));
        QString text = Version <= 1000 ? TagText(value) : TagTextUtf8(value);
        text.replace(QChar(0), QStringLiteral(", ")); // between several artists
        for (const auto& [name, field] : fields) {
            if (key == name)
                this->*field = text;
        }
        if (key == "track")
            Track = TagNumber(text, 0);
        item += 8 + keyLength + 1 + length;
    }
}
