#include "filterbase/PostProcessor.h"

#include "filterbase/CodecModule.h"
#include "filterbase/frames/PlanarImage.h"

#include <cstring>

extern "C" {
#include <libavfilter/avfilter.h>
#include <libavfilter/buffersink.h>
#include <libavfilter/buffersrc.h>
#include <libavutil/video_enc_params.h>
#if __has_include(<libpostproc/postprocess.h>) // later systems have dropped it
#include <libpostproc/postprocess.h>
#endif
}

namespace {

constexpr int leastSide = 32; // libpostproc reads outside a plane of less than 16 rows

#define ENTRY(function)                                                                                                \
    decltype(&::function) function = nullptr;                                                                          \
    bool has_##function = IsThere &= Module.Bind(function, #function)

struct TFilterLibrary {
    TCodecModule Module = LoadLibraryFromAppFolder("libavfilter.so." AV_STRINGIFY(LIBAVFILTER_VERSION_MAJOR));
    bool IsThere = true;
    ENTRY(avfilter_get_by_name);
    ENTRY(avfilter_graph_alloc);
    ENTRY(avfilter_graph_free);
    ENTRY(avfilter_graph_create_filter);
    ENTRY(avfilter_link);
    ENTRY(avfilter_graph_config);
    ENTRY(av_buffersrc_write_frame);
    ENTRY(av_buffersink_get_frame);
};

template <class Library> const Library& Loaded()
{
    static const Library& library = *new Library; // stays until the program ends: a stream may still be in it
    return library;
}

bool IsLargeEnough(const TPlanarImage& picture) { return std::min(picture.VisibleWidth, picture.Height) >= leastSide; }

// Blocks reach past the last column and row; they shall find the picture's edge there.
void RepeatEdges(uint8_t* plane, int stride, int width, int height, int block)
{
    const int more = std::min(FFALIGN(width, block), stride) - width;
    for (uint8_t* end = plane + width; more > 0 && end < plane + size_t(height) * size_t(stride); end += stride)
        std::memset(end, end[-1], size_t(more));
    uint8_t* behind = plane + size_t(height) * size_t(stride);
    std::memcpy(behind, behind - stride, size_t(stride));
}

void RepeatEdges(TPlanarImage& picture)
{
    RepeatEdges(picture.PlaneY, picture.Width, picture.VisibleWidth, picture.Height, 16);
    for (uint8_t* plane : { picture.PlaneU, picture.PlaneV })
        RepeatEdges(plane, picture.ChromaWidth(), (picture.VisibleWidth + 1) / 2, picture.ChromaHeight(), 8);
}

auto NewFrame()
{
    const auto free = [](AVFrame* frame) { av_frame_free(&frame); };
    return std::unique_ptr<AVFrame, decltype(free)>(av_frame_alloc(), free);
}

bool AttachQuantisers(AVFrame& frame, const TQuantiserTable& table)
{
    const int columns = (frame.width + 15) / 16, rows = (frame.height + 15) / 16;
    auto* blocks = av_video_enc_params_create_side_data(&frame, AV_VIDEO_ENC_PARAMS_MPEG2, unsigned(columns * rows));
    for (int i = 0; blocks && i < columns * rows; i++) // this kind counts in halves
        av_video_enc_params_block(blocks, unsigned(i))->delta_qp = 2 * table.At(i % columns, i / columns);
    return blocks != nullptr;
}

} // namespace

bool TLibraryFilter::Open()
{
    const auto& library = Loaded<TFilterLibrary>();
    if (!library.IsThere)
        return false;
    graph.reset(library.avfilter_graph_alloc(), [&library](AVFilterGraph* old) { library.avfilter_graph_free(&old); });
    if (!graph)
        return false;
    graph->nb_threads = 1;
    const auto add = [&](AVFilterContext*& made, const char* kind, const char* options) {
        const AVFilter* filter = library.avfilter_get_by_name(kind);
        return filter && library.avfilter_graph_create_filter(&made, filter, kind, options, nullptr, graph.get()) >= 0;
    };
    const std::string pictures = "pix_fmt=yuv420p:time_base=1/25:pixel_aspect=1:video_size="
        + std::to_string(size.width()) + 'x' + std::to_string(size.height());
    AVFilterContext* filter = nullptr;
    return add(input, "buffer", pictures.c_str()) && add(filter, name, optionText.c_str())
        && add(output, "buffersink", nullptr) && library.avfilter_link(input, 0, filter, 0) >= 0
        && library.avfilter_link(filter, 0, output, 0) >= 0 && library.avfilter_graph_config(graph.get(), nullptr) >= 0;
}

