/*
 * Makes a contact sheet: the paused film is sought to evenly spaced places and the picture found
 * at each is drawn into one large image. `Make` creates the shared work, `TakeCell` calls itself
 * with the next index until the cells are done, and `Save` writes the file. Each of these goes
 * through `Step`, which runs the heavy part on a worker and the continuation on the interface
 * thread, so seeks and drawing take turns and the image needs no lock. The workers touch only the
 * shared work and what was copied for them, since the sheet object may be destroyed or the film
 * closed meanwhile.
 */
#include "capture/snapshots/SnapshotSheet.h"

#include "capture/CaptureFiles.h"
#include "capture/CapturedPicture.h"
#include "core/AppPaths.h"
#include "core/texts/SharedTexts.h"
#include "core/texts/TimeTexts.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/UrlHistory.h"
#include "engine/renderers/RendererSetup.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "subtitles/draw/CaptionComposer.h"

#include <QPainter>

namespace {

// Has to agree with the number of lines that `Make` gives to `DrawHeader`, since the layout
// reserves the room from this alone.
constexpr int headerLines = 4;
constexpr QRgb timeColor = 0xFFFFFF;
constexpr int timeOpacity = 200;

void DrawHeader(QImage& sheet, const TSheetLayout& layout, const QStringList& lines)
{
    const int gap = layout.Wishes.Gap;
    QPainter painter(&sheet);
    painter.setFont(layout.Font);
    for (int i = 0; i < lines.size(); i++)
        painter.drawText(2 * gap, i * layout.LineHeight + (i + 1) * gap + painter.fontMetrics().ascent(), lines[i]);
}

// An empty picture leaves the cell white, with its frame but without a time.
void DrawCell(QImage& sheet, const TSheetLayout& layout, QRect cell, const TPixels& picture, Time position)
{
    QPainter(&sheet).drawImage(cell.topLeft(), picture.Image());
    if (const int gap = layout.Wishes.Gap; layout.Wishes.HasTimes && !picture.IsEmpty()) {
        const QString time = FormatSecondsText(position / second);
        // The bottom right corner, moved left by the measured width of the text so that longer
        // times end at the same place.
        const QPoint at(cell.x() + cell.width() - MeasureTextExtent(layout.Font, time).width() - gap,
            cell.y() + cell.height() - layout.LineHeight - gap / 2);
        DrawCaptionText(sheet, layout.Font, at, time, timeColor, timeOpacity);
    }
    // A pen one pixel wide draws the right and bottom edges just outside the rectangle, so it is
    // made one smaller to stay within the cell.
    QPainter(&sheet).drawRect(cell.adjusted(0, 0, -1, -1));
}

} // namespace

// ---- the layout -----------------------------------------------------------------------------------

TSheetLayout::TSheetLayout(const TSheetWishes& wishes, QSize shown)
    : Wishes(wishes)
    , Font(wishes.FontName)
{
    // Points become pixels at a fixed 96 per inch: 10 points are 13.33, thus 13 pixels.
    Font.setPixelSize(qRound(wishes.FontSize * 96 / 72.0)); // the same sheet on every screen
    LineHeight = MeasureTextExtent(Font, "W").height();
    // A gap above each line and one below the last: with lines of 15 and a gap of 5 this is 4 * 15
    // + 5 * 5 = 85.
    Header = wishes.HasHeader ? headerLines * LineHeight + (headerLines + 1) * wishes.Gap : 0;
    // A gap belongs to each column and one more closes the row. 25 percent of a film 1920 wide,
    // with 4 columns and a gap of 5, gives (480 + 5) * 4 + 5 = 1945.
    const int64_t width = wishes.Percent > 0
        ? (int64_t(wishes.Percent) * shown.width() / 100 + wishes.Gap) * wishes.Columns + wishes.Gap
        : wishes.Width;
    // The grid as a whole gets the film's shape, multiplied by rows over columns. A width of 1024
    // for 1920x1080 with 4x4 cells gives 576; the header comes on top of that. `max` keeps a width
    // of zero from dividing.
    const int64_t grid = width * shown.height() / std::max(shown.width(), 1) * wishes.Rows / wishes.Columns;
    constexpr int64_t most = std::numeric_limits<int>::max();
    // Cut to the range of int rather than wrapped, so that `IsTooLarge` still sees a huge size as
    // huge.
    Size = { int(std::min(width, most)), int(std::min(grid + Header, most)) };
}

