// Writes snapshots: JPEG or PNG files of pictures taken from the film.
#pragma once

#include "filterbase/frames/PlanarImage.h"

#include <cstdint>
#include <memory>

class TPixels;
struct AVCodecContext;

// Made once for a series of pictures, and used by one thread at a time. Quality runs from 0, the finest, to 255.
class TJpegEncoder {
public:
    TJpegEncoder();
    ~TJpegEncoder();

    // A name that ends in ".png" gives a PNG; any other one a JPEG with the extension ".jpg". Throws
    // std::runtime_error when the picture can't be encoded or written.
    void SaveToFile(const TPixels& picture, const QString& fileName, int quality);

    // The bytes of such a file; empty when the picture can't be encoded.
    QByteArray JpegOf(const TPixels& picture, int quality);
    static QByteArray PngOf(const TPixels& picture, int quality);

    // JPEG, straight from the planes; of a row, its first `width` pixels. False when no file was written.
    bool EncodeWithCodecDll(const TPlanarImage& image, int width, const QString& fileName, int quality);

private:
    QByteArray Encode(const TPlanarImage& image, int width, int quality); // of full range

    struct TClose {
        void operator()(AVCodecContext* context) const;
    };
    std::unique_ptr<AVCodecContext, TClose> context; // of the last picture's size
    int64_t count = 0;
};
