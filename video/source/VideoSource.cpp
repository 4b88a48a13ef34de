#include "video/source/VideoSource.h"

#include "audio/VisualOptions.h"
#include "audio/visual/SoundWindow.h"
#include "audio/visual/VisualizerManager.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "video/VideoOptions.h"
#include "video/source/PictureFiles.h"
#include "video/source/SlideShow.h"

#include <QRandomGenerator>

namespace {

constexpr QRgb black = qRgb(0, 0, 0);

QSize UsualSize(const TFilterContext& context)
{
    const TSettingsKey area = context.Settings->OpenArea();
    return AllowedFrame({ area.ReadOptionInteger("WindowWidth", 640), area.ReadOptionInteger("WindowHeight", 480) });
}

MediaType TypeOfFrame(QSize size, int frameRate, bool isTopDown)
{
    MediaType type = TypeWith<VideoInfoHeader>(MEDIATYPE_Video, MEDIASUBTYPE_RGB32);
    auto& info = *reinterpret_cast<VideoInfoHeader*>(type.format.data());
    info.AvgTimePerFrame = second / frameRate;
    info.bmiHeader = { sizeof(BitmapInfoHeader), size.width(), isTopDown ? -size.height() : size.height(), 1, 32,
        BI_RGB, uint32_t(size.width() * size.height() * 4), 0, 0, 0, 0 };
    return type;
}

struct TSharedPicture : SampleSource {
    std::shared_ptr<const TPixels> Picture;
};

QStringList PicturesAmong(QStringList files)
{
    files.removeIf(std::not_fn(IsPictureName));
    return files;
}

void DrawRandomShape(TPixels& frame)
{
    QRandomGenerator& dice = *QRandomGenerator::global();
    const auto corner = [&] { return QPoint(dice.bounded(frame.Width()), dice.bounded(frame.Height())); };
    const QPoint from = corner(), to = corner();
    const QRect place = QRect(from, to).normalized();
    QImage canvas = frame.Image();
    QPainter painter(&canvas);
    painter.setPen(QColor(dice.generate()));
    painter.setBrush(QColor(dice.generate()));
    switch (dice.bounded(4)) {
    case 0:
        return painter.fillRect(place, painter.brush());
    case 1:
        return painter.drawRect(place);
    case 2:
        return painter.drawEllipse(place);
    default:
        return painter.drawLine(from, to);
    }
}

} // namespace

class TVideoSourceStream : public OutputPin {
public:
    TVideoSourceStream(Filter& owner, const TFilterContext& context, QSize size);
    ~TVideoSourceStream() override { EndWorker(); }

    bool IsFilm(const QString& photo) const { return IsFilmInDisguise(photo, context.Stop); }
    Result BeginSlides(const QString& first);
    QString ShownFile() const;
    bool HasStood() const;
    void GoOnTo(const QString& photo);
    bool LeaveTransition();
    template <class Change> void Command(Change change)
    {
        std::lock_guard hold(lock);
        change(wishes);
        changed.notify_all();
    }

    std::vector<MediaType> Types() const override;
    Result Activate() override;
    void Deactivate() override;

    // Set by the filter as it is made.
    enum TRole { Music, Slides, Still } Role = Music;
    std::shared_ptr<TVisualizerManager> Effects;
    QString Song;
    bool GoesBack = false; // from a damaged photo

    // The worker's, while there is one.
    TPixels Frame;
    std::optional<TSlideShow> Show;

    const std::shared_ptr<TSoundWindow> Sound = std::make_shared<TSoundWindow>();

private:
    struct TWishes {
        bool IsStopped = false, IsHeld = false;
        bool IsAskedFor = false; // the frame, though it hasn't changed
        int Steps = 0;
        QString Next;                                     // photo
        std::optional<std::pair<QStringList, bool>> List; // photos, and whether they give way
        QString Title;
        QStringList AlbumLines;
    };

    void EndWorker();
    void Work(const std::stop_token& stop);
    std::optional<TWishes> WaitFor(Time due, const std::stop_token& stop);
    TVideoSource::TScreen Screen() const;
    QSize SizeOfPictures() const;
    QStringList CollectAlbum() const;
    void PrepareNextFrame(const TWishes& now, const std::stop_token& stop);
    void NoteShown();
    void ChangeSize(QSize size);
    void PrepareFrame();
    void DrawFrame(const TWishes& now);
    Result DeliverFrame();
    Result DeliverResting();

