/*
 * Keeps the link between a shared screen and what is laid over its film: captions, messages and
 * one bitmap. A caller either hands over finished pieces or locks a surface, draws on it and
 * unlocks it, and both ways end in SetLayer. Calls without a screen do nothing or give an empty
 * answer. One mutex, lock, guards the screen, the layers' flags, the video's size and the frame
 * format; callbackLock guards the two callbacks. SetScreen calls Attached with lock held, so
 * overrides work on the screen they are given.
 */
#include "video/presenters/BaseAllocator.h"

#include "core/Colors.h"
#include "platform/graph/Formats.h"

namespace {

constexpr uint32_t emptyPixel = 0xFF000000; // everything shines through

// No picture gives an empty list, which SetLayer passes on without counting the layer as supplied.
TBaseAllocator::TPieces PiecesOf(const TFastDIB* picture, QRect place)
{
    if (!picture || picture->IsEmpty())
        return {};
    return { { picture->Image(QImage::Format_ARGB32), place } }; // the screen turns its alpha over into a copy
}

} // namespace

// The screen is shared and can outlive this object, so its layers are taken off first. With null,
// SetScreen does not reach the virtual Attached.
TBaseAllocator::~TBaseAllocator() { SetScreen(nullptr); }

// ---- where it draws -------------------------------------------------------------------------------

std::shared_ptr<Screen> TBaseAllocator::CurrentScreen() const
{
    std::lock_guard hold(lock);
    // The caller gets a share of its own, so the screen stays alive after the lock is released,
    // even if SetScreen replaces it meanwhile.
    return screen;
}

void TBaseAllocator::SetScreen(std::shared_ptr<Screen> newScreen)
{
    std::lock_guard hold(lock);
    if (newScreen == screen)
        return;
    // Here i is a depth on the screen but a slot in layers. The two numberings differ, which does
    // no harm because the loop clears the whole range and not matching pairs.
    for (int i = 0; screen && i < Screen::layerCount; i++) {
        screen->SetLayer(i, {}, Screen::Blend::Premultiplied);
        layers[size_t(i)].WasSupplied = false;
    }
    screen = std::move(newScreen);
    if (screen)
        Attached(*screen);
}

void TBaseAllocator::Attached(Screen& shown)
{
    // A screen may come with the settings of its former user, so they go back to plain ones before
    // a derived class adds its own.
    shown.SetOpenGl(false);
    shown.ClearShaders();
    shown.SetScaling(Screen::Scaling::Bilinear);
}

Screen::Geometry TBaseAllocator::Geometry() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->InPixels() : Screen::Geometry { { 0, 0 }, {} };
}

double TBaseAllocator::PixelRatio() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->PixelRatio() : 1;
}

QRect TBaseAllocator::GetDestinationPosition() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->Place() : QRect();
}

void TBaseAllocator::SetDestinationPosition(QRect place)
{
    if (const auto shown = CurrentScreen())
        shown->SetPlace(place);
    PictureMoved();
}

void TBaseAllocator::PictureMoved()
{
    // The lock is held during the call, so SetMovedCallback on another thread returns only after a
    // running callback has ended.
    std::lock_guard hold(callbackLock);
    if (movedCallback)
        movedCallback();
}

void TBaseAllocator::SetMovedCallback(std::function<void()> callback)
{
    std::lock_guard hold(callbackLock);
    movedCallback = std::move(callback);
}

void TBaseAllocator::put_BorderColor(uint32_t color)
{
    if (const auto shown = CurrentScreen())
        shown->SetBorder(ColorOfSetting(int(color)).rgb());
}

// ---- layers ---------------------------------------------------------------------------------------

std::optional<size_t> TBaseAllocator::Slot(TLayerKind kind, int index)
{
    // Each kind has layerCount slots in a row. Without this check, index layerCount of one kind
    // would fall on index 0 of the next.
    if (index < 0 || index >= layerCount)
        return std::nullopt;
    return size_t(kind * layerCount + index);
}

void TBaseAllocator::SetLayer(TLayerKind kind, int index, TPieces pieces, Screen::Blend blend, Time due)
{
    const auto slot = Slot(kind, index);
    std::lock_guard hold(lock); // so nothing is laid on a screen that has gone to the next item
    if (!slot || !screen)
        return;
    // An empty list does not reset the flag. It tells that something was laid since this screen
    // was attached, not that it still shows.
    layers[*slot].WasSupplied |= !pieces.empty();
    // Captions and messages interleave: each depth has two neighbouring places, told apart by
    // kind, so depth 3 gives 6 + kind. The bitmap comes after the pairs of all depths below
    // layerCount.
    const int depth = kind == Bitmap ? 2 * layerCount : 2 * Depth(index) + kind;
    screen->SetLayer(depth, std::move(pieces), blend, due);
}

