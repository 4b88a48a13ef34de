/*
 * Lays the texts of a moment over the picture as one layer of the presenter, and hands the screen,
 * the type and each picture's time on to it. LayTexts stores the texts; PutTexts scales them to
 * where the picture stands, for each coming picture, after the picture has moved, or at once if
 * asked. The functions at the end pair a renderer with the kind of presenter that it draws
 * through.
 */
#include "video/presenters/PresentingRenderer.h"

#include "video/presenters/Presenters.h"

#include <algorithm>

constexpr int textLayer = 2; // of the presenter's, behind messages and information

static constexpr Guid CLSID_MyVideoRenderer = "{3D0C6B52-8A41-4E07-9B6F-52C1E7A90D34}"_guid;

TPresentingRenderer::TPresentingRenderer(const Guid& classId, std::shared_ptr<TPresenter> presenter)
    : Presenter(std::move(presenter))
    , classId(classId)
{
    // The callback holds a bare this, so the destructor takes it out again, and SetMovedCallback
    // returns only when a running call has ended. Don't call that with textLock held: the running
    // call may be waiting for it.
    Presenter->SetMovedCallback([this] {
        std::lock_guard hold(textLock);
        PutTexts(Screen::atOnce);
    });
}

TPresentingRenderer::~TPresentingRenderer() { Presenter->SetMovedCallback({}); }

void TPresentingRenderer::SetScreen(std::shared_ptr<Screen> screen)
{
    Presenter->SetScreen(screen);
    PictureRenderer::SetScreen(std::move(screen));
}

// ---- the texts of a moment ------------------------------------------------------------------------

void TPresentingRenderer::LayTexts(TCaptionPicture newTexts, QSize picture, bool atOnce)
{
    std::lock_guard hold(textLock);
    texts = std::move(newTexts);
    textsOf = picture;
    // Otherwise they wait for the next picture and take its time.
    if (atOnce)
        PutTexts(Screen::atOnce);
}

void TPresentingRenderer::PictureComes(Time position, Time due)
{
    {
        // The layer is handed over before its picture, with the same time. The lock is let go in
        // between, so that what the presenter calls may lay texts without waiting for itself.
        std::lock_guard hold(textLock);
        PutTexts(due);
    }
    Presenter->PictureComes(position, due);
}

// A flush forgets layers that wait, also the one that would have taken the last text away.
void TPresentingRenderer::Reset()
{
    PictureRenderer::Reset();
    std::lock_guard hold(textLock);
    mayShowTexts = true;
}

void TPresentingRenderer::PutTexts(Time due)
{
    // Without texts, one empty layer is sent to hide the last one, then nothing more until new
    // texts or a flush set the flag.
    if (texts.empty() && !std::exchange(mayShowTexts, false))
        return;
    const QRect place = Presenter->Geometry().picture;
    // A picture 1920 wide that is shown 960 wide gives 0.5: a text at x 200, 400 wide, lands 100
    // from the place's left edge and is 200 wide. The 1 prevents a division by zero.
    const double across = double(place.width()) / std::max(textsOf.width(), 1);
    const double down = double(place.height()) / std::max(textsOf.height(), 1);
    TPresenter::TPieces pieces;
    std::vector<TScaledText> used;
    for (const TCaptionPiece& text : texts) {
        // A song's cover may be a single pixel, and a text on it would be scaled to many thousands.
        const QRect seen = text.Rect() & QRect({}, textsOf);
        if (seen.isEmpty())
            continue;
        const QPoint at(qRound(seen.x() * across), qRound(seen.y() * down));
        const QSize size(qRound(seen.width() * across), qRound(seen.height() * down));
        // The part is counted from the image's own corner: of a text placed at x -10, the part
        // starts at column 10.
        used.push_back(Scaled(text.Image, seen.translated(-text.At), size));
        pieces.push_back({ used.back().Picture, { place.topLeft() + at, size }, text.Opacity });
    }
    // Replaced only now, because Scaled searches the old list during the loop. What this call
    // didn't use is dropped.
    scaledTexts = std::move(used);
    mayShowTexts |= !texts.empty();
    Presenter->SetOsdLayer(textLayer, std::move(pieces), due);
}

// Once for all the pictures that it is seen with.
TPresentingRenderer::TScaledText TPresentingRenderer::Scaled(const QImage& text, QRect part, QSize size) const
{
    for (const TScaledText& known : scaledTexts) {
        if (known.Original == text.cacheKey() && known.Part == part && known.Picture.size() == size)
            return known;
    }
    const QImage seen = part == text.rect() ? text : text.copy(part);
    return { text.cacheKey(), part, seen.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) };
}

// ---- types ----------------------------------------------------------------------------------------

bool TPresentingRenderer::AcceptsInput(const MediaType& type) const
{
    return PictureRenderer::AcceptsInput(type) && Presenter->Takes(type);
}

Result TPresentingRenderer::SetInputType(const MediaType& type)
{
    Presenter->SetType(type);
    return PictureRenderer::SetInputType(type);
}

TTransformOutput::TTransformOutput(std::shared_ptr<TPresenter> output)
    : TPresentingRenderer(CLSID_MyVideoRenderer, std::move(output))
{
}

void TTransformOutput::ChooseLayout(const OutputPin& transform, bool useYuvSurfaces)
{
    // The order of the transform's types is kept, as the presenter takes the first layout that it
    // knows. Without YUV surfaces the list stays empty.
    TAllowedLayouts allowed;
    for (const MediaType& type : useYuvSurfaces ? transform.Types() : std::vector<MediaType>()) {
        if (const auto layout = LayoutOf(type))
            allowed.push_back(*layout);
    }
    Presenter->InitFrameBuffer(allowed);
}

std::shared_ptr<TPresentingRenderer> CreateMixingRenderer(bool preferVMR7)
{
    if (preferVMR7)
        return std::make_shared<TPresentingRenderer>(CLSID_VideoMixingRenderer, std::make_shared<TPlainPresenter>());
    return std::make_shared<TPresentingRenderer>(CLSID_VideoMixingRenderer9, std::make_shared<TShaderPresenter>());
}

std::shared_ptr<TPresentingRenderer> CreateShapedRenderer()
{
    return std::make_shared<TPresentingRenderer>(CLSID_EnhancedVideoRenderer, std::make_shared<TShapedPresenter>());
}

std::shared_ptr<TTransformOutput> CreateDirectDrawOutput()
{
    return std::make_shared<TTransformOutput>(std::make_shared<TSurfacePresenter>());
}

std::shared_ptr<TTransformOutput> LoadExternalRendererDll()
{
    return Screen::HasOpenGl() ? std::make_shared<TTransformOutput>(std::make_shared<TOpenGlPresenter>()) : nullptr;
}

std::shared_ptr<TTransformOutput> CreatePresenter(int kind)
{
    // Any other number, also a negative one, gives the RGB presenter.
    if (kind == 0)
        return std::make_shared<TTransformOutput>(std::make_shared<TPlainPresenter>());
    if (kind == 1)
        return std::make_shared<TTransformOutput>(std::make_shared<TShaderPresenter>());
    return std::make_shared<TTransformOutput>(std::make_shared<TRgbPresenter>());
}