// Both limits count: 20,000x6,000 keeps to the side length but has 120 million pixels. The product
// is made in 64 bits, as two int sides can exceed 32.
bool TSheetLayout::IsTooLarge() const
{
    constexpr int longestSide = 65'000;
    constexpr int64_t mostPixels = 100'000'000;
    return std::max(Size.width(), Size.height()) > longestSide || int64_t(Size.width()) * Size.height() > mostPixels;
}

// Cells run row by row from index 0 and are all of one size, which is why `HasEmptyCells` looks at
// the first alone. For a sheet of 1024x661 with a header of 85, a gap of 5 and 4x4 cells, the
// steps are 1019 / 4 = 254 and 571 / 4 = 142, so cell 5 is at (259, 232) and measures 249x137.
// What the divisions drop stays white at the right and bottom.
QRect TSheetLayout::Cell(int index) const
{
    const int gap = Wishes.Gap;
    const int width = (Size.width() - gap) / Wishes.Columns, height = (Size.height() - gap - Header) / Wishes.Rows;
    return { index % Wishes.Columns * width + gap, index / Wishes.Columns * height + Header + gap, width - gap,
        height - gap };
}

QString FileSizeText(const QString& fileName)
{
    const auto file = LookAt(fileName);
    if (!file)
        return "Unknown";
    constexpr const char* units[] = { "B", "KB", "MB", "GB" };
    qlonglong size = file->Size;
    size_t unit = 0;
    // A unit is left only above 10240, so the short number keeps some precision: 20,000,000 bytes
    // become 19531 KB and then 19 MB. The last unit takes whatever remains.
    for (; size > 10240 && unit + 1 < std::size(units); unit++)
        size /= 1024;
    return FillPlaceholders(u"%d%s (%.0n bytes)", { size, QString(units[unit]), double(file->Size) });
}

// ---- making it ------------------------------------------------------------------------------------

struct TSnapshotSheet::TWork {
    // Held by a shared pointer in each step, so a worker can finish with it after the sheet object
    // has gone.
    TSheetLayout Layout;
    Time Duration = 0;
    TPixels Picture = {};
    // Workers write these and the continuation reads them afterwards. An empty `Failure` means
    // that the step succeeded.
    QString SavedAs = {}, Failure = {};
};

// Has to be true before the constructor runs, which uses the transform without asking. The
// duration must be known because the places are fractions of it.
bool TSnapshotSheet::IsPossible(const TPlayer& player)
{
    return GetVideoTransform(player) && player.Now.CanSeek && player.Playback->GetMediaDuration() > 0;
}

