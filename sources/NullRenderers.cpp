#include "sources/NullRenderers.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"

#include <algorithm>

static bool HasSubtype(const MediaType& type, std::initializer_list<Guid> subtypes)
{
    return std::ranges::count(subtypes, type.subtype) > 0;
}

Result TNullRenderer::Receive(SampleRef sample)
{
    const std::optional<Time> start = sample->start;
    lastEnd = std::max(lastEnd, sample->stop.value_or(start.value_or(0)));
    sample.reset();
    SetReady();
    return (start ? WaitForStreamTime(*start) : WaitForRun()) ? S_OK : S_FALSE;
}

void TNullRenderer::EndOfStream() { (void)WaitForStreamTime(lastEnd); }

Guid TNullVideoRenderer::ClassId() const { return CLSID_NullVideoRenderer; }
Guid TNullDecodedVideoRenderer::ClassId() const { return CLSID_NullDecodedVideoRenderer; }
Guid TNullAudioRenderer::ClassId() const { return CLSID_NullAudioRenderer; }
Guid TNullDecodedAudioRenderer::ClassId() const { return CLSID_NullDecodedAudioRenderer; }

bool TNullVideoRenderer::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Video || type.subtype == MEDIASUBTYPE_MPEG2_VIDEO;
}

bool TNullDecodedVideoRenderer::AcceptsInput(const MediaType& type) const
{
    constexpr Guid argb1555 = "{297C55AF-E209-4CB3-B757-C76D6B9C88A8}"_guid;
    constexpr Guid argb4444 = "{6E6415E6-5C24-425F-93CD-80102B3D1CCA}"_guid;
    constexpr Guid a2r10g10b10 = "{2F8BB76D-B644-4550-ACF3-D30CAA65D5C5}"_guid;
    constexpr Guid a2b10g10r10 = "{576F7893-BDF6-48C4-875F-AE7B81834567}"_guid;
    return type.major == MEDIATYPE_Video
        && HasSubtype(type,
            { MEDIASUBTYPE_YV12, MEDIASUBTYPE_I420, SubtypeOf("YUYV"), MEDIASUBTYPE_IYUV, SubtypeOf("YVU9"),
                SubtypeOf("Y411"), SubtypeOf("Y41P"), MEDIASUBTYPE_YUY2, MEDIASUBTYPE_YVYU, MEDIASUBTYPE_UYVY,
                SubtypeOf("Y211"), MEDIASUBTYPE_RGB1, MEDIASUBTYPE_RGB4, MEDIASUBTYPE_RGB8, MEDIASUBTYPE_RGB565,
                MEDIASUBTYPE_RGB555, MEDIASUBTYPE_RGB24, MEDIASUBTYPE_RGB32, argb1555, argb4444, MEDIASUBTYPE_ARGB32,
                a2r10g10b10, a2b10g10r10 });
}

bool TNullAudioRenderer::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Audio || type.major == MEDIATYPE_Midi
        || HasSubtype(type,
            { MEDIASUBTYPE_MPEG2_AUDIO, MEDIASUBTYPE_DOLBY_AC3, MEDIASUBTYPE_DVD_LPCM_AUDIO, MEDIASUBTYPE_DTS,
                MEDIASUBTYPE_SDDS, MEDIASUBTYPE_MPEG1AudioPayload, MEDIASUBTYPE_MPEG1Audio });
}

bool TNullDecodedAudioRenderer::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Audio
        && HasSubtype(type,
            { MEDIASUBTYPE_PCM, MEDIASUBTYPE_IEEE_FLOAT, MEDIASUBTYPE_DRM_Audio, MEDIASUBTYPE_DOLBY_AC3_SPDIF,
                MEDIASUBTYPE_RAW_SPORT, MEDIASUBTYPE_SPDIF_TAG_241h });
}
