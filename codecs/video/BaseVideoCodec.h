// One stream of compressed pictures, decoded by one library. Each library has its wrapper; the decoder filter chooses.
#pragma once

#include "codecs/DecoderOptions.h"
#include "platform/filters/PictureCodec.h"

// The player's own numbers of codecs.
enum TVideoCodecId {
    videoH263 = 2,
    videoH264 = 5,
    videoMpeg1 = 6,
    videoMpeg2 = 7,
    videoMpeg4 = 8,
    videoMsMpeg4V1 = 9,
    videoMsMpeg4V2 = 10,
    videoMsMpeg4V3 = 11,
    videoWmv1 = 12,
    videoWmv2 = 13,
    videoWmv3 = 14,
    videoVc1 = 15,
    videoSvq1 = 16,
    videoSvq3 = 17,
    videoFlv1 = 18,
    videoVp3 = 19,
    videoVp5 = 20,
    videoVp6 = 21,
    videoVp6Flash = 22,
    videoRv10 = 23,
    videoRv20 = 24,
    videoDv = 25,
    videoMjpeg = 26,
    videoMjpegB = 27,
    videoIndeo3 = 29,
    videoMsVideo1 = 30,
    videoCinepak = 31,
    videoTheora = 32,
    videoHuffYuv = 33,
    videoFfv1 = 35,
    videoZmbv = 36,
    videoMPng = 37,
    videoCorePng = 38,
    videoCscd = 41,
    videoQpeg = 42,
    videoLoco = 43,
    videoMszh = 44,
    videoZlib = 45,
    videoSp5x = 46,
    video8Bps = 48,
    videoQtRle = 49,
    videoRpza = 50,
    videoTrueMotion1 = 51,
    videoTrueMotion2 = 52,
    videoTscc = 53,
    videoCyuv = 55,
    videoVcr1 = 56,
    videoMsRle = 57,
    videoAsv1 = 58,
    videoAsv2 = 59,
    videoWnv1 = 61,
    videoAasc = 64,
    videoUlti = 65,
    videoSnow = 67,
    videoVp6Alpha = 68,
    videoAmv = 71,
    videoSmc = 92,
    videoReal = 700, // 2 to 4
    videoWindowsScreen = 820,
};

struct TVideoStream {
    int CodecId;
    const MediaType& Type;
    const AVCodecParameters& Track; // the same as FFmpeg has it
    const TDecoderOptions& Options; // outlive the decoder
    int Threads;
};

class TBaseVideoCodec : public PictureCodec {
public:
    // Once, before anything else. False: the library is missing, or doesn't take the stream.
    virtual bool Open(const TVideoStream& stream) = 0;
    virtual QString LibraryName() const = 0; // as a person may know it

    // Whether pictures bring how coarsely their blocks were coded (AV_FRAME_DATA_VIDEO_ENC_PARAMS).
    virtual void ExportQuantisers(bool) { }
};
