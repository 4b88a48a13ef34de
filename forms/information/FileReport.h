// What a file holds, as the MediaInfo library tells it, and what the machine is. All of it blocks: ask on a worker.
#pragma once

#include "core/texts/MessageTable.h"

#include <QStringList>

#include <vector>

inline constexpr TMessage fileInfoFailedStr { "FileInfoFailedStr",
    "미디어 정보 라이브러리가 이 파일을 분석하다가 실패했습니다." };

struct TFileDescription {
    enum TState { NoLibrary, NoFile, Unreadable, NotRecognised, Failed, Described };
    struct TStream {
        QString Heading;        // "Video #1"
        QStringList Parameters; // "Width : 320 pixels"
    };

    TState State = NoLibrary;
    QString Name = {};
    std::vector<TStream> Streams = {};
};
TFileDescription DescribeFile(const QString& fileName);

// The file's section and the machine's, as the end of a report. Empty without the library.
QStringList BuildFileInfoReport(const QString& fileName);

QStringList ReportHeading(const QString& title); // between two rules
