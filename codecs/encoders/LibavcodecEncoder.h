// Encodes pictures with one of sixteen encoders of libavcodec, at a constant quality. No picture refers to a later one,
// so packets come in the order of their pictures, one for each.
#pragma once

#include "codecs/encoders/AudioEncoder.h"
#include "codecs/encoders/PictureConverter.h"

#include <QStringList>

struct TVideoEncoding {
    int Encoder = 0;   // in EncoderNames
    int Quality = 90;  // 0 to 100
    QSize Size;        // what an encoder can't take is cut or shrunk to fit
    QSize Aspect = {}; // of the whole picture; empty: not said
    Time FrameDuration = 0;
    AVColorSpace Matrix = AVCOL_SPC_UNSPECIFIED;
    AVColorTransferCharacteristic Transfer = AVCOL_TRC_UNSPECIFIED;
    AVFieldOrder Fields = AV_FIELD_PROGRESSIVE;
    bool HasGlobalHeader = false; // the container wants the stream's headers apart from its packets
};

class TLibavcodecEncoder {
public:
    static QStringList EncoderNames();
    static bool HasQuality(int encoder); // else it loses nothing

    bool Open(const TVideoEncoding& encoding); // false: the library lacks the encoder, or refuses
    ParametersPtr Parameters() const;          // with the four-character code
    AVRational TimeBase() const { return context->time_base; }

    // A picture of any layout and size, shown so many times wider than high. One of another size or shape keeps its
    // own, between black bars. Packets are appended; their times count pictures.
    bool EncodeFrame(Frame picture, double shape, TPackets& packets);
    bool Finish(TPackets& packets); // gives what it still holds

private:
    CodecPtr context;
    TPictureConverter converter;
    uint32_t fourCC = 0;
    QSize givenSize, usedSize; // the second is the first without the edge that is cut
    double givenShape = 0;     // 0: not said
    int64_t count = 0;
};
