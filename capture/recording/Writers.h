// What a recording can become. None of them takes the place of a file that is there.
#pragma once

#include "capture/recording/ClipLead.h"
#include "capture/recording/EncodedSound.h"
#include "capture/recording/Recording.h"
#include "codecs/encoders/EncoderPlugIns.h"

// The sound as it comes, one block after the other.
std::unique_ptr<IRecordingWriter> MakeSoundWriter(const QString& fileName, TSoundEncoding encoding);
std::unique_ptr<IRecordingWriter> MakeSoundWriter(const QString& fileName, const TEncoderData& encoder); // a plug-in's

// Pictures and sound by their own times, counted from the first picture. Later sizes and formats become the first.
struct TClipWishes {
    QString FileName;
    TClipContainer Container = MatroskaClip;
    int Encoder = 1, Quality = 90;
    TSoundEncoding Sound = { NoSound };
    TSoundFormat SoundFormat = {};
    std::shared_ptr<ICaptionSource> Captions = {}; // null: none are drawn
    // The lead is for pictures that aren't encoded.
    TLeadWishes Lead = {};
    Orientation Turn = {}; // what has to be done to them; only MP4 and its like say so everywhere
};
std::unique_ptr<IRecordingWriter> MakeClipWriter(const TClipWishes& wishes);

// A file for each picture: the stem, a number that goes on where the folder's end, and the extension.
struct TSeriesWishes {
    QString Stem;
    int Format = JpegFormat;
    QSize Size = {}; // empty: each picture's own
    std::shared_ptr<ICaptionSource> Captions = {};
};
std::unique_ptr<IRecordingWriter> MakeSeriesWriter(const TSeriesWishes& wishes);
