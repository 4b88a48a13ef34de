/*
 * Turns pictures into JPEG or PNG bytes and writes them to files. SaveToFile chooses the kind by
 * the extension; pixels bound for a JPEG become full-range 4:2:0 planes, go through Encode to
 * libavcodec, and fall back on EncodeBaselineJpeg when that yields nothing. EncodeWithCodecDll
 * starts from planes of limited range, stretches them and has no fallback. Encode keeps the opened
 * codec from call to call, so one object must not serve two threads at once.
 */
#include "filterbase/pictures/JpegEncoder.h"

#include "filterbase/pictures/BaselineJpeg.h"
#include "filterbase/pictures/Pixels.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QBuffer>

#include <array>
#include <cmath>
#include <optional>
#include <stdexcept>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libswscale/swscale.h>
}

namespace {

// The JPEG header stores width and height in 16 bits each.
constexpr int largestSide = 65535;

struct TFreeFrame {
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
};
struct TFreePacket {
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
};
struct TFreeScaler {
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};

// Films leave room below black and above white, JPEG files don't.
using TByteTable = std::array<uint8_t, 256>;
// Each byte i becomes (i − black) · 255 / range + middle, rounded. For luma 16 gives 0, 126 gives
// 128 and 235 gives 255. The clamp catches what lies outside the range, and also chroma 240, where
// 127.5 rounds to 128 and 128 + 128 would be one too many for a byte.
TByteTable FullRange(int black, int range, int middle)
{
    TByteTable table;
    for (int i = 0; i < 256; i++)
        table[size_t(i)] = uint8_t(std::clamp(int(std::lround((i - black) * 255.0 / range)) + middle, 0, 255));
    return table;
}

TPlanarImage ToFullRange(const TPlanarImage& image)
{
    static const TByteTable luma = FullRange(16, 219, 0), chroma = FullRange(128, 224, 128);
    TPlanarImage result(image.Width, image.Height);
    // One run over width · height bytes will do, because the rows of a plane follow each other
    // without padding.
    const auto convert = [](const TByteTable& table, const uint8_t* from, uint8_t* to, int width, int height) {
        for (size_t i = 0; i < size_t(width) * size_t(height); i++)
            to[i] = table[from[i]];
    };
    convert(luma, image.PlaneY, result.PlaneY, image.Width, image.Height);
    convert(chroma, image.PlaneU, result.PlaneU, image.ChromaWidth(), image.ChromaHeight());
    convert(chroma, image.PlaneV, result.PlaneV, image.ChromaWidth(), image.ChromaHeight());
    return result;
}

// None when the library refuses.
std::optional<TPlanarImage> ToFullRange(const TPixels& picture)
{
    const int width = picture.Width(), height = picture.Height();
    TPlanarImage result(width, height);
    // In memory 0xAARRGGBB lies as blue, green, red, alpha, which is BGR0 with the alpha ignored.
    // Equal sizes on both sides mean that only the chroma is reduced.
    const std::unique_ptr<SwsContext, TFreeScaler> scaler(sws_getContext(width, height, AV_PIX_FMT_BGR0, width, height,
        AV_PIX_FMT_YUV420P, SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INP, nullptr, nullptr, nullptr));
    const uint8_t* from[] = { reinterpret_cast<const uint8_t*>(picture.Bits()) };
    const int fromStride[] = { width * 4 };
    uint8_t* const to[] = { result.PlaneY, result.PlaneU, result.PlaneV };
    const int toStrides[] = { width, result.ChromaWidth(), result.ChromaWidth() };
    const int* matrix = sws_getCoefficients(SWS_CS_ITU601);
    constexpr int fullRange = 1, unchanged = 1 << 16;
    // Both ranges are set to full, as YUV420P would otherwise come out with black at 16, while
    // Encode declares full range to the codec. A missing scaler has to be tested first, and fewer
    // rows than asked for count as a refusal.
    if (!scaler
        || sws_setColorspaceDetails(scaler.get(), matrix, fullRange, matrix, fullRange, 0, unchanged, unchanged) < 0
        || sws_scale(scaler.get(), from, fromStride, 0, height, to, toStrides) != height)
        return {};
    return result;
}

void Write(const QString& fileName, const QByteArray& file)
{
    // This text stands when there are no bytes: WriteFile is then not called, and no empty file
    // comes into being.
    QString error = "the picture can't be encoded";
    if (file.isEmpty() || !WriteFile(fileName, file, &error))
        throw std::runtime_error((fileName + ": " + error).toStdString());
}

} // namespace

TJpegEncoder::TJpegEncoder() = default;
TJpegEncoder::~TJpegEncoder() = default;
// Also frees the intra_matrix that Encode hangs on the context, which is why that one comes from
// av_malloc_array.
void TJpegEncoder::TClose::operator()(AVCodecContext* context) const { avcodec_free_context(&context); }