TFastDIB* TBaseAllocator::LockLayer(TLayerKind kind, int index, uint32_t empty)
{
    const auto slot = Slot(kind, index);
    // Asked before the lock is taken below, because GetBitmapSize takes it too. Without a screen
    // the size is empty and the caller gets null.
    const QSize size = GetBitmapSize();
    if (!slot || size.isEmpty())
        return nullptr;
    TLayer& layer = layers[*slot];
    layer.Surface.SetSize(size.width(), size.height());
    // Each lock starts from a blank surface; nothing of the last drawing is kept.
    layer.Surface.FillRectColor(0, 0, size.width(), size.height(), empty);
    std::lock_guard hold(lock);
    layer.IsLocked = true;
    return &layer.Surface;
}

std::optional<TBaseAllocator::TPieces> TBaseAllocator::UnlockLayer(
    TLayerKind kind, int index, QRect source, QRect place)
{
    const auto slot = Slot(kind, index);
    // Only the first unlock after a lock gets through. No value means there was no lock, and
    // callers then leave the layer alone; an empty list is still passed on to SetLayer. The mutex
    // is released when this if ends.
    if (std::lock_guard hold(lock); !slot || !std::exchange(layers[*slot].IsLocked, false))
        return std::nullopt;
    const QImage surface = std::as_const(layers[*slot].Surface).Image(QImage::Format_ARGB32);
    const QRect held = source & surface.rect();
    // An empty source would make the divisions below divide by zero, and QImage::copy takes a null
    // rectangle for the whole image.
    if (source.isEmpty() || held.isEmpty())
        return TPieces {};
    // What lies beyond the surface is cut off, with its share of the place.
    const auto across = [&](int pixels) { return int(int64_t(pixels) * place.width() / source.width()); };
    const auto down = [&](int pixels) { return int(int64_t(pixels) * place.height() / source.height()); };
    // With a source 200 wide on a surface 100 wide and a place of 400 at x 10, the piece is 100
    // pixels shown 200 wide at x 10.
    const QRect shown(place.x() + across(held.x() - source.x()), place.y() + down(held.y() - source.y()),
        across(held.width()), down(held.height()));
    // The copy is deep, so the next lock can blank the surface without touching what the screen
    // was given.
    return TPieces { { surface.copy(held), shown } };
}

bool TBaseAllocator::HasLayer(TLayerKind kind, int index) const
{
    const auto slot = Slot(kind, index);
    std::lock_guard hold(lock);
    return slot && layers[*slot].WasSupplied;
}

void TBaseAllocator::SetCaptionLayer(int index, TPieces pieces, Time due)
{
    SetLayer(Caption, index, std::move(pieces), Screen::Blend::Premultiplied, due);
}

void TBaseAllocator::SetCaptionLayer(int index, const TFastDIB* picture, QRect place, Time due)
{
    // A TFastDIB goes with the Transparency blend, unlike the ready pieces above, which are
    // premultiplied.
    SetLayer(Caption, index, PiecesOf(picture, place), Screen::Blend::Transparency, due);
}

void TBaseAllocator::UnlockCaptionLayer(int index, QSize size, QRect place, Time due)
{
    if (auto pieces = UnlockLayer(Caption, index, { {}, size }, place))
        SetLayer(Caption, index, std::move(*pieces), Screen::Blend::Transparency, due);
}

TFastDIB* TBaseAllocator::LockCaptionLayer(int index) { return LockLayer(Caption, index, emptyPixel); }
bool TBaseAllocator::HasCaptionLayer(int index) const { return HasLayer(Caption, index); }

void TBaseAllocator::SetOsdLayer(int index, TPieces pieces, Time due)
{
    SetLayer(Osd, index, std::move(pieces), Screen::Blend::Premultiplied, due);
}

void TBaseAllocator::SetOsdLayer(int index, const TFastDIB* picture, QRect place, Time due)
{
    SetLayer(Osd, index, PiecesOf(picture, place), Screen::Blend::Transparency, due);
}

void TBaseAllocator::UnlockOsdLayer(int index, QSize size, QRect place, Time due)
{
    if (auto pieces = UnlockLayer(Osd, index, { {}, size }, place))
        SetLayer(Osd, index, std::move(*pieces), Screen::Blend::Transparency, due);
}

TFastDIB* TBaseAllocator::LockOsdLayer(int index) { return LockLayer(Osd, index, emptyPixel); }
bool TBaseAllocator::HasOsdLayer(int index) const { return HasLayer(Osd, index); }

void TBaseAllocator::SetSmoothLayers(bool smooth)
{
    if (const auto shown = CurrentScreen())
        shown->SetSmoothLayers(smooth);
}

