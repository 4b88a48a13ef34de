// Which container a file is, by its first bytes and not by its name.
#pragma once

#include <QByteArrayView>
#include <QString>

enum class TContainerCode {
    Unknown = 0,
    Asf = 10,
    Matroska = 20,
    RealMedia = 30,
    Mp4 = 40,
    ShiftedMp4 = 41, // behind a header of another kind
    Ogg = 50,
    Avi = 60,
    VideoCd = 70, // a track of one, as a file
    TransportStream = 71,
    MpegVideo = 72,
    ProgramStream = 73, // of MPEG-2
    SystemStream = 74,  // that of MPEG-1
    Amv = 80,
};

enum class TContainerKind { Unknown, Asf, Matroska, RealMedia, Mp4, Ogg, Avi, Mpeg, Amv };
constexpr TContainerKind KindOf(TContainerCode code) { return TContainerKind(int(code) / 10); }

constexpr int64_t containerStart = 307200; // bytes to look at

// `fourCC`, of an AVI: the codec of the first stream, "XVID".
TContainerCode DetectContainerFormat(QByteArrayView start, QString* fourCC = nullptr);

// The same of a file. A pipe isn't touched: what is read of it would be lost.
TContainerCode DetectContainerOfFile(const QString& fileName);

QString ContainerName(TContainerKind kind); // "QuickTime or MP4"; empty: unknown
