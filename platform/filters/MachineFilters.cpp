#include "platform/filters/MachineFilters.h"

#include "platform/filters/AddressReader.h"
#include "platform/filters/FileReader.h"
#include "platform/filters/PictureDecoder.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/filters/SoundDecoder.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/filters/Splitter.h"
#include "platform/filters/Tee.h"
#include "platform/graph/FilterTable.h"
#include "platform/graph/Formats.h"
#include "platform/text/Log.h"

namespace {

constexpr uint32_t lowest = MERIT_DO_NOT_USE + 1; // takes part, after everyone else

template <class Made> std::shared_ptr<Filter> Make() { return std::make_shared<Made>(); }

struct Row {
    Guid classId;
    const char* name;
    Guid category;
    uint32_t merit;
    Guid inputMajor;  // GUID_NULL: it has no input
    Guid outputMajor; // GUID_NULL: it has no output
    std::shared_ptr<Filter> (*create)();
};

// clang-format off
constexpr Row rows[] = {
    { CLSID_AsyncReader,           "File Source (Async.)",        CLSID_LegacyAmFilterCategory, MERIT_UNLIKELY,   GUID_NULL,        MEDIATYPE_Stream, Make<FileReader> },
    { CLSID_URLReader,             "File Source (URL)",           CLSID_LegacyAmFilterCategory, MERIT_UNLIKELY,   GUID_NULL,        MEDIATYPE_Stream, Make<AddressReader> },
    { CLSID_MachineSplitter,       "FFmpeg Splitter",             CLSID_LegacyAmFilterCategory, lowest,           MEDIATYPE_Stream, MEDIATYPE_Video,  Make<Splitter> },
    { CLSID_MachinePictureDecoder, "FFmpeg Video Decoder",        CLSID_LegacyAmFilterCategory, lowest,           MEDIATYPE_Video,  MEDIATYPE_Video,  Make<PictureDecoder> },
    { CLSID_MachineSoundDecoder,   "FFmpeg Audio Decoder",        CLSID_LegacyAmFilterCategory, lowest,           MEDIATYPE_Audio,  MEDIATYPE_Audio,  Make<SoundDecoder> },
    { CLSID_VideoRenderer,         "Video Renderer",              CLSID_LegacyAmFilterCategory, lowest,           MEDIATYPE_Video,  GUID_NULL,        Make<PictureRenderer> },
    { CLSID_DSoundRender,          "Default Sound Device",        CLSID_AudioRendererCategory,  lowest,           MEDIATYPE_Audio,  GUID_NULL,        Make<SoundRenderer> },
    { CLSID_InfTee,                "Infinite Pin Tee Filter",     CLSID_LegacyAmFilterCategory, MERIT_DO_NOT_USE, GUID_NULL,        GUID_NULL,        Make<Tee> },
};
// clang-format on

// The player asks by these names for splitters of its machine that are one here.
constexpr Guid splitterNames[] = {
    "{1B544C20-FD0B-11CE-8C63-00AA0044B51E}"_guid, // AVI
    "{D51BD5A1-7548-11CF-A520-0080C77EF58A}"_guid, // WAVE
    "{336475D0-942A-11CE-A870-00AA002FEAB5}"_guid, // MPEG-1
    "{3AE86B20-7BE8-11D1-ABE6-00A0C905F375}"_guid, // MPEG-2
};

OutputPin* FirstOf(Filter& filter, const Guid& major)
{
    for (OutputPin* output : OutputsOf(filter)) {
        const auto types = output->Types();
        if (!types.empty() && types.front().major == major)
            return output;
    }
    return nullptr;
}

// A message may come in pieces.
void LogOfFfmpeg(void* object, int level, const char* format, va_list values)
{
    static thread_local QByteArray line;
    static thread_local int beginsLine = 1;
    if (level > AV_LOG_INFO)
        return;
    char piece[1000];
    av_log_format_line(object, level, format, values, piece, sizeof piece, &beginsLine);
    line += piece;
    if (line.endsWith('\n'))
        Log("FFmpeg: ", std::exchange(line, {}));
}

} // namespace

void RegisterMachineFilters()
{
    av_log_set_level(AV_LOG_FATAL); // broken files are everyday, and said to the person where it matters
    if (isLogging) {
        av_log_set_callback(LogOfFfmpeg);
        Log("FFmpeg ", av_version_info());
    }
    auto& table = FilterTable::Machine();
    for (const auto& row : rows) {
        RegisteredFilter filter;
        filter.classId = row.classId;
        filter.name = row.name;
        filter.category = row.category;
        filter.merit = row.merit;
        filter.isRenderer = row.outputMajor == GUID_NULL && row.inputMajor != GUID_NULL;
        if (row.inputMajor != GUID_NULL)
            filter.pins.push_back({ false, { { row.inputMajor, GUID_NULL } } });
        if (row.outputMajor != GUID_NULL)
            filter.pins.push_back({ true, { { row.outputMajor, GUID_NULL } } });
        filter.create = row.create;
        table.Register(std::move(filter));
    }
    for (const Guid& name : splitterNames)
        table.Alias(name, CLSID_MachineSplitter);
}

Result RenderFile(FilterGraph& graph, const QString& fileName)
{
    const auto reader = std::make_shared<FileReader>();
    (void)graph.Add(reader, fileName); // before it opens, so that the graph can interrupt it
    if (const Result result = reader->Load(fileName); Failed(result))
        return result;
    const auto splitter = std::make_shared<Splitter>();
    (void)graph.Add(splitter, "FFmpeg Splitter");
    if (const Result result = graph.ConnectDirect(reader->Output(), splitter->Input()); Failed(result))
        return result;
    int wanted = 0;
    int rendered = 0;
    for (const Guid& major : { MEDIATYPE_Video, MEDIATYPE_Audio }) {
        OutputPin* output = FirstOf(*splitter, major);
        wanted += output != nullptr;
        rendered += output && Succeeded(graph.Render(*output));
    }
    if (!rendered)
        return VFW_E_CANNOT_RENDER;
    return rendered == wanted ? S_OK : VFW_S_PARTIAL_RENDER;
}
