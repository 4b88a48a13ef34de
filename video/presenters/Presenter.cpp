/*
 * Manages the screen a film is shown on and the captions, messages and bitmap above it. Layers
 * arrive as finished pieces or through a lock, draw and unlock cycle, and SetLayer turns kind and
 * index into a depth on the screen. PictureComes is told of each picture and passes its times to
 * the client's callback. The screen, the layers' flags and the video's facts share the mutex lock,
 * while the callbacks have callbackLock, so a callback can ask this object for its state. Attached
 * runs inside SetScreen, under lock.
 */
#include "video/presenters/Presenter.h"

#include "core/Colors.h"
#include "platform/graph/Formats.h"

namespace {

constexpr uint32_t emptyPixel = 0xFF000000; // everything shines through

// A null or empty picture becomes a list without pieces, so it does not mark the layer as
// supplied.
TPresenter::TPieces PiecesOf(const TPixels* picture, QRect place)
{
    if (!picture || picture->IsEmpty())
        return {};
    return { { picture->Image(QImage::Format_ARGB32), place } }; // the screen turns its alpha over into a copy
}

} // namespace

// Others may still hold the screen, so this object's layers must not stay on it.
TPresenter::~TPresenter() { SetScreen(nullptr); }

// ---- where it draws -------------------------------------------------------------------------------

std::shared_ptr<Screen> TPresenter::CurrentScreen() const
{
    // Only the pointer is copied under the lock. Callers then work on the screen without it, and
    // their share keeps the screen alive through a change.
    std::lock_guard hold(lock);
    return screen;
}

void TPresenter::SetScreen(std::shared_ptr<Screen> newScreen)
{
    std::lock_guard hold(lock);
    // Setting the same screen again keeps its layers, shaders and scaling, since neither the
    // clearing nor Attached runs.
    if (newScreen == screen)
        return;
    // The loop variable counts depths for the screen and slots for layers. These are different
    // numberings, so an entry cleared in one is not the partner of that in the other; only the
    // full run clears both.
    for (int i = 0; screen && i < Screen::layerCount; i++) {
        screen->SetLayer(i, {}, Screen::Blend::Premultiplied);
        layers[size_t(i)].WasSupplied = false;
    }
    screen = std::move(newScreen);
    if (screen)
        Attached(*screen);
}

void TPresenter::Attached(Screen& shown)
{
    // These are the defaults. Overrides call this first and then change them, as a later call here
    // would undo their settings.
    shown.SetOpenGl(false);
    shown.ClearShaders();
    shown.SetScaling(Screen::Scaling::Bilinear);
}

Screen::Geometry TPresenter::Geometry() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->InPixels() : Screen::Geometry { { 0, 0 }, {} };
}

double TPresenter::PixelRatio() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->PixelRatio() : 1;
}

QRect TPresenter::GetDestinationPosition() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->Place() : QRect();
}

void TPresenter::SetDestinationPosition(QRect place)
{
    if (const auto shown = CurrentScreen())
        shown->SetPlace(place);
    // The callback is told even when there is no screen to move the picture on.
    PictureMoved();
}

void TPresenter::PictureMoved()
{
    // A callback runs under this lock, so replacing it from another thread waits for a running
    // call to end.
    std::lock_guard hold(callbackLock);
    if (movedCallback)
        movedCallback();
}

void TPresenter::SetMovedCallback(std::function<void()> callback)
{
    std::lock_guard hold(callbackLock);
    movedCallback = std::move(callback);
}

void TPresenter::put_BorderColor(uint32_t color)
{
    if (const auto shown = CurrentScreen())
        shown->SetBorder(ColorOfSetting(int(color)).rgb());
}

// ---- layers ---------------------------------------------------------------------------------------

std::optional<size_t> TPresenter::Slot(TLayerKind kind, int index)
{
    if (index < 0 || index >= layerCount)
        return std::nullopt;
    // The kinds follow each other in blocks of layerCount slots, and the range check above keeps
    // an index inside its own block.
    return size_t(kind * layerCount + index);
}

void TPresenter::SetLayer(TLayerKind kind, int index, TPieces pieces, Screen::Blend blend, Time due)
{
    const auto slot = Slot(kind, index);
    std::lock_guard hold(lock); // so nothing is laid on a screen that has gone to the next item
    if (!slot || !screen)
        return;
    // The flag is only ever raised here, and lowered in SetScreen. Taking a layer away with an
    // empty list therefore leaves HasLayer true.
    layers[*slot].WasSupplied |= !pieces.empty();
    // Each depth holds a pair of places, with kind choosing between them: depth 0 gives 0 + kind,
    // depth 1 gives 2 + kind. The bitmap's place follows the pairs for depths up to layerCount -
    // 1.
    const int depth = kind == Bitmap ? 2 * layerCount : 2 * Depth(index) + kind;
    screen->SetLayer(depth, std::move(pieces), blend, due);
}