    const TFilterContext context;
    const TVideoOptions& options;
    const TVisualOptions& visuals;
    const QSize usualSize;
    const int frameRate;

    mutable std::mutex lock;
    std::condition_variable changed;
    TWishes wishes; // guarded by lock
    // Written under lock by who owns the frame.
    QSize frameSize;
    QString shownFile;
    Time shownSince = 0;
    bool givesWay = false, isMoving = false;

    // The worker's.
    TSoundBlock window;
    std::shared_ptr<const TPixels> resting; // the photo that is shown in place of the frame
    std::jthread worker;
};

TVideoSourceStream::TVideoSourceStream(Filter& owner, const TFilterContext& context, QSize size)
    : OutputPin(owner, "VideoSource")
    , context(context)
    , options(context.Options<TVideoOptions>())
    , visuals(context.Options<TVisualOptions>())
    , usualSize(size)
    , frameRate(options.FrameRate)
{
    ChangeSize(size);
    PrepareFrame();
}

Result TVideoSourceStream::BeginSlides(const QString& first)
{
    Show->StartAt(first, GoesBack, SizeOfPictures());
    if (Show->FrameSize().isEmpty())
        return E_FAIL;
    NoteShown();
    ChangeSize(Show->FrameSize());
    return S_OK;
}

QString TVideoSourceStream::ShownFile() const
{
    std::lock_guard hold(lock);
    return shownFile;
}

bool TVideoSourceStream::HasStood() const
{
    std::lock_guard hold(lock);
    return givesWay && MachineTime() - shownSince > options.SVPersistTime * second;
}

void TVideoSourceStream::GoOnTo(const QString& photo)
{
    Command([&](TWishes& all) {
        all.Next = photo;
        shownSince = MachineTime(); // it may take a while to load
    });
}

// True: one was under way. It ends when the stream begins anew.
bool TVideoSourceStream::LeaveTransition()
{
    std::lock_guard hold(lock);
    return Role == Slides && std::exchange(isMoving, false);
}

std::vector<MediaType> TVideoSourceStream::Types() const
{
    std::lock_guard hold(lock);
    return { TypeOfFrame(frameSize, frameRate, Role == Slides) };
}

// ---- the worker -----------------------------------------------------------------------------------

Result TVideoSourceStream::Activate()
{
    const Result result = OutputPin::Activate();
    if (Show)
        Show->Finish();
    Command([](TWishes& all) { all.IsAskedFor = true; });
    worker = std::jthread([this](const std::stop_token& stop) { Work(stop); });
    return result;
}

void TVideoSourceStream::Deactivate()
{
    OutputPin::Deactivate();
    EndWorker();
}

void TVideoSourceStream::EndWorker()
{
    Command([this](TWishes&) { worker.request_stop(); });
    worker = {};
}

// Follows the clock, since bars fall and transitions move by the picture. It doesn't hurry to catch up.
void TVideoSourceStream::Work(const std::stop_token& stop)
{
    Time due = MachineTime();
    while (const auto now = WaitFor(due, stop)) {
        PrepareNextFrame(*now, stop);
        Result result = S_OK;
        if (const auto photo = Role == Slides && now->AlbumLines.isEmpty() ? Show->AtRest() : nullptr;
            photo && QSize(photo->Width(), photo->Height()) == frameSize) {
            if (std::exchange(resting, photo) != photo || now->IsAskedFor)
                result = DeliverResting();
        } else {
            DrawFrame(*now);
            if (Role != Slides || now->IsAskedFor || Show->HasChangedFrame())
                result = DeliverFrame();
        }
        if (result != S_OK)
            return;
        due = std::max(due + second / frameRate, MachineTime());
    }
}

std::optional<TVideoSourceStream::TWishes> TVideoSourceStream::WaitFor(Time due, const std::stop_token& stop)
{
    std::unique_lock hold(lock);
    WaitUntil(changed, hold, due, [&] { return stop.stop_requested(); });
    changed.wait(hold, [&] { return stop.stop_requested() || !wishes.IsStopped; });
    if (stop.stop_requested())
        return {};
    const TWishes now = wishes;
    wishes.Steps = 0;
    wishes.Next.clear();
    wishes.List.reset();
    wishes.IsAskedFor = false;
    return now;
}

