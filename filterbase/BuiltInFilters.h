// The player's own filters, by class identifier. They are registered at the start, in engine/builder/OwnFilters.cpp:
//
//     RegisterBuiltInFilter<TStreamSwitcherFilter>(CLSID_StreamSwitcherFilter);
//
// The graph builder knows when each is worth trying, and passes over those that aren't there.
#pragma once

#include "filterbase/FilterContext.h"
#include "platform/graph/Filter.h"

#include <functional>

struct TBuiltInRequest {
    Guid ClassId;
    TFilterContext Context = {};
    bool IsReserve = false; // a decoder that is tried when all others have failed
    int CacheSize = 0;      // of a reader, in MiB; 0: none
};

using TMakeBuiltIn = std::function<std::shared_ptr<Filter>(const TBuiltInRequest&)>; // may answer null

void RegisterBuiltInFilter(const Guid& classId, TMakeBuiltIn make);
template <class Made> void RegisterBuiltInFilter(const Guid& classId)
{
    RegisterBuiltInFilter(classId, []([[maybe_unused]] const TBuiltInRequest& request) {
        if constexpr (std::is_constructible_v<Made, TFilterContext>)
            return std::make_shared<Made>(request.Context);
        else
            return std::make_shared<Made>();
    });
}

std::shared_ptr<Filter> CreateBuiltInFilter(const TBuiltInRequest& request); // null: there is none

// clang-format off

// The splitter, by the parser that it is to use. It reads a file by itself too.
inline constexpr Guid CLSID_AsfParser             = "{187463A0-5BB7-11D3-ACBE-0080C75E246E}"_guid;
inline constexpr Guid CLSID_Mp4Parser             = "{AC902F01-2D33-4A9A-9B55-D8FC615822A3}"_guid;
inline constexpr Guid CLSID_ProgramStreamParser   = "{C3AC1E9A-23C6-4E16-B07A-84EAFEC4F5CE}"_guid;
inline constexpr Guid CLSID_TransportStreamParser = "{6B2EFD0F-22EC-4E69-82C4-7B4E11C80C98}"_guid;
inline constexpr Guid CLSID_OggParser             = "{6FDE2441-7BAB-4F98-85CE-5B6E49F5FD2E}"_guid;
inline constexpr Guid CLSID_MatroskaParser        = "{8FFF2B7A-135C-40E4-B40A-C41F6335EACB}"_guid;
inline constexpr Guid CLSID_RealMediaParser       = "{F4A1F1D4-99DA-44EA-97D0-C1EE4840C222}"_guid;
inline constexpr Guid CLSID_RealAudioParser       = "{3955CA6F-D7FF-47DC-9C06-BF5C4DC1B4FE}"_guid;
inline constexpr Guid CLSID_MpegAudioParser       = "{69A058E7-7DA2-486A-87C6-553A81589AA1}"_guid;
inline constexpr Guid CLSID_AacParser             = "{DC5C87C7-D6CF-4DC1-A7AA-4BAD55D53629}"_guid;
inline constexpr Guid CLSID_AviParser             = "{406380F9-3345-4B54-9B5A-7854A7E21C78}"_guid;
inline constexpr Guid CLSID_AmvParser             = "{B746F6A4-7BB9-4280-9C02-4D55785B921E}"_guid;
inline constexpr Guid CLSID_FlvParser             = "{2ED10FF9-0EE6-4A65-B414-3524C9AF9973}"_guid;
inline constexpr Guid CLSID_NsvParser             = "{23D3FE5F-052F-45DC-BD98-BCA3A8795FD9}"_guid;
inline constexpr Guid CLSID_AmrParser             = "{0A4F4810-F5B4-4BF6-8552-9CFC5BF95F3A}"_guid;

// Sources that decode by themselves, by what they read.
inline constexpr Guid CLSID_MP3Source      = "{422A3AF6-0B1D-42CB-AAF9-7DFD8EB2FCEF}"_guid;
inline constexpr Guid CLSID_OggSource      = "{8716F38B-AB4B-4E78-BB64-47031773DBAE}"_guid;
inline constexpr Guid CLSID_FlacSource     = "{7168FF20-FFBD-41C8-92A8-8EB49ED3AE91}"_guid;
inline constexpr Guid CLSID_MusepackSource = "{2F453446-DA5E-4551-AEB4-34F961A02D3B}"_guid;
inline constexpr Guid CLSID_MonkeySource   = "{B286B0F5-B9CD-42F5-9F9A-46FAEC943069}"_guid;
inline constexpr Guid CLSID_TtaSource      = "{1B99E3D9-286C-4D57-9725-2ADB7792949D}"_guid;
inline constexpr Guid CLSID_AlacSource     = "{AE3B27E0-2EE7-4D8E-8598-86DD335E24B7}"_guid;
inline constexpr Guid CLSID_WavPackSource  = "{74E53F2E-157D-4F5F-BA2D-9ED68B7E8C9E}"_guid;
inline constexpr Guid CLSID_MODSource      = "{17D42531-9BA6-40FA-AEC7-6A26CC958839}"_guid;