TPixels* TPresenter::LockLayer(TLayerKind kind, int index, uint32_t empty)
{
    const auto slot = Slot(kind, index);
    // This has to come before the lock_guard below, as it takes the same lock through
    // CurrentScreen. An empty panel ends in null, which callers must expect.
    const QSize size = GetBitmapSize();
    if (!slot || size.isEmpty())
        return nullptr;
    TLayer& layer = layers[*slot];
    layer.Surface.SetSize(size.width(), size.height());
    layer.Surface.FillRectColor(0, 0, size.width(), size.height(), empty);
    std::lock_guard hold(lock);
    layer.IsLocked = true;
    // The surface still belongs to the layer. The caller draws on it without the lock until the
    // matching unlock.
    return &layer.Surface;
}

std::optional<TPresenter::TPieces> TPresenter::UnlockLayer(TLayerKind kind, int index, QRect source, QRect place)
{
    const auto slot = Slot(kind, index);
    // The flag is read and cleared in one step, so a second unlock gets no value and changes
    // nothing on the screen. A bad index ends the same way.
    if (std::lock_guard hold(lock); !slot || !std::exchange(layers[*slot].IsLocked, false))
        return std::nullopt;
    const QImage surface = std::as_const(layers[*slot].Surface).Image(QImage::Format_ARGB32);
    const QRect held = source & surface.rect();
    // Checked before the divisions by the source's sides, and because a null rectangle would make
    // QImage::copy return the whole surface.
    if (source.isEmpty() || held.isEmpty())
        return TPieces {};
    // What lies beyond the surface is cut off, with its share of the place.
    const auto across = [&](int pixels) { return int(int64_t(pixels) * place.width() / source.width()); };
    const auto down = [&](int pixels) { return int(int64_t(pixels) * place.height() / source.height()); };
    // If the source starts at x -50 with width 200 and the place is 400 wide, the 50 missing
    // pixels move the piece 50 * 400 / 200 = 100 to the right.
    const QRect shown(place.x() + across(held.x() - source.x()), place.y() + down(held.y() - source.y()),
        across(held.width()), down(held.height()));
    // QImage::copy makes new pixels, so drawing on the surface later does not change the piece
    // already handed over.
    return TPieces { { surface.copy(held), shown } };
}

bool TPresenter::HasLayer(TLayerKind kind, int index) const
{
    const auto slot = Slot(kind, index);
    std::lock_guard hold(lock);
    return slot && layers[*slot].WasSupplied;
}

void TPresenter::SetCaptionLayer(int index, TPieces pieces, Time due)
{
    SetLayer(Caption, index, std::move(pieces), Screen::Blend::Premultiplied, due);
}

void TPresenter::SetCaptionLayer(int index, const TPixels* picture, QRect place, Time due)
{
    SetLayer(Caption, index, PiecesOf(picture, place), Screen::Blend::Transparency, due);
}

void TPresenter::UnlockCaptionLayer(int index, QSize size, QRect place, Time due)
{
    // The source starts at the surface's top left corner. Without a matching lock the layer stays
    // as it was.
    if (auto pieces = UnlockLayer(Caption, index, { {}, size }, place))
        SetLayer(Caption, index, std::move(*pieces), Screen::Blend::Transparency, due);
}

TPixels* TPresenter::LockCaptionLayer(int index) { return LockLayer(Caption, index, emptyPixel); }
bool TPresenter::HasCaptionLayer(int index) const { return HasLayer(Caption, index); }

void TPresenter::SetOsdLayer(int index, TPieces pieces, Time due)
{
    SetLayer(Osd, index, std::move(pieces), Screen::Blend::Premultiplied, due);
}

void TPresenter::SetOsdLayer(int index, const TPixels* picture, QRect place, Time due)
{
    SetLayer(Osd, index, PiecesOf(picture, place), Screen::Blend::Transparency, due);
}

void TPresenter::UnlockOsdLayer(int index, QSize size, QRect place, Time due)
{
    if (auto pieces = UnlockLayer(Osd, index, { {}, size }, place))
        SetLayer(Osd, index, std::move(*pieces), Screen::Blend::Transparency, due);
}

TPixels* TPresenter::LockOsdLayer(int index) { return LockLayer(Osd, index, emptyPixel); }
bool TPresenter::HasOsdLayer(int index) const { return HasLayer(Osd, index); }

void TPresenter::SetSmoothLayers(bool smooth)
{
    if (const auto shown = CurrentScreen())
        shown->SetSmoothLayers(smooth);
}

