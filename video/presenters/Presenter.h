// A presenter: what lies over an item's picture on the screen, and how the picture is drawn there. Every kind of
// renderer that shows pictures has one. The renderer filter keeps the time; the screen's own thread draws.
// All of it may be called from any thread and returns at once.
#pragma once

#include "filterbase/pictures/Pixels.h"
#include "platform/gpu/Screen.h"
#include "platform/graph/Result.h"
#include "video/presenters/FrameLayouts.h"

#include <array>
#include <functional>
#include <mutex>
#include <optional>

// The topmost layer. Its colours are added to what lies beneath, weighted by their own alpha and by one for all.
class ITopLayer {
public:
    virtual ~ITopLayer() = default;
    virtual Result BitmapState() const = 0; // S_OK: it has to be supplied
    virtual QSize GetBitmapSize() const = 0;
    virtual TPixels* LockBitmap() = 0; // null: there is no screen
    virtual Result UnlockBitmap(int alpha, QRect source, QRect place) = 0;
};

class TPresenter : public ITopLayer {
public:
    static constexpr int layerCount = 3; // for captions, and as many for messages and information
    using TPieces = std::vector<Screen::Piece>;

    ~TPresenter() override;

    // ---- where it draws; empty once its item has closed

    Screen::Geometry Geometry() const;    // in the window's own pixels, like the places of all layers
    double PixelRatio() const;            // pixels for each unit of the widgets
    QRect GetDestinationPosition() const; // of the picture, in those units; it may reach beyond the panel
    void SetDestinationPosition(QRect place);
    void SetDefaultDestinationPosition() { SetDestinationPosition({}); }
    void PictureMoved(); // after the screen was given another place for it: what the renderer lays over it follows
    void put_BorderColor(uint32_t color); // red in the lowest byte

    // ---- layers: 2 lies lowest, each caption layer beneath the OSD layer of its index. OSD 0 holds messages, 1 the
    // playback information. They stay until they are replaced and show by themselves, also on a paused picture.
    //
    // `due` is a MachineTime. What waits for its time is held by a pause and forgotten by a seek. A call replaces what
    // waits in that layer for the same time or a later one; without a time, all that waits there.

    // Premultiplied QImages, each with its place; none hide the layer. Nothing is copied, so don't draw on them again.
    void SetCaptionLayer(int index, TPieces pieces, Time due = Screen::atOnce);
    void SetOsdLayer(int index, TPieces pieces, Time due = Screen::atOnce);

    // Premultiplied colours whose alpha says how much shines through: 0xFF000000 is empty. Null hides the layer.
    void SetCaptionLayer(int index, const TPixels* picture, QRect place, Time due = Screen::atOnce);
    void SetOsdLayer(int index, const TPixels* picture, QRect place, Time due = Screen::atOnce);

    // The same, drawn into an empty surface of GetBitmapSize, of which the top left `size` is shown. Null: no screen.
    TPixels* LockCaptionLayer(int index);
    void UnlockCaptionLayer(int index, QSize size, QRect place, Time due = Screen::atOnce);
    TPixels* LockOsdLayer(int index); // as a caption's; the player's own messages come in pieces instead
    void UnlockOsdLayer(int index, QSize size, QRect place, Time due = Screen::atOnce);

    bool HasCaptionLayer(int index) const; // it was supplied, be it hidden since
    bool HasOsdLayer(int index) const;
    void SetSmoothLayers(bool smooth); // "CaptionVMRBiLiner2"

    Result BitmapState() const override;
    QSize GetBitmapSize() const override; // the panel's
    TPixels* LockBitmap() override;
    Result UnlockBitmap(int alpha, QRect source, QRect place) override;
    void SetMixerBitmap(Screen::Piece piece); // the same layer, covering what lies beneath

    // Hears of every picture up to 60 ms before it is due, on the streaming thread, without a lock of the presenter. A
    // layer with that `due` comes together with it. The position is media time; a seek or step while paused gives
    // atOnce.
    using TPictureCallback = std::function<void(Time position, Time due)>;
    void SetPictureCallback(TPictureCallback callback); // returns when the old one has

    // ---- the picture

    void Present();                 // once more
    bool HasPresented() const;      // a picture of its item
    QImage GetCurrentImage() const; // as a person sees it; waits for the screen
    void SetColors(const Screen::Colors& colors);
    // As the screen shows it, but without layers and in that size. Null: it shows pictures as they are.
    QImage DrawApart(const Frame& picture, QSize size) const;

    virtual bool HasShaders() const { return false; }
    // Index 0 starts a new chain, the others follow one by one. `message` is the compiler's complaint.
    virtual Result CompilePixelShader(int index, const QString& source, QString& message, const QString& profile);
    virtual void SetResizerMode(int mode); // "VMR9ResizerMode"; without shaders it is always bilinear

    virtual QSize GetVideoSize() const; // as it is stored; 320 x 240 until that is known
    virtual QSize GetPreferredAspectRatio() const;
    virtual int get_VideoWidth() const; // these two with the picture's shape
    virtual int get_VideoHeight() const;

    // ---- for its renderer

    // From now on it takes pictures in one layout only: the first allowed one that it knows.
    void InitFrameBuffer(const TAllowedLayouts& allowed);
    std::optional<FrameBufferFormat> FrameFormat() const;
    virtual bool Takes(const MediaType& type) const;

    void SetScreen(std::shared_ptr<Screen> screen); // null: it takes its layers off and lets go
    void SetType(const MediaType& type);
    virtual void PictureComes(Time position, Time due);
    void SetMovedCallback(std::function<void()> callback); // returns when the old one has

protected:
    TPresenter() = default;

    std::shared_ptr<Screen> CurrentScreen() const;
    virtual void Attached(Screen& screen);                      // puts right what the presenter before it has left
    virtual std::span<const FrameBufferFormat> Layouts() const; // that it knows, best first
    virtual int Depth(int index) const { return layerCount - 1 - index; } // of the two layers; 0 lies lowest

private:
    enum TLayerKind { Caption, Osd, Bitmap };
    struct TLayer {
        TPixels Surface; // belongs to who has locked it
        bool IsLocked = false;
        bool WasSupplied = false;
    };

    static std::optional<size_t> Slot(TLayerKind kind, int index);
    void SetLayer(TLayerKind kind, int index, TPieces pieces, Screen::Blend blend, Time due);
    TPixels* LockLayer(TLayerKind kind, int index, uint32_t empty);
    std::optional<TPieces> UnlockLayer(TLayerKind kind, int index, QRect source, QRect place); // none: it wasn't locked
    bool HasLayer(TLayerKind kind, int index) const;

    // Guarded by lock.
    mutable std::mutex lock;
    std::shared_ptr<Screen> screen;
    std::array<TLayer, Screen::layerCount> layers;
    QSize videoSize { 320, 240 };
    QSize aspect { 0, 0 };
    std::optional<FrameBufferFormat> frameFormat;
    bool hasPresented = false;

    std::mutex callbackLock; // held during the call
    TPictureCallback pictureCallback;
    std::function<void()> movedCallback;
};
