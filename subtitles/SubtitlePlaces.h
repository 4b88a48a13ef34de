// Where the times and texts of a subtitle file stand in it.
#pragma once

#include <QByteArray>
#include <QRegularExpression>
#include <QString>

#include <optional>
#include <vector>

// Each byte, or each unit of UTF-16, is one character, so that nothing is lost. No code page has the signs that times
// and tags are made of inside of a letter.
QString RawOf(QByteArrayView bytes, const QByteArray& encoding);
QByteArray BytesOf(QStringView raw, const QByteArray& encoding);
std::optional<QString> RawOfText(const QString& text, const QByteArray& encoding); // nothing: it lacks a letter
QString TextOfRaw(QStringView raw, const QByteArray& encoding);

struct TFileSpot {
    qsizetype At = 0, Size = 0;
};

struct TFileTime : TFileSpot {
    int64_t Ms = 0;
    double Unit = 1; // ms, in which it counts
    bool IsClock = true;
};

struct TFileCaption {
    TFileSpot Whole {}, Text {};
    TFileSpot Settings {};    // behind its times; in WebVTT they say where it stands
    int Start = -1, End = -1; // among the times
    QString Class {};         // of SAMI
    int Number = 0;           // see TCaptionLine::Caption; 0: it isn't read
    int Row = 0;              // which one of a line of lyrics
    bool IsLastRow = true;
    TFileSpot Own {}; // what goes where something else stays that it shares a time or words with

    // In SAMI several languages may have one time, and in lyrics several times the same words. They follow each other.
    bool Shares(const TFileCaption& other) const { return Start == other.Start || Whole.At == other.Whole.At; }
};

struct TFilePlaces {
    std::vector<TFileTime> Times;
    std::vector<TFileCaption> Captions; // of the formats whose lines can be changed

    double Unit() const; // ms, in which the file counts
};

// "<SYNC Start=1000 End=2000><P Class=KRCC>text": several paragraphs may share a time.
TFilePlaces FindSyncs(QStringView raw);
// SubRip and WebVTT: a name or number, a line with the times, and lines of text.
TFilePlaces FindCues(QStringView raw, bool isWebVtt);
// "{24}{48}text" counts pictures, "[10][20]text" tenths of a second.
TFilePlaces FindFrames(QStringView raw, double rate);
// "[01:30.50]text". A line may have several times, but one with a time for each word is no caption that can be changed.
TFilePlaces FindLyrics(QStringView raw);
// The times of any other format: all that the groups capture.
TFilePlaces FindTimes(QStringView raw, const QRegularExpression& lineWithTimes);

QStringView PartOf(QStringView raw, const TFileSpot& spot);

// Another time with as many digits and the same signs. In SubRip a fraction counts ms.
QString ClockLike(QStringView old, int64_t ms, bool countsMs);
