/*
 * Lets a picture filter or deinterlacer from a plug-in module work on packed pictures. Load finds
 * the module's method structure, takes its functions and settings and starts it; the destructor
 * ends it. For each picture, Run puts the source into slot 0 of info.pictures, has the module's
 * algorithm work on the shared info block, and then turns the slots so that the oldest buffer is
 * free for the next picture. A change of size, or Forget, starts a new series with emptied
 * buffers.
 */
#include "plugins/pictures/DScalerFilter.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t slack = 2048; // that filters may read past the end of a picture
constexpr int newLayout = 3;   // the first version of a filter that has it
constexpr int oldBlock = 300, newBlock = 400;

// Those that every 64-bit processor of the family has.
uint32_t DScalerCpuFeatures()
{
#ifdef __x86_64__
    return VTL_CPU_MMX | VTL_CPU_MMXEXT | VTL_CPU_SSE | VTL_CPU_SSE2;
#else
    return 0;
#endif
}

// Modules call it through info.copyMemory. As with memcpy, the two ranges must not overlap.
void CopyMemory(void* to, const void* from, size_t bytes) { std::memcpy(to, from, bytes); }

} // namespace

TDScalerFilter::TDScalerFilter(const QString& fileName, TCodecModule library)
    : Path(fileName)
    , library(std::move(library))
{
    info.copyMemory = CopyMemory;
    info.cpuFeatures = DScalerCpuFeatures();
}

TDScalerFilter::~TDScalerFilter()
{
    // Null until Take has run, so a module whose structure was never taken isn't ended. The call
    // stands in the body because the library member, which holds the module, is destroyed only
    // after it.
    if (exit)
        CallPlugIn(exit);
}

// ---- loading --------------------------------------------------------------------------------------

std::unique_ptr<TDScalerFilter> TDScalerFilter::Load(
    const QString& fileName, bool isDeinterlacer, const TReadSetting& read)
{
    const TCodecModule library = LoadPlugIn(fileName);
    if (!library)
        return nullptr;
    const char* const name = isDeinterlacer ? "GetDeinterlacePluginInfo" : "GetFilterPluginInfo";
    void* (*getInfo)(uint32_t cpuFeatures) = nullptr;
    // Lives until Load returns, so it spans the settings and start calls below as well as getInfo.
    const TPlugInTrial trial(fileName);
    void* found = nullptr;
    const bool isDone = CallPlugIn(fileName, [&] {
        if (library.Bind(getInfo, name))
            found = getInfo(DScalerCpuFeatures());
    });
    // A call that broke off leaves found null too, but then the export isn't what is missing.
    if (isDone && !found)
        NoteMissingExport(fileName, name);
    if (!found)
        return nullptr;
    std::unique_ptr<TDScalerFilter> filter(new TDScalerFilter(fileName, library));
    // The structure is first read in its old layout to learn the version: 2 keeps that layout, 3
    // goes on with the new one.
    CallPlugIn([&] {
        if (isDeinterlacer)
            filter->TakeDeinterlacer(*static_cast<VTLDeinterlaceMethod*>(found), read);
        else if (auto* old = static_cast<VTLFilterMethodOld*>(found); old->version < newLayout)
            filter->TakeFilter(*old, read);
        else
            filter->TakeFilter(*static_cast<VTLFilterMethod*>(found), read);
    });
    // Take sets this before settings are read or anything is started. If it is null, the filter is
    // destroyed here, which also calls an exit that was already taken.
    if (filter->algorithm)
        return filter;
    NoteMissingExport(fileName, "algorithm");
    return nullptr;
}

template <class Method> void TDScalerFilter::Take(Method& method)
{
    method.hDllInstance = library.Handle();
    Name = QString::fromUtf8(method.name);
    algorithm = method.algorithm;
    exit = method.exit;
    // A null list or a negative count gives no settings.
    Settings = { method.settings, method.settings ? size_t(std::max(method.settingCount, 0)) : 0 };
    // Methods without a historyCount get one picture. Others get at least one, since Run always
    // uses slot 0, and no more than info.pictures has room for.
    size_t pictures = 1;
    if constexpr (requires { method.historyCount; })
        pictures = size_t(std::clamp(method.historyCount, 1, int(std::size(info.pictures))));
    history.resize(pictures);
    info.version = std::is_same_v<Method, VTLFilterMethodOld> ? oldBlock : newBlock;
}

template <class Method> void TDScalerFilter::TakeFilter(Method& method, const TReadSetting& read)
{
    Take(method);
    // Before start, so that the filter starts with the stored values.
    std::ranges::for_each(Settings, read);
    if (method.start)
        method.start();
    method.menuId = -1;
}