bool TLibraryFilter::Process(const std::string& options, TPlanarImage& picture, const TQuantiserTable* quantisers)
{
    // With other widths, fspp leaves wrong colours at the right edge, and ends the program after FFmpeg 7.1.
    const int widths = name == std::string_view("fspp") ? 16 : 1;
    const QSize whole(FFALIGN(picture.VisibleWidth, widths), picture.Height);
    if (!IsLargeEnough(picture) || whole.width() > picture.Width)
        return false;
    if (whole.width() > picture.VisibleWidth)
        RepeatEdges(picture);
    if (whole != size || options != optionText) {
        size = whole;
        optionText = options;
        if (!Open())
            graph.reset();
    }
    const auto given = NewFrame(), answer = NewFrame();
    if (!graph || !given || !answer)
        return false;

    given->format = AV_PIX_FMT_YUV420P;
    given->width = size.width();
    given->height = size.height();
    given->pict_type = AV_PICTURE_TYPE_I;
    given->data[0] = picture.PlaneY;
    given->data[1] = picture.PlaneU;
    given->data[2] = picture.PlaneV;
    given->linesize[0] = picture.Width;
    given->linesize[1] = given->linesize[2] = picture.ChromaWidth();
    const auto& library = Loaded<TFilterLibrary>();
    return (!quantisers || AttachQuantisers(*given, *quantisers))
        && library.av_buffersrc_write_frame(input, given.get()) >= 0
        && library.av_buffersink_get_frame(output, answer.get()) >= 0 && av_frame_copy(given.get(), answer.get()) >= 0;
}

#ifdef LIBPOSTPROC_VERSION_MAJOR

namespace {

struct TPostprocLibrary {
    TCodecModule Module = LoadLibraryFromAppFolder(TPostProcessor::LibraryName());
    bool IsThere = true;
    ENTRY(pp_postprocess);
    ENTRY(pp_get_context);
    ENTRY(pp_free_context);
    ENTRY(pp_get_mode_by_name_and_quality);
    ENTRY(pp_free_mode);
};

} // namespace

QString TPostProcessor::LibraryName() { return "libpostproc.so." AV_STRINGIFY(LIBPOSTPROC_VERSION_MAJOR); }

bool TPostProcessor::IsThere() { return Loaded<TPostprocLibrary>().IsThere; }

bool TPostProcessor::Process(
    const std::string& mode, TPlanarImage& source, TPlanarImage& target, const TQuantiserTable* quantisers)
{
    const auto& library = Loaded<TPostprocLibrary>();
    if (!library.IsThere || !IsLargeEnough(source) || source.Width % 16)
        return false;
    const QSize whole(FFALIGN(source.VisibleWidth, 8), FFALIGN(source.Height, 2));
    if (std::exchange(size, whole) != whole) {
        context.reset(library.pp_get_context(source.Width, whole.height(), PP_FORMAT_420 | PP_CPU_CAPS_AUTO),
            [&library](void* old) { old ? library.pp_free_context(old) : void(); });
    }
    if (std::exchange(modeText, mode) != mode)
        parsedMode.reset(library.pp_get_mode_by_name_and_quality(mode.c_str(), PP_QUALITY_MAX), library.pp_free_mode);
    if (!context || !parsedMode)
        return false;

    RepeatEdges(source);
    const uint8_t* from[] = { source.PlaneY, source.PlaneU, source.PlaneV };
    uint8_t* to[] = { target.PlaneY, target.PlaneU, target.PlaneV };
    const int strides[] = { source.Width, source.ChromaWidth(), source.ChromaWidth() };
    library.pp_postprocess(from, strides, to, strides, whole.width(), whole.height(),
        quantisers ? quantisers->Values.data() : nullptr, quantisers ? quantisers->Columns : 0, parsedMode.get(),
        context.get(), AV_PICTURE_TYPE_I);
    return true;
}

#else

QString TPostProcessor::LibraryName() { return "libpostproc"; }

bool TPostProcessor::IsThere() { return false; }

bool TPostProcessor::Process(const std::string&, TPlanarImage&, TPlanarImage&, const TQuantiserTable*) { return false; }

#endif

#undef ENTRY