// Position and running state are noted before the pause below, for the destructor to bring back.
TSnapshotSheet::TSnapshotSheet(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , position(player.Playback->GetMediaPosition())
    , wasRunning(player.Now.IsRunning)
{
    const MediaType type = GetVideoTransform(player)->Output().Type();
    shownSize = storedSize = PictureSizeOf(type);
    // The height stays and the width follows the aspect: 720x576 shown as 16:9 becomes 1024x576.
    // Without an aspect the stored size is used.
    if (const QSize aspect = AspectOf(type); !aspect.isEmpty())
        shownSize.setWidth(qRound(double(storedSize.height()) * aspect.width() / aspect.height()));
    player.Playback->IgnoresEnds = true;
    player.Playback->PausePlayback(); // so nothing is heard either
}

TSnapshotSheet::~TSnapshotSheet()
{
    // After `ItemCloses` the player may have another film, which must be neither sought nor
    // started.
    if (!hasFilm)
        return;
    player.Playback->IgnoresEnds = false;
    // Without `Make` nothing has moved the film. The seek comes before the resume, so that it goes
    // on from the old place.
    if (sheet)
        player.Playback->SeekTo(position, { true, false });
    if (wasRunning)
        player.Playback->ResumePlayback();
}

void TSnapshotSheet::ItemCloses()
{
    // Only the first call does anything. From then on continuations in `Step` return at once, so
    // `Ended` isn't called by them again.
    if (!std::exchange(hasFilm, false))
        return;
    player.Playback->IgnoresEnds = false;
    if (Ended)
        Ended();
}

void TSnapshotSheet::Make(const TSheetWishes& wishes)
{
    sheet = std::make_shared<TWork>(TWork { Layout(wishes), player.Playback->GetMediaDuration() });
    // Name and size are copied here on the interface thread. The large image is allocated within
    // the step, where running out of memory is caught and reported.
    const auto begin = [sheet = sheet, name = player.Now.FileName, size = storedSize] {
        sheet->Picture.SetSize(sheet->Layout.Size.width(), sheet->Layout.Size.height());
        QImage image = sheet->Picture.Image();
        image.fill(Qt::white);
        if (sheet->Layout.Wishes.HasHeader) {
            DrawHeader(image, sheet->Layout,
                { "File Name: " + ReadableNames(DisplayNameOfPath(AddressWithoutPassword(name))),
                    "File Size: " + FileSizeText(name),
                    QStringLiteral("Resolution: %1x%2").arg(size.width()).arg(size.height()),
                    "Duration: " + FormatSecondsText(sheet->Duration / second) });
        }
    };
    Step(begin, [this] { TakeCell(0); });
}

// A graph that has settled shows the first picture after the seek. Where it doesn't in time, the cell stays white.
void TSnapshotSheet::TakeCell(int index)
{
    // The index is also the number of cells done, so the full count is reported too, just before
    // saving.
    if (Progressed)
        Progressed(index);
    if (index == sheet->Layout.CellCount())
        return Save();
    // One more part than there are cells keeps clear of the very start and end: 16 cells over 170
    // seconds lie at 10, 20 and so on up to 160 seconds.
    const Time place = sheet->Duration * (index + 1) / (sheet->Layout.CellCount() + 1);
    if (player.Now.IsRunning) // by a hot key or another program
        player.Playback->PausePlayback();
    player.Playback->SeekTo(place, { true, false });
    const auto draw = [sheet = sheet, index, place, graph = player.Playback->Graph(),
                          transform = Query<TVideoTransform>(player.Renderers->Transforms().Video)] {
        const QRect cell = sheet->Layout.Cell(index);
        // Settling comes first, since before it the transform could still hold the picture from
        // before the seek.
        const auto shown = graph->Settle() && transform ? GrabShownPicture(*transform, false) : std::nullopt;
        QImage image = sheet->Picture.Image();
        DrawCell(image, sheet->Layout, cell, shown ? shown->ToRgb(cell.size()) : TPixels(), place);
    };
    // The next seek waits until this cell is drawn; otherwise the picture could change under the
    // worker.
    Step(draw, [this, index] { TakeCell(index + 1); });
}

void TSnapshotSheet::Save()
{
    const auto save = [sheet = sheet] {
        sheet->SavedAs = sheet->Layout.Wishes.FileName;
        // Where replacing wasn't allowed, the name that was really taken comes back and is the one
        // shown in the message.
        if (sheet->Layout.Wishes.MayReplace)
            SaveSnapshotPicture(sheet->Picture, sheet->SavedAs);
        else
            sheet->SavedAs = SaveNewPicture(sheet->Picture, sheet->SavedAs);
    };
    Step(save, [this] {
        player.Host->ShowMessage(FileSavedText(sheet->SavedAs));
        if (Ended)
            Ended();
    });
}

void TSnapshotSheet::Step(std::function<void()> work, std::function<void()> then)
{
    RunInBackground(
        [sheet = sheet, work = std::move(work)] {
            // These two failures become a text for the interface thread, and the continuation then
            // ends the chain instead of going on.
            try {
                work();
            } catch (const ECaptureFailure& failure) {
                sheet->Failure = failure.Text;
            } catch (const std::bad_alloc&) {
                sheet->Failure = Texts::CaptureSaveErrorMsg;
            }
        },
        [this, alive = QPointer<QObject>(this), then = std::move(then)] {
            if (!alive || !hasFilm)
                return;
            if (sheet->Failure.isEmpty())
                return then();
            // Copied out first, because `Ended` may destroy this sheet and nothing of it can be
            // used after that.
            const auto [host, failure] = std::pair(player.Host, sheet->Failure);
            if (Ended)
                Ended(); // first, since a message goes with the window that it belongs to
            host->ShowProblem(failure);
        });
}