Result TBaseAllocator::BitmapState() const { return HasLayer(Bitmap, 0) ? E_FAIL : S_OK; }
QSize TBaseAllocator::GetBitmapSize() const { return Geometry().panel; }
// The blank is 0 and not emptyPixel, because UnlockBitmap lays the surface additively, where black
// adds nothing.
TFastDIB* TBaseAllocator::LockBitmap() { return LockLayer(Bitmap, 0, 0); }

Result TBaseAllocator::UnlockBitmap(int alpha, QRect source, QRect place)
{
    auto pieces = UnlockLayer(Bitmap, 0, source, place);
    if (!pieces)
        return E_FAIL;
    for (Screen::Piece& piece : *pieces)
        piece.alpha = alpha;
    SetLayer(Bitmap, 0, std::move(*pieces), Screen::Blend::Additive, Screen::atOnce);
    return S_OK;
}

void TBaseAllocator::SetMixerBitmap(Screen::Piece piece)
{
    SetLayer(Bitmap, 0, { std::move(piece) }, Screen::Blend::Premultiplied, Screen::atOnce);
}

void TBaseAllocator::SetPictureCallback(TPictureCallback callback)
{
    std::lock_guard hold(callbackLock);
    pictureCallback = std::move(callback);
}

// ---- the picture ----------------------------------------------------------------------------------

void TBaseAllocator::PictureComes(Time position, Time due)
{
    {
        // Released before the callback runs, so that the callback can call methods here that take
        // this lock.
        std::lock_guard hold(lock);
        hasPresented = true;
    }
    std::lock_guard hold(callbackLock);
    if (pictureCallback)
        pictureCallback(position, due);
}

void TBaseAllocator::Present()
{
    if (const auto shown = CurrentScreen(); shown && HasPresented())
        shown->Repaint();
}

bool TBaseAllocator::HasPresented() const
{
    std::lock_guard hold(lock);
    return hasPresented;
}

QImage TBaseAllocator::GetCurrentImage() const
{
    const auto shown = CurrentScreen();
    return shown ? shown->Grab() : QImage();
}

void TBaseAllocator::SetColors(const Screen::Colors& colors)
{
    if (const auto shown = CurrentScreen())
        shown->SetColors(colors);
}

QImage TBaseAllocator::DrawApart(const Frame& picture, QSize size) const
{
    const auto shown = CurrentScreen();
    // A null image also comes back when the screen would leave the picture as it is.
    return shown && shown->ChangesPictures() ? shown->DrawApart(picture, size) : QImage();
}

Result TBaseAllocator::CompilePixelShader(int, const QString&, QString&, const QString&) { return E_FAIL; }
void TBaseAllocator::SetResizerMode(int) { }

void TBaseAllocator::SetType(const MediaType& type)
{
    std::lock_guard hold(lock);
    // Both are set under one lock, so the width and height below are never worked out from the
    // size of one type and the shape of another.
    videoSize = PictureSizeOf(type);
    aspect = AspectOf(type);
}

QSize TBaseAllocator::GetVideoSize() const
{
    std::lock_guard hold(lock);
    return videoSize;
}

QSize TBaseAllocator::GetPreferredAspectRatio() const
{
    std::lock_guard hold(lock);
    return aspect;
}

// The longer side follows the shape.
int TBaseAllocator::get_VideoWidth() const
{
    std::lock_guard hold(lock);
    const bool isWide = !aspect.isEmpty() && aspect.width() > aspect.height();
    // A video of 720x576 with shape 16:9 gives 576 * 16 / 9 = 1024, while its height stays 576. An
    // empty or square shape leaves both sides as stored.
    return isWide ? int(int64_t(videoSize.height()) * aspect.width() / aspect.height()) : videoSize.width();
}

int TBaseAllocator::get_VideoHeight() const
{
    std::lock_guard hold(lock);
    const bool isHigh = !aspect.isEmpty() && aspect.width() < aspect.height();
    return isHigh ? int(int64_t(videoSize.width()) * aspect.height() / aspect.width()) : videoSize.height();
}

// ---- layouts --------------------------------------------------------------------------------------

std::span<const FrameBufferFormat> TBaseAllocator::Layouts() const { return everyLayout; }

void TBaseAllocator::InitFrameBuffer(const TAllowedLayouts& allowed)
{
    std::lock_guard hold(lock);
    frameFormat = FirstAllowedLayout(Layouts(), allowed);
}

std::optional<FrameBufferFormat> TBaseAllocator::FrameFormat() const
{
    std::lock_guard hold(lock);
    return frameFormat;
}

bool TBaseAllocator::Takes(const MediaType& type) const
{
    const auto format = FrameFormat();
    // Before InitFrameBuffer has chosen a format, every type is taken. Afterwards a type must have
    // that layout, and one that LayoutOf does not know is refused.
    return !format || LayoutOf(type) == format;
}
