// A picture filter or deinterlacer that somebody else has written. It works on pictures of YUY2.
#pragma once

#include "filterbase/PlugInModule.h"

#include <vantorel/plugins.h>

#include <functional>
#include <span>
#include <vector>

// Rows are `Width` pixels long, and `VisibleWidth` of them are picture.
struct TPackedSize {
    int VisibleWidth = 0, Width = 0, Height = 0;
    size_t RowBytes() const { return size_t(Width) * 2; }
    size_t Bytes() const { return RowBytes() * size_t(Height); }
    bool operator==(const TPackedSize&) const = default;
};

class TDScalerFilter {
public:
    using TReadSetting = std::function<void(VTLFilterSetting&)>;

    // Null: it is none, and PlugInProblems() says why.
    static std::unique_ptr<TDScalerFilter> Load(const QString& fileName, bool isDeinterlacer, const TReadSetting& read);
    ~TDScalerFilter();

    const QString Path;
    QString Name;
    bool Enabled = false;
    std::span<VTLFilterSetting> Settings;

    bool HasUI() const { return showUI != nullptr; } // a window of its own
    void ShowUI(VTLWindow parent) const;

    bool CanRun() const { return algorithm != nullptr; }
    void Forget() { size = {}; } // the next picture doesn't follow the last
    void Run(const uint8_t* source, uint8_t* destination, const TPackedSize& size, bool isFirst);

private:
    TDScalerFilter(const QString& fileName, TCodecModule library);
    template <class Method> void TakeFilter(Method& method, const TReadSetting& read);
    void TakeDeinterlacer(VTLDeinterlaceMethod& method, const TReadSetting& read);
    template <class Method> void Take(Method& method);

    void Prepare(const TPackedSize& size);
    bool RunAlgorithm();
    void FilterPicture(const uint8_t* source, uint8_t* destination);
    void Deinterlace(const uint8_t* source, uint8_t* destination);

    const TCodecModule library;
    TFirstWork firstWork;
    int (*algorithm)(VTLFilterInfo* info) = nullptr;
    void (*exit)() = nullptr;
    void (*showUI)(VTLWindow parent) = nullptr;
    bool isDeinterlacer = false, isHalfHeight = false;

    // Made anew for pictures of another size.
    struct THeldPicture : VTLFilterPicture {
        std::vector<uint8_t> Bytes;
    };
    TPackedSize size;
    VTLFilterInfo info {};
    std::vector<THeldPicture> history;
};