void TDScalerFilter::TakeDeinterlacer(VTLDeinterlaceMethod& method, const TReadSetting& read)
{
    Take(method);
    isDeinterlacer = true;
    isHalfHeight = method.isHalfHeight;
    showUI = method.showUI;
    if (method.load)
        method.load();
    if (method.start)
        method.start(0, 0, 0);
    // After load and start, unlike in TakeFilter, so the stored values replace whatever those two
    // have set.
    std::ranges::for_each(Settings, read);
}

// Only for filters whose HasUI() is true: showUI isn't checked here.
void TDScalerFilter::ShowUI(VTLWindow parent) const
{
    KeepLoaded(library);
    CallPlugIn([&] { showUI(parent); });
}

// ---- running --------------------------------------------------------------------------------------

void TDScalerFilter::Prepare(const TPackedSize& newSize)
{
    size = newSize;
    // Slots beyond the history stay null.
    std::ranges::fill(info.pictures, nullptr);
    for (size_t i = 0; i < history.size(); i++) {
        history[i].Bytes.assign(size.Bytes() + slack, 0);
        history[i].data = history[i].Bytes.data();
        info.pictures[i] = &history[i];
    }
    // A deinterlacer gets one field as its source: 576 rows give 288, and 5 rows give 2.
    const int rows = isDeinterlacer ? size.Height / 2 : size.Height;
    info.source = { 0, 0, size.VisibleWidth, rows };
    info.target = { 0, 0, size.VisibleWidth, size.Height };
    info.pitch = info.destinationPitch = int32_t(size.RowBytes());
    info.lineBytes = size.VisibleWidth * 2;
    info.width = size.VisibleWidth;
    info.height = size.Height;
    info.fieldHeight = rows;
}

void TDScalerFilter::Run(const uint8_t* source, uint8_t* destination, const TPackedSize& newSize, bool isFirst)
{
    if (size != newSize) {
        Prepare(newSize);
        // The buffers have just been emptied, so there is no earlier picture to compare with,
        // whatever the caller says.
        isFirst = true;
    }
    info.pictures[0]->isFirstInSeries = isFirst;
    info.destination = destination;
    if (isDeinterlacer)
        Deinterlace(source, destination);
    else
        FilterPicture(source, destination);
    info.pictures[0]->isFirstInSeries = false;
    // With three pictures, A B C becomes C A B: A is now the previous one, and C, the oldest, is
    // overwritten next.
    std::rotate(info.pictures, info.pictures + history.size() - 1, info.pictures + history.size());
}

bool TDScalerFilter::RunAlgorithm()
{
    const auto trial = firstWork.Try(Path);
    return CallPlugIn([this] { algorithm(&info); });
}

void TDScalerFilter::FilterPicture(const uint8_t* source, uint8_t* destination)
{
    VTLFilterPicture& newest = *info.pictures[0];
    newest.flags = 0;
    std::memcpy(newest.data, source, size.Bytes());
    RunAlgorithm();
    // The filter works in place, so later pictures find this one in the history as it was left by
    // the filter.
    std::memcpy(destination, newest.data, size.Bytes());
}

void TDScalerFilter::Deinterlace(const uint8_t* source, uint8_t* destination)
{
    constexpr uint32_t veryFirst = 2, others = 1;
    // Shared by all deinterlacers: only the first picture of the whole program gets veryFirst.
    static std::atomic<bool> hasBegun = false;
    VTLFilterPicture& newest = *info.pictures[0];
    newest.flags = hasBegun.exchange(true) ? others : veryFirst;

    const size_t rowBytes = size.RowBytes(), fieldRows = size_t(size.Height) / 2;
    // Takes the even rows 0, 2, 4 and packs them one below the other, at the full pitch that
    // info.pitch names.
    for (size_t row = 0; row < fieldRows; row++)
        std::memcpy(newest.data + row * rowBytes, source + 2 * row * rowBytes, size_t(info.lineBytes));
    // An odd last row belongs to no pair. Of 5 rows, row 4 goes straight to the destination.
    if (size.Height % 2)
        std::memcpy(destination + 2 * fieldRows * rowBytes, source + 2 * fieldRows * rowBytes, rowBytes);

    if (!RunAlgorithm()) {
        std::memcpy(destination, source, size.Bytes());
    } else if (isHalfHeight) {
        // The algorithm has filled only the upper half. Spreading it from the bottom up never
        // overwrites a row still to be read: with 3 field rows, row 2 goes to 5 and 4, row 1 to 3
        // and 2, row 0 to 1. Row 0 is already in its place.
        for (size_t row = fieldRows; row-- > 0;) {
            const uint8_t* from = destination + row * rowBytes;
            std::memcpy(destination + (2 * row + 1) * rowBytes, from, rowBytes);
            if (row > 0)
                std::memcpy(destination + 2 * row * rowBytes, from, rowBytes);
        }
    }
}