void TJpegEncoder::SaveToFile(const TPixels& picture, const QString& fileName, int quality)
{
    quality = std::clamp(quality, 0, 255);
    if (ExtensionOfFile(fileName).compare(".png", Qt::CaseInsensitive) == 0)
        return Write(fileName, PngOf(picture, quality));
    Write(WithExtension(fileName, u".jpg"), JpegOf(picture, quality));
}

QByteArray TJpegEncoder::JpegOf(const TPixels& picture, int quality)
{
    const int width = picture.Width(), height = picture.Height();
    // Checked before the conversion, so that no planes are allocated for a picture that JPEG can't
    // hold.
    if (picture.IsEmpty() || width > largestSide || height > largestSide)
        return {};
    const std::optional<TPlanarImage> image = ToFullRange(picture);
    const QByteArray file = image ? Encode(*image, width, quality) : QByteArray();
    // The fallback takes the pixels and not the planes, so it also works when the conversion
    // itself was refused.
    return file.isEmpty() ? EncodeBaselineJpeg(picture.Bits(), width, height, uint8_t(quality)) : file;
}

QByteArray TJpegEncoder::PngOf(const TPixels& picture, int quality)
{
    // Qt counts from 100 down to 0 where compression goes from 0 up to 9.
    const int level = (255 - quality) * 9 / 255;
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    // The 8 rounds the division up, so that Qt's way back ends at the same level. Quality 100
    // gives level 5, then (5 · 91 + 8) / 9 = 51 and 49 for Qt; back again, 51 · 9 / 91 = 5.
    if (!picture.Image().save(&file, "PNG", 100 - (level * 91 + 8) / 9))
        return {};
    return file.data();
}

bool TJpegEncoder::EncodeWithCodecDll(const TPlanarImage& image, int width, const QString& fileName, int quality)
{
    // A width beyond the plane is cut to it, or the codec would read on into the next row.
    const QByteArray file = Encode(ToFullRange(image), std::min(width, image.Width), std::clamp(quality, 0, 255));
    return !file.isEmpty() && WriteFile(fileName, file);
}

// Empty when the library refuses.
QByteArray TJpegEncoder::Encode(const TPlanarImage& image, int width, int quality)
{
    const int height = image.Height;
    const bool isFinest = quality == 0;
    // An opened codec keeps its size and table, so a change of either needs a new context. Whether
    // intra_matrix is set tells if the last one was opened for quality 0; other qualities share a
    // context, since theirs travels with the frame.
    if (!context || context->width != width || context->height != height
        || isFinest != (context->intra_matrix != nullptr)) {
        const AVCodec* codec = avcodec_find_encoder(AV_CODEC_ID_MJPEG);
        context.reset(codec ? avcodec_alloc_context3(codec) : nullptr);
        if (!context)
            return {};
        context->width = width;
        context->height = height;
        context->time_base = { 1, 1 };
        context->pix_fmt = AV_PIX_FMT_YUVJ420P;
        context->color_range = AVCOL_RANGE_JPEG;
        // Makes the codec take the quantiser from each frame's quality instead of aiming at a bit
        // rate; a qmin of 1 lets it go as low as quality 0 asks.
        context->flags |= AV_CODEC_FLAG_QSCALE;
        context->qmin = 1;
        if (isFinest) { // the library's own table would still blur the grain of a film
            context->intra_matrix = static_cast<uint16_t*>(av_malloc_array(64, sizeof(uint16_t)));
            std::fill_n(context->intra_matrix, 64, uint16_t(8)); // 1, in eighths
        }
        if (avcodec_open2(context.get(), codec, nullptr) < 0) {
            // A context that failed to open must not stay, or the next call of the same size would
            // take it for ready.
            context.reset();
            return {};
        }
    }

    const std::unique_ptr<AVFrame, TFreeFrame> frame(av_frame_alloc());
    const std::unique_ptr<AVPacket, TFreePacket> packet(av_packet_alloc());
    if (!frame || !packet)
        return {};
    frame->width = width;
    frame->height = height;
    frame->format = AV_PIX_FMT_YUVJ420P;
    frame->color_range = AVCOL_RANGE_JPEG;
    // The codec expects rising time stamps, so the count runs on over all calls.
    frame->pts = count++;
    // Quality 0 to 255 becomes a quantiser of 1 to 31, in the library's lambda units: 128 gives
    // 16.06, times 118 is 1895.
    frame->quality = int(std::lrint((quality * 30 / 255.0 + 1) * FF_QP2LAMBDA));
    // The frame only borrows the planes; they belong to `image`, and freeing the frame leaves them
    // alone.
    frame->data[0] = image.PlaneY;
    frame->data[1] = image.PlaneU;
    frame->data[2] = image.PlaneV;
    // The step is the whole row of the plane even when `width` is smaller, so the rest of each row
    // is skipped.
    frame->linesize[0] = image.Width;
    frame->linesize[1] = frame->linesize[2] = image.ChromaWidth();
    if (avcodec_send_frame(context.get(), frame.get()) < 0 || avcodec_receive_packet(context.get(), packet.get()) < 0)
        return {};
    return QByteArray(reinterpret_cast<const char*>(packet->data), packet->size);
}