TVideoSource::TScreen TVideoSourceStream::Screen() const
{
    const int chosen = Role == Slides ? TVideoSource::Album : int(visuals.AudioVisScreen);
    return chosen >= 0 && chosen <= TVideoSource::Album ? TVideoSource::TScreen(chosen) : TVideoSource::Effects;
}

// The one size of all pictures. Empty: each has its own.
QSize TVideoSourceStream::SizeOfPictures() const
{
    if (Role == Slides && visuals.SVPhotosOwnSize)
        return {};
    return options.SVChangeVisRes ? QSize(options.SVWidthVis, options.SVHeightVis) : usualSize;
}

QStringList TVideoSourceStream::CollectAlbum() const
{
    QStringList pictures = IsWebAddress(Song) ? QStringList() : CollectPictures(FolderOfFile(Song));
    const TSettingsKey folders = context.Settings->OpenIdentity().Open("SVAddFolderList");
    for (const QString& folder : folders.GetValueNames())
        pictures += CollectPictures(folder);
    pictures.removeDuplicates();
    return pictures;
}

void TVideoSourceStream::PrepareNextFrame(const TWishes& now, const std::stop_token& stop)
{
    if (Role == Still)
        return;
    const bool isAlbum = Screen() == TVideoSource::Album;
    if (isAlbum && !Show)
        Show.emplace(options, CollectAlbum(), false, context.Stop);
    if (isAlbum && now.List)
        Show->TakeList(now.List->first, now.List->second);
    if (isAlbum && now.IsHeld)
        Show->Hold();
    if (isAlbum && !now.Next.isEmpty() && !Show->GoOnTo(now.Next, SizeOfPictures()) && IsFilm(now.Next)) {
        Show->Hold();
        (void)DeliverEndOfStream(); // so that the list opens it
    }
    if (isAlbum) {
        Show->Prepare(SizeOfPictures(), now.Steps, stop);
        NoteShown();
    }
    const bool hasPicture = isAlbum && !Show->IsEmpty() && !Show->FrameSize().isEmpty();
    ChangeSize(hasPicture ? Show->FrameSize() : usualSize);
}

void TVideoSourceStream::NoteShown()
{
    std::lock_guard hold(lock);
    shownFile = Show->ShownFile();
    givesWay = Show->GivesWay();
    isMoving = Show->IsMoving();
    if (wishes.Next.isEmpty())
        shownSince = Show->ShownSince();
}

// A size that the next filter refuses isn't taken.
void TVideoSourceStream::ChangeSize(QSize size)
{
    if (size == frameSize || (IsConnected() && Failed(ChangeType(TypeOfFrame(size, frameRate, Role == Slides)))))
        return;
    std::lock_guard hold(lock);
    frameSize = size;
}

// A transition begins with what is shown.
void TVideoSourceStream::PrepareFrame()
{
    const auto photo = std::exchange(resting, nullptr);
    if (!photo && QSize(Frame.Width(), Frame.Height()) == frameSize)
        return;
    if (const TPixels& shown = photo ? *photo : Frame; Show && Show->BeginsTransition() && !shown.IsEmpty()) {
        Frame = FitPicture(shown.Image(), frameSize);
    } else {
        Frame.SetSize(frameSize.width(), frameSize.height());
        Frame.FillRectColor(0, 0, frameSize.width(), frameSize.height(), black);
    }
}

void TVideoSourceStream::DrawFrame(const TWishes& now)
{
    if (Role == Still)
        return;
    PrepareFrame();
    const TVideoSource::TScreen screen = Screen();
    if (screen == TVideoSource::Album && Show
        && Show->Draw(Frame, visuals.AudioVisText ? now.AlbumLines : QStringList()))
        return;
    if (Show)
        Show->Interrupted();
    if (screen == TVideoSource::Shapes)
        DrawRandomShape(Frame);
    else if (screen != TVideoSource::Black && Effects && Sound->Take(TimedLevel::points, window))
        Effects->RenderVisual(Frame, window, now.Title, MachineTime());
    else
        Frame.FillRectColor(0, 0, Frame.Width(), Frame.Height(), black);
}

Result TVideoSourceStream::DeliverFrame()
{
    const size_t rowBytes = size_t(Frame.Width()) * 4, length = rowBytes * size_t(Frame.Height());
    SampleRef sample = GetBuffer(length);
    if (!sample)
        return S_FALSE;
    std::byte* to = sample->Buffer().data();
    for (int y = 0; y < Frame.Height(); y++, to += rowBytes) // but for photos, the lowest row comes first
        std::memcpy(to, Frame.GetScanLine(Role == Slides ? y : Frame.Height() - 1 - y), rowBytes);
    sample->SetLength(length);
    sample->syncPoint = true;
    return Deliver(std::move(sample));
}

