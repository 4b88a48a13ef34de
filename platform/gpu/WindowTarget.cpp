#include "platform/gpu/PixelCanvas.h"
#include "platform/text/Log.h"

#include <QGuiApplication>
#include <QPainter>

#include <algorithm>

#include <sys/ipc.h>
#include <sys/shm.h>
#include <xcb/shm.h>
#include <xcb/xcb.h>

namespace {

struct WindowDepth {
    uint8_t bits;
    QImage::Format format;
};
// Desktops on other machines often save colours; a few monitors show more.
constexpr WindowDepth depths[] = {
    { 24, QImage::Format_RGB32 },
    { 16, QImage::Format_RGB16 },
    { 15, QImage::Format_RGB555 },
    { 30, QImage::Format_RGB30 },
};

// Pictures in memory that the display server reads directly; sent over the connection where it can't.
class SharedPictures : public PixelTarget {
public:
    SharedPictures(xcb_connection_t* connection, xcb_window_t window, WindowDepth depth)
        : connection(connection)
        , window(window)
        , depth(depth)
    {
        gc = xcb_generate_id(connection);
        xcb_create_gc(connection, gc, window, 0, nullptr);
        const xcb_query_extension_reply_t* extension = xcb_get_extension_data(connection, &xcb_shm_id);
        shared = extension && extension->present;
    }

    ~SharedPictures() override
    {
        for (Picture& picture : pictures)
            Free(picture);
        xcb_free_gc(connection, gc);
        xcb_flush(connection);
    }

    QImage& Back(QSize size) override
    {
        Picture& back = pictures[1 - shown];
        WaitUntilRead(back);
        if (back.sent.size() != size) {
            Free(back);
            Allocate(back, size);
        }
        return back.drawn.isNull() ? back.sent : back.drawn;
    }

    void Swap() override
    {
        shown = 1 - shown;
        Picture& front = pictures[shown];
        const QSize size = front.sent.size();
        if (size.isEmpty()) // so is the window, or there was no memory for one so large
            return;
        if (!front.drawn.isNull()) {
            QPainter painter(&front.sent);
            painter.setCompositionMode(QPainter::CompositionMode_Source);
            painter.drawImage(0, 0, front.drawn);
        }
        if (front.segment) {
            xcb_shm_put_image(connection, window, gc, RowLength(front.sent), size.height(), 0, 0, size.width(),
                size.height(), 0, 0, depth.bits, XCB_IMAGE_FORMAT_Z_PIXMAP, false, front.segment, 0);
        } else {
            SendRows(front.sent);
        }
        // Any answer says that what was sent before it is done. A slow line would fill up with pictures else, and every
        // menu would wait behind them.
        front.read = xcb_get_input_focus(connection);
        xcb_flush(connection);
    }

    const QImage& Front() const override
    {
        const Picture& front = pictures[shown];
        return front.drawn.isNull() ? front.sent : front.drawn;
    }

private:
    struct Picture {
        QImage sent;
        QImage drawn; // null: into the other
        void* memory = nullptr;
        xcb_shm_seg_t segment = 0;
        std::optional<xcb_get_input_focus_cookie_t> read; // answered when the server has read the picture
    };

    void WaitUntilRead(Picture& picture)
    {
        const Time start = MachineTime();
        if (picture.read)
            free(xcb_get_input_focus_reply(connection, *picture.read, nullptr));
        picture.read.reset();
        if (const Time waited = MachineTime() - start; waited > 50 * millisecond)
            Log("The display server was busy for ", InSeconds(waited), " s");
    }

    void Allocate(Picture& picture, QSize size)
    {
        const bool isConverted = depth.format != QImage::Format_RGB32;
        const size_t pitch = size_t(size.width() + 15) / 16 * 64; // whole vectors in every row
        shared = shared && Share(picture, pitch * size.height() + scalerSlack);
        if (shared)
            picture.sent = QImage(
                static_cast<uchar*>(picture.memory), size.width(), size.height(), qsizetype(pitch), depth.format);
        else
            picture.sent = isConverted ? QImage(size, depth.format) : PictureForScaler(size);
        if (isConverted)
            picture.drawn = PictureForScaler(size);
    }

    bool Share(Picture& picture, size_t bytes)
    {
        const int id = shmget(IPC_PRIVATE, bytes, IPC_CREAT | 0600);
        if (id < 0)
            return false;
        void* const memory = shmat(id, nullptr, 0);
        const xcb_shm_seg_t segment = xcb_generate_id(connection);
        xcb_generic_error_t* refused = nullptr;
        if (memory != reinterpret_cast<void*>(-1)) // a server on another machine refuses
            refused = xcb_request_check(connection, xcb_shm_attach_checked(connection, segment, id, true));
        shmctl(id, IPC_RMID, nullptr); // goes when both sides have let go, even after a crash
        if (memory == reinterpret_cast<void*>(-1))
            return false;
        if (refused || xcb_connection_has_error(connection)) {
            free(refused);
            shmdt(memory);
            return false;
        }
        picture.memory = memory;
        picture.segment = segment;
        return true;
    }

    void Free(Picture& picture)
    {
        WaitUntilRead(picture);
        picture.sent = {};
        if (picture.segment) {
            xcb_shm_detach(connection, picture.segment);
            shmdt(picture.memory);
        }
        picture = {};
    }

    static uint16_t RowLength(const QImage& image) { return uint16_t(image.bytesPerLine() * 8 / image.depth()); }

    void SendRows(const QImage& image)
    {
        const size_t pitch = size_t(image.bytesPerLine()); // whole rows; the window cuts off what is too much
        const size_t most = size_t(xcb_get_maximum_request_length(connection)) * 4 - 64;
        const int atOnce = std::max(int(most / pitch), 1);
        for (int y = 0; y < image.height(); y += atOnce) {
            const int rows = std::min(atOnce, image.height() - y);
            xcb_put_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, window, gc, RowLength(image), uint16_t(rows), 0,
                int16_t(y), 0, depth.bits, uint32_t(rows * pitch), image.constScanLine(y));
        }
    }

    xcb_connection_t* connection;
    xcb_window_t window;
    const WindowDepth depth;
    xcb_gcontext_t gc = 0;
    bool shared = false;
    Picture pictures[2];
    int shown = 0;
};

} // namespace

std::unique_ptr<PixelTarget> WindowTarget(uint32_t window)
{
    // On the connection that made the window: another might ask for it before it is there.
    const auto* application = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    xcb_connection_t* const connection = application ? application->connection() : nullptr;
    if (!connection)
        return nullptr;
    xcb_get_geometry_reply_t* const about =
        xcb_get_geometry_reply(connection, xcb_get_geometry(connection, window), nullptr);
    const auto depth = std::ranges::find(depths, about ? about->depth : 0, &WindowDepth::bits);
    free(about);
    return depth != std::end(depths) ? std::make_unique<SharedPictures>(connection, window, *depth) : nullptr;
}
