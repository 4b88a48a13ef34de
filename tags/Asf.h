// The objects of Windows Media files, and what their headers say without a decoder.
// The names are those of the published "Advanced Systems Format (ASF) Specification", revision 01.20.03.
#pragma once

#include "core/streams/ByteReader.h"
#include "platform/graph/Guid.h"

#include <QStringList>

#include <optional>

namespace Asf {

constexpr Guid Header = "{75B22630-668E-11CF-A6D9-00AA0062CE6C}"_guid;
constexpr Guid FileProperties = "{8CABDCA1-A947-11CF-8EE4-00C00C205365}"_guid;
constexpr Guid StreamProperties = "{B7DC0791-A9B7-11CF-8EE6-00C00C205365}"_guid;
constexpr Guid ContentDescription = "{75B22633-668E-11CF-A6D9-00AA0062CE6C}"_guid;
constexpr Guid ExtendedContentDescription = "{D2D0A440-E307-11D2-97F0-00A0C95EA850}"_guid;
constexpr Guid MetadataLibrary = "{44231C94-9498-49D1-A141-1D134E457054}"_guid; // in the header extension
constexpr Guid HeaderExtension = "{5FBF03B5-A92E-11CF-8EE3-00C00C205365}"_guid;
constexpr Guid ScriptCommand = "{1EFB1A30-0B62-11D0-A39B-00A0C90348F6}"_guid;
constexpr Guid CodecList = "{86D15240-311D-11D0-A3A4-00A0C90348F6}"_guid;
constexpr Guid SimpleIndex = "{33000890-E5B1-11CF-89F4-00A0C90349CB}"_guid;
constexpr Guid AudioMedia = "{F8699E40-5B4D-11CF-A8FD-00805F5C442B}"_guid;

Guid ReadGuid(TByteReader& bytes);

struct TObject {
    Guid Id;
    TByteReader Data;
};

// The next object; none at the end, and none where a size can't be.
std::optional<TObject> Next(TByteReader& objects);

struct TDescriptor { // of an extended content description
    QString Name;
    int Type = 0; // 0: text
    QByteArrayView Value;
};
std::optional<TDescriptor> NextDescriptor(TByteReader& descriptors);

// The bytes of the header object's own objects; none: the file isn't ASF.
std::optional<QByteArray> ReadHeader(QIODevice& file);

} // namespace Asf

// 0: not ASF. 1: ASF. 2: ASF that is complete or has an index, and so can be sought in.
int ProbeAsfStream(QIODevice& file);
int ProbeAsfFile(const QString& fileName); // -1: it can't be opened

// Adds the lyrics and script commands of the header as SAMI lines. Lyrics have no times: theirs count up from the base
// that the subtitle model keeps for such lines.
void ReadAsfLyrics(QIODevice& file, QStringList& lines);
void ReadAsfLyrics(const QString& fileName, QStringList& lines);
