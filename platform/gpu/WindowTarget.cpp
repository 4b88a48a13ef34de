#include "platform/gpu/PixelCanvas.h"

#include <QGuiApplication>

#include <sys/ipc.h>
#include <sys/shm.h>
#include <xcb/shm.h>
#include <xcb/xcb.h>

namespace {

// Pictures in memory that the display server reads directly; sent over the connection where it can't.
class SharedPictures : public PixelTarget {
public:
    static constexpr int depth = 24;

    SharedPictures(xcb_connection_t* connection, xcb_window_t window)
        : connection(connection)
        , window(window)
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
        if (back.image.size() != size) {
            Free(back);
            Allocate(back, size);
        }
        return back.image;
    }

    void Swap() override
    {
        shown = 1 - shown;
        Picture& front = pictures[shown];
        const QSize size = front.image.size();
        if (front.segment) {
            xcb_shm_put_image(connection, window, gc, uint16_t(front.image.bytesPerLine() / 4), size.height(), 0, 0,
                size.width(), size.height(), 0, 0, depth, XCB_IMAGE_FORMAT_Z_PIXMAP, false, front.segment, 0);
            front.read = xcb_get_input_focus(connection); // any answer says that what was sent before it is done
        } else {
            SendRows(front.image);
        }
        xcb_flush(connection);
    }

    const QImage& Front() const override { return pictures[shown].image; }

private:
    struct Picture {
        QImage image;
        void* memory = nullptr;
        xcb_shm_seg_t segment = 0;
        std::optional<xcb_get_input_focus_cookie_t> read; // answered when the server has read the picture
    };

    void WaitUntilRead(Picture& picture)
    {
        if (picture.read)
            free(xcb_get_input_focus_reply(connection, *picture.read, nullptr));
        picture.read.reset();
    }

    void Allocate(Picture& picture, QSize size)
    {
        const size_t pitch = size_t(size.width() + 15) / 16 * 64; // whole vectors in every row
        if (shared && Share(picture, pitch * size.height() + scalerSlack)) {
            picture.image = QImage(static_cast<uchar*>(picture.memory), size.width(), size.height(), qsizetype(pitch),
                QImage::Format_RGB32);
            return;
        }
        shared = false;
        picture.image = PictureForScaler(size);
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
        picture.image = {};
        if (picture.segment) {
            xcb_shm_detach(connection, picture.segment);
            shmdt(picture.memory);
        }
        picture = {};
    }

    void SendRows(const QImage& image)
    {
        const size_t pitch = size_t(image.bytesPerLine()); // whole rows; the window cuts off what is too much
        const size_t most = size_t(xcb_get_maximum_request_length(connection)) * 4 - 64;
        const int atOnce = std::max(int(most / pitch), 1);
        for (int y = 0; y < image.height(); y += atOnce) {
            const int rows = std::min(atOnce, image.height() - y);
            xcb_put_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, window, gc, uint16_t(pitch / 4), uint16_t(rows), 0,
                int16_t(y), 0, depth, uint32_t(rows * pitch), image.constScanLine(y));
        }
    }

    xcb_connection_t* connection;
    xcb_window_t window;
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
    const bool usable = about && about->depth == SharedPictures::depth;
    free(about);
    return usable ? std::make_unique<SharedPictures>(connection, window) : nullptr;
}