// Uncopied: fresh memory for a large photo takes longer than its decoding.
Result TVideoSourceStream::DeliverResting()
{
    SampleRef sample = GetBuffer();
    if (!sample)
        return S_FALSE;
    const int rowBytes = resting->Width() * 4;
    SamplePlanes planes;
    planes.plane[0] = { reinterpret_cast<const std::byte*>(resting->Bits()), rowBytes, rowBytes, resting->Height() };
    auto source = std::make_shared<TSharedPicture>();
    source->Picture = resting;
    planes.source = std::move(source);
    sample->SetPlanes(std::move(planes));
    sample->syncPoint = true;
    return Deliver(std::move(sample));
}

// ---- the filter -----------------------------------------------------------------------------------

TVideoSource::TVideoSource(
    const TFilterContext& context, std::shared_ptr<TVisualizerManager> effects, const QString& song)
    : stream(std::make_unique<TVideoSourceStream>(*this, context, UsualSize(context)))
{
    stream->Effects = std::move(effects);
    stream->Song = song;
}

TVideoSource::TVideoSource(const TFilterContext& context, const QStringList& fileList, bool goesBack, bool givesWay)
    : stream(std::make_unique<TVideoSourceStream>(*this, context, UsualSize(context)))
{
    stream->Role = TVideoSourceStream::Slides;
    stream->GoesBack = goesBack;
    stream->Show.emplace(context.Options<TVideoOptions>(), PicturesAmong(fileList), givesWay, context.Stop);
}

static QSize SizeOfStill(QSize picture)
{
    return AllowedFrame(QSize(picture.width() + picture.width() % 2, picture.height()).expandedTo({ 300, 200 }));
}

TVideoSource::TVideoSource(const TFilterContext& context, const QImage& still)
    : stream(std::make_unique<TVideoSourceStream>(*this, context, SizeOfStill(still.size())))
{
    stream->Role = TVideoSourceStream::Still;
    QImage canvas = stream->Frame.Image();
    QPainter(&canvas).drawImage(0, 0, still.scaled(canvas.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

TVideoSource::~TVideoSource() = default;

Guid TVideoSource::ClassId() const { return CLSID_VideoSource; }

std::vector<Pin*> TVideoSource::Pins() { return { stream.get() }; }

OutputPin& TVideoSource::Output() { return *stream; }

Result TVideoSource::Load(const QString& fileName, const MediaType*)
{
    const auto file = LookAt(fileName);
    if (stream->Role != TVideoSourceStream::Slides || !file || (file->Size > 0 && stream->IsFilm(fileName)))
        return E_FAIL;
    return stream->BeginSlides(fileName);
}

QString TVideoSource::FileName() const { return stream->ShownFile(); }

std::shared_ptr<TSoundWindow> TVideoSource::Sound() const { return stream->Sound; }

void TVideoSource::SetTexts(const QString& title, const QStringList& albumLines)
{
    stream->Command([&](auto& wishes) {
        wishes.Title = title;
        wishes.AlbumLines = albumLines;
    });
}

void TVideoSource::StepPicture(bool forward)
{
    stream->Command([&](auto& wishes) { wishes.Steps += forward ? 1 : -1; });
}

void TVideoSource::SetList(const QStringList& photos, bool givesWay)
{
    stream->Command([&](auto& wishes) { wishes.List = { photos, givesWay }; });
}

bool TVideoSource::HasStood() const { return stream->HasStood(); }

void TVideoSource::GoOnTo(const QString& photo) { stream->GoOnTo(photo); }

void TVideoSource::DeliverAgain()
{
    stream->Command([](auto& wishes) { wishes.IsAskedFor = true; });
}

void TVideoSource::SetHeld(bool held)
{
    stream->Command([&](auto& wishes) { wishes.IsHeld = held; });
    FilterGraph* graph = Graph();
    if (!held || !graph || graph->GetState() != State::Paused || !stream->LeaveTransition())
        return;
    (void)graph->Stop(); // else a mixture of two photos stays on the screen
    (void)graph->Pause();
}

void TVideoSource::SetStopped(bool stopped)
{
    stream->Command([&](auto& wishes) { wishes.IsStopped = stopped; });
}
