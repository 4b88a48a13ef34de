// Scales planar pictures by the method that a person has chosen.
#pragma once

#include <QSize>

#include <memory>

class TSimpleResize;
struct SwsContext;
struct TPlanarImage;

struct TResizeMethod {
    int Mode = 0;                                                         // "ResizeMode"
    int Parameter = 0;                                                    // of that mode; 0: its usual one
    int LumaBlur = 0, ChromaBlur = 0, LumaSharpen = 0, ChromaSharpen = 0; // hundredths
    int HorizontalWarp = 1000, VerticalWarp = 1000;

    bool operator==(const TResizeMethod&) const = default;
};

class TResizer {
public:
    TResizer();
    ~TResizer();

    // The visible part of one to that of the other. `byFields` keeps the even and the odd rows apart.
    void Resize(const TPlanarImage& source, TPlanarImage& target, const TResizeMethod& method, bool byFields);

private:
    struct TSetting {
        QSize From, To; // of a field, if it goes by fields
        TResizeMethod Method;
        bool operator==(const TSetting&) const = default;
    };
    void Prepare();

    TSetting setting;
    std::shared_ptr<SwsContext> scaler; // one of these two
    std::unique_ptr<TSimpleResize> simple;
};