// S_OK means that nothing has been laid in the bitmap's slot since the screen was attached.
Result TPresenter::BitmapState() const { return HasLayer(Bitmap, 0) ? E_FAIL : S_OK; }
QSize TPresenter::GetBitmapSize() const { return Geometry().panel; }
// Blank here is 0, since the additive blend in UnlockBitmap adds nothing for black.
TPixels* TPresenter::LockBitmap() { return LockLayer(Bitmap, 0, 0); }

Result TPresenter::UnlockBitmap(int alpha, QRect source, QRect place)
{
    auto pieces = UnlockLayer(Bitmap, 0, source, place);
    if (!pieces)
        return E_FAIL;
    for (Screen::Piece& piece : *pieces)
        piece.alpha = alpha;
    SetLayer(Bitmap, 0, std::move(*pieces), Screen::Blend::Additive, Screen::atOnce);
    return S_OK;
}

void TPresenter::SetMixerBitmap(Screen::Piece piece)
{
    SetLayer(Bitmap, 0, { std::move(piece) }, Screen::Blend::Premultiplied, Screen::atOnce);
}

void TPresenter::SetPictureCallback(TPictureCallback callback)
{
    std::lock_guard hold(callbackLock);
    pictureCallback = std::move(callback);
}

// ---- the picture ----------------------------------------------------------------------------------

void TPresenter::PictureComes(Time position, Time due)
{
    {
        // This short scope ends before the callback, which may itself ask for something guarded by
        // lock.
        std::lock_guard hold(lock);
        hasPresented = true;
    }
    std::lock_guard hold(callbackLock);
    if (pictureCallback)
        pictureCallback(position, due);
}

void TPresenter::Present()
{
    // Before the first picture there is nothing to repaint. A change of screen does not reset
    // that.
    if (const auto shown = CurrentScreen(); shown && HasPresented())
        shown->Repaint();
}

bool TPresenter::HasPresented() const
{
    std::lock_guard hold(lock);
    return hasPresented;
}

QImage TPresenter::GetCurrentImage() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->Grab() : QImage();
}

void TPresenter::SetColors(const Screen::Colors& colors)
{
    if (const auto shown = CurrentScreen())
        shown->SetColors(colors);
}

QImage TPresenter::DrawApart(const Frame& picture, QSize size) const
{
    const auto shown = CurrentScreen();
    return shown && shown->ChangesPictures() ? shown->DrawApart(picture, size) : QImage();
}

// Plain presenters have no shaders and no choice of scaling, so one call fails and the next is
// ignored.
Result TPresenter::CompilePixelShader(int, const QString&, QString&, const QString&) { return E_FAIL; }
void TPresenter::SetResizerMode(int) { }

void TPresenter::SetType(const MediaType& type)
{
    std::lock_guard hold(lock);
    // Size and shape change together, so a reader under the same lock gets a matching pair.
    videoSize = PictureSizeOf(type);
    aspect = AspectOf(type);
}

QSize TPresenter::GetVideoSize() const
{
    std::lock_guard hold(lock);
    return videoSize;
}

QSize TPresenter::GetPreferredAspectRatio() const
{
    std::lock_guard hold(lock);
    return aspect;
}

// The longer side follows the shape.
int TPresenter::get_VideoWidth() const
{
    std::lock_guard hold(lock);
    const bool isWide = !aspect.isEmpty() && aspect.width() > aspect.height();
    // Multiplied in 64 bits before dividing, so large sizes do not overflow: 480 high at 16:9
    // gives 853, rounded down.
    return isWide ? int(int64_t(videoSize.height()) * aspect.width() / aspect.height()) : videoSize.width();
}

int TPresenter::get_VideoHeight() const
{
    std::lock_guard hold(lock);
    const bool isHigh = !aspect.isEmpty() && aspect.width() < aspect.height();
    // A video of 480x480 with shape 3:4 gives 480 * 4 / 3 = 640, and its width stays 480.
    return isHigh ? int(int64_t(videoSize.width()) * aspect.height() / aspect.width()) : videoSize.height();
}

// ---- layouts --------------------------------------------------------------------------------------

std::span<const FrameBufferFormat> TPresenter::Layouts() const { return everyLayout; }

void TPresenter::InitFrameBuffer(const TAllowedLayouts& allowed)
{
    std::lock_guard hold(lock);
    // Layouts() is virtual, so a derived presenter can shorten the list that is chosen from.
    frameFormat = FirstAllowedLayout(Layouts(), allowed);
}

std::optional<FrameBufferFormat> TPresenter::FrameFormat() const
{
    std::lock_guard hold(lock);
    return frameFormat;
}

bool TPresenter::Takes(const MediaType& type) const
{
    const auto format = FrameFormat();
    // Without a chosen format nothing is refused. With one, an unknown subtype has no layout and
    // so never matches.
    return !format || LayoutOf(type) == format;
}