// Sources that take whole items apart, in place of outside players.
inline constexpr Guid CLSID_ASFSplitter     = "{3C1B7C52-7D0C-4B0E-9C53-5C2E5F8D7A31}"_guid;
inline constexpr Guid CLSID_ImageSource     = "{5D0A9C56-3E0B-4E3C-8F77-1C2A9B64D3E8}"_guid;
inline constexpr Guid CLSID_MPlayerSplitter = "{637ADF5A-C210-4BD9-B694-81D9F10EF01A}"_guid;
inline constexpr Guid CLSID_QTMediaSource   = "{980A3EAB-C8F1-4BD3-8600-F2F2784E9EEE}"_guid;
inline constexpr Guid CLSID_RealMediaSource = "{B21A6C0D-5E0F-4A5B-8F0B-2B7D0E2A9C64}"_guid;

// Other sources and readers.
inline constexpr Guid CLSID_AVIMediaSource    = "{D67684C2-21FF-4AC3-98BA-8D682310D495}"_guid;
inline constexpr Guid CLSID_VideoSource       = "{32761537-38E3-4DF4-B59E-C80D48309FD3}"_guid; // shows the pictures of the playlist
inline constexpr Guid CLSID_ShoutcastSource   = "{05CCE074-1C7E-49CA-8012-31FABEECE51B}"_guid;
inline constexpr Guid CLSID_URLFileReader     = "{B37C2E04-5644-479F-A428-1D2FAC4F1C3A}"_guid;
inline constexpr Guid CLSID_StreammingReader  = "{3E0B6C0A-6B0F-4C64-9E5D-5A1C0D0B7F21}"_guid; // bytes that come in their order only
inline constexpr Guid CLSID_NetworkReader     = "{7B1C54B2-0C0D-4E0B-8C57-6F0C3B9D1A44}"_guid; // Windows Media, as its servers send it
inline constexpr Guid CLSID_CDDAReader        = "{4844B438-6207-49FA-9906-168C0012E755}"_guid;
inline constexpr Guid CLSID_CDXAReader        = "{2756735E-8ED6-45F9-9DA0-898002D47B98}"_guid;
inline constexpr Guid CLSID_ISOCDXAReader     = "{DD387955-A3A1-47A4-8DF2-ABE65875F16A}"_guid;
inline constexpr Guid CLSID_VTSReader         = "{00719D09-BEB2-437F-81FD-DB5535487D1F}"_guid;
inline constexpr Guid CLSID_FLCSource         = "{4EB08C2C-B4A8-49E4-8140-37354F4E22D8}"_guid;
inline constexpr Guid CLSID_AC3DTSSource      = "{7DE28E4C-FFC9-424F-81D0-F9812F2930DF}"_guid;
inline constexpr Guid CLSID_WavAC3DTSSource   = "{9954D7A3-39B1-42B8-86D8-F4AB25FF2B9E}"_guid;
inline constexpr Guid CLSID_ISOFileReader     = "{63A2E8CF-A864-4811-8E7E-D4415058B8B9}"_guid;
inline constexpr Guid CLSID_ArchiveFileReader = "{AFD55F9D-EBC8-48A7-883F-13141377FB40}"_guid;
inline constexpr Guid CLSID_AsyncFileReader   = "{EEEA19AA-1458-45D1-B955-654F7691E0A8}"_guid;

// Decoders and transforms.
inline constexpr Guid CLSID_FFVideoCodec          = "{4228522C-3725-4F45-A25F-E9885F42B404}"_guid;
inline constexpr Guid CLSID_FFAudioCodec          = "{E1E7653A-BB1F-4ABE-8CCF-1393AB093E49}"_guid;
inline constexpr Guid CLSID_AC3Compressor         = "{FE040AF5-2C40-4EC5-A4EB-B0A5DB00302A}"_guid;
inline constexpr Guid CLSID_AVI2DTSTransform      = "{ACD6660A-8AD4-4115-8885-73F19C13CA7A}"_guid;
inline constexpr Guid CLSID_StreamSwitcherFilter  = "{95D9425B-91EE-43D7-B40A-03BB02E06F30}"_guid;
inline constexpr Guid CLSID_SwitcherInPlaceFilter = "{7AAF92A8-4871-4AFB-868B-F96BF325AFAD}"_guid;

// Renderers.
inline constexpr Guid CLSID_CrossfadingRenderer = "{C70BD94C-ABB7-409B-B95A-EC0285FF3D8C}"_guid;
inline constexpr Guid CLSID_CCRendererFilter    = "{57F9DA51-680F-4E36-A7FB-99321E7F16E4}"_guid;
inline constexpr Guid CLSID_CaptionRenderFilter = "{F37D0B0F-CB34-4154-B6B4-AF051C238C95}"_guid;
inline constexpr Guid CLSID_NullTextRenderer    = "{9E62EFD9-6E51-4182-8429-1A1D7B528879}"_guid;
inline constexpr Guid CLSID_NullVideoRenderer   = "{AEFB7368-A3BD-44F8-9760-A42151F3BE17}"_guid;
inline constexpr Guid CLSID_NullDecodedVideoRenderer  = "{B2F40A2A-AF67-4C06-9DD9-CDAE7894DBBE}"_guid; // uncompressed only
inline constexpr Guid CLSID_NullAudioRenderer   = "{44F15AF8-F5D2-4739-BD01-49A765DA5A41}"_guid;
inline constexpr Guid CLSID_NullDecodedAudioRenderer  = "{1EABDAC7-2939-474C-8683-20A43F7B5B9C}"_guid; // uncompressed only

// clang-format on
