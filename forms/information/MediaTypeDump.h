// Media types and bytes, written out for reports.
#pragma once

#include "platform/graph/MediaType.h"

#include <QStringList>

QString GuidName(const Guid& id); // "MEDIATYPE_Video", or "Unknown"

// Field by field. A format block that is too short for its kind is only shown as bytes.
QStringList MediaTypeDump(const MediaType& type);

// Two lines: "Major Type: Video - Sub Type: YV12", and what the format block says.
QString MediaTypeDescription(const MediaType& type);

// 64 lines of 16 bytes; zeros stand for those that aren't there.
constexpr int dumpedBytes = 1024;
QStringList BinaryDump(QByteArray bytes);
