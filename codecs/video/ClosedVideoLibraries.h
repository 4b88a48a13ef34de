// Wrappers whose own libraries are closed and don't exist for this machine. libavcodec has their codecs.
#pragma once

#include "codecs/video/LibAVCodec.h"

template <int... numbers> class TClosedVideoCodec : public TLibAVCodec {
public:
    bool Open(const TVideoStream& stream) override
    {
        return ((stream.CodecId == numbers) || ...) && TLibAVCodec::Open(stream);
    }
};

class TWMV9VideoCodec : public TClosedVideoCodec<videoWmv1, videoWmv2, videoWmv3, videoWindowsScreen> { };
class TRealVideoCodec : public TClosedVideoCodec<videoReal> { };
class TFLV4VideoCodec : public TClosedVideoCodec<videoVp6, videoVp6Flash> { };
