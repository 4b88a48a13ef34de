// A parser alone, without a graph, beside what ffprobe finds in the same file.
//
//     EXPECT_EQ(DifferencesFromFfprobe(Media("a.flv", "-f lavfi -i testsrc=d=3"), ProbeFlvParser), "");
//
// For a folder of files, with who keeps each and why not (DEMUX_PARSERS, names from Parsers.cpp, may be left out):
//
//     DEMUX_FOLDER=films DEMUX_PARSERS=ogg,flv test_demux --gtest_also_run_disabled_tests --gtest_filter='*AFolder'
#pragma once

#include "demux/DemuxContext.h"
#include "tests/Media.h"

#include <string>

// What may differ, and by how much.
struct TLeeway {
    // The frames are the same, but have other bytes around them (ADTS headers, start codes) or in another order.
    bool PicturesAreReframed = false;
    bool SoundIsReframed = false;

    Time PictureTimes = millisecond;
    Time SoundTimes = 2 * millisecond;
    Time Length = 100 * millisecond;
    int Seeks = 60;
};

// One line for each kind of difference; empty: none. A file that isn't kept is a difference. Compared are:
// - the tracks of each kind, in their order: sizes, rates, channels;
// - the packets of every track: bytes, times, key frames. Sound, and pictures that aren't framed, may be cut at other
//   places. Of subtitles only the times count;
// - the length, with the end of the last packet;
// - seeks to random times, to key frames and behind the last, both ways, and to 0: see TDemuxParser::Seek.
std::string DifferencesFromFfprobe(const QString& file, TParserProbe probe, const TLeeway& leeway = {});

// Empty: the parser keeps it. Else the reason of the hand-over, or "not taken".
std::string WhyNotKept(const QByteArray& bytes, TParserProbe probe);

// Throws where the parser doesn't keep it.
std::unique_ptr<TDemuxContext> Opened(const QByteArray& bytes, TParserProbe probe);

// From where the file stands to its end.
struct TAllPackets {
    std::vector<TDemuxPacket> Pictures, Sound, Subtitles;
};
TAllPackets ReadAllPackets(TDemuxContext& context);

QByteArray BytesOfFile(const QString& file);
QString FileOfBytes(const QString& name, const QByteArray& bytes); // in Folder()
