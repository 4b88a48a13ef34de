#include "video/source/SlideShow.h"

#include "core/texts/SharedTexts.h"
#include "platform/text/FileName.h"
#include "subtitles/draw/CaptionComposer.h"
#include "video/VideoOptions.h"
#include "video/source/PictureFiles.h"
#include "video/transform/OverlayText.h"

#include <QRandomGenerator>

// The next song's show goes on where this one's was.
static std::atomic<qsizetype> nextInSequence = 0;

static QSize SizeOf(const TPixels& picture) { return { picture.Width(), picture.Height() }; }

// A transition has the shape of the wider picture: on a wide stage neither jumps.
static QSize PassageBetween(QSize from, QSize to)
{
    constexpr QSize largest(1920, 1080);
    const QSize wider = from.width() * to.height() > to.width() * from.height() ? from : to;
    return AllowedFrame(wider.scaled(from.expandedTo(to).boundedTo(largest), Qt::KeepAspectRatio));
}

TSlideShow::TSlideShow(const TVideoOptions& options, QStringList pictures, bool givesWay, std::stop_token unwanted)
    : options(options)
    , unwanted(std::move(unwanted))
    , givesWay(givesWay)
    , pictures(std::move(pictures))
{
}

void TSlideShow::StartAt(const QString& name, bool backward, QSize size)
{
    if (!pictures.contains(name))
        pictures.prepend(name);
    isAlone = pictures.size() == 1;
    Load(pictures.indexOf(name), backward, size, unwanted);
    isPending = false;
}

bool TSlideShow::GoOnTo(const QString& name, QSize size)
{
    if (!pictures.contains(name))
        pictures += name;
    return LoadOne(pictures.indexOf(name), size);
}

void TSlideShow::TakeList(QStringList list, bool nowGivesWay)
{
    const bool gaveWay = std::exchange(givesWay, nowGivesWay), stoodStill = isAlone && !gaveWay;
    if (stoodStill && !givesWay && list.size() < 2)
        return; // it keeps the neighbours that it may have taken
    if (stoodStill)
        Hold();
    list.removeIf([this](const QString& name) { return damaged.contains(name); });
    if (const QString name = ShownFile(); !name.isEmpty()) {
        if (!list.contains(name)) // somebody has taken it out
            list.insert(std::min(shown, list.size()), name);
        if (list.value(shown) != name) // one that is listed twice keeps its place
            shown = list.indexOf(name);
    }
    pictures = std::move(list);
    isAlone = pictures.size() == 1;
}

void TSlideShow::TakeNeighbours()
{
    const QString name = pictures[shown];
    pictures = CollectPictures(FolderOfFile(name));
    if (!pictures.contains(name))
        pictures.prepend(name);
    shown = pictures.indexOf(name);
}

// In random order none comes twice before each had its turn.
qsizetype TSlideShow::NextIndex()
{
    if (!options.SVRandomSelect)
        return shown < 0 ? nextInSequence.load() : shown + 1;
    std::vector<qsizetype> left;
    const auto collect = [&] {
        for (qsizetype i = 0; i < pictures.size(); i++) {
            if (i != shown && !hadTurn.contains(pictures[i]))
                left.push_back(i);
        }
    };
    collect();
    if (left.empty()) {
        hadTurn.clear();
        collect();
    }
    return left.empty() ? shown : left[QRandomGenerator::global()->bounded(quint32(left.size()))];
}

void TSlideShow::Prepare(QSize size, int steps, const std::stop_token& stop)
{
    if (shown < 0) {
        Load(NextIndex(), false, size, stop);
        return;
    }
    if (isAlone && steps != 0 && pictures.size() == 1)
        TakeNeighbours();
    const bool isDue =
        !isAlone && !givesWay && !transition.IsRunning() && MachineTime() - restsSince > options.SVPersistTime * second;
    if (pictures.size() > 1 && (steps != 0 || isDue)) {
        Load(steps != 0 ? shown + steps : NextIndex(), steps < 0, size, stop);
    } else if (size != loadedFor || fills != (options.SVBackSize == 1)) {
        Load(shown, false, size, stop);
        isPending = false;
    }
}

bool TSlideShow::LoadOne(qsizetype index, QSize size)
{
    fills = options.SVBackSize == 1;
    TPixels loaded = LoadPicture(pictures[index], size, fills, unwanted);
    if (loaded.IsEmpty())
        return false;
    passage = size.isEmpty() ? PassageBetween(SizeOf(*picture), SizeOf(loaded)) : size;
    picture = std::make_shared<TPixels>(std::move(loaded));
    loadedFor = size;
    letteredFor = {};
    transition.End();
    shown = index;
    hadTurn += pictures[shown];
    nextInSequence = shown + 1;
    isPending = true;
    restsSince = MachineTime();
    return true;
}

void TSlideShow::Load(qsizetype index, bool backward, QSize size, const std::stop_token& stop)
{
    while (!pictures.isEmpty() && !stop.stop_requested()) {
        index = (index % pictures.size() + pictures.size()) % pictures.size();
        if (LoadOne(index, size) || unwanted.stop_requested())
            return;
        damaged += pictures.takeAt(index);
        shown = index == shown ? -1 : shown - (index < shown);
        index -= backward;
    }
}

bool TSlideShow::BeginsTransition() const { return isPending && options.SVSelectEffect != TTransition::None; }

QSize TSlideShow::FrameSize() const { return IsMoving() ? passage : SizeOf(*picture); }

std::shared_ptr<const TPixels> TSlideShow::AtRest()
{
    if (IsEmpty() || picture->IsEmpty() || IsMoving())
        return nullptr;
    isPending = isInFrame = false;
    return picture;
}

bool TSlideShow::Draw(TPixels& frame, const QStringList& lines)
{
    if (IsEmpty() || picture->IsEmpty())
        return false;
    const TText wanted { lines, options.SVFontName, options.SVFontSize };
    if (std::exchange(text, wanted) != wanted || letteredFor != SizeOf(frame)) {
        DrawAlbumText(SizeOf(frame));
        isInFrame = false;
    }
    const TPixels& next = lettered.IsEmpty() ? *picture : lettered;
    hasChangedFrame = !isInFrame;
    if (std::exchange(isPending, false))
        transition.Begin(frame, options.SVSelectEffect);
    if (transition.IsRunning()) {
        transition.Draw(frame, next, options.SVLevel);
        restsSince = MachineTime();
    } else if (!std::exchange(isInFrame, true)) {
        frame = next;
    }
    return true;
}

void TSlideShow::Interrupted()
{
    transition.End();
    isInFrame = false;
}

void TSlideShow::Finish()
{
    Interrupted();
    isPending = false;
}

void TSlideShow::DrawAlbumText(QSize size)
{
    constexpr int margin = 20;
    if (std::exchange(letteredFor, size) != size)
        transition.End(); // its pictures have the size before
    if (size != SizeOf(*picture))
        lettered = FitPicture(picture->Image(), size);
    else
        lettered = text.Lines.isEmpty() ? TPixels() : *picture;
    if (text.Lines.isEmpty())
        return;
    const QFont font = OverlayFont(text.FontName, text.FontSize, true);
    const int lineHeight = MeasureTextExtent(font, Texts::MBCSWidestString).height();
    QImage canvas = lettered.Image();
    for (int row = 0; const QString& line : text.Lines)
        DrawCaptionText(canvas, font, { margin, margin + lineHeight * row++ }, line, qRgb(255, 255, 255));
}
