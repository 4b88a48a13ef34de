#include "skin/window/AutoPanScan.h"

#include "engine/CurrentSubtitles.h"
#include "engine/Player.h"
#include "platform/threads/Post.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/VideoLayout.h"

#include <QScreen>
#include <QWidget>

std::optional<TPanScan> CalcScreenFitMargins(
    const TGeometryOptions& options, QSize video, QSize monitor, bool hasSubtitles)
{
    const double width = QString(options.AutoPanAndScanWidth).toDouble();
    const double height = QString(options.AutoPanAndScanHeight).toDouble();
    if (!options.AutoPanAndScanUse || !(width > 0 && height > 0) || video.isEmpty())
        return std::nullopt;
    const double target = width / height, source = double(video.width()) / video.height();
    const int when = options.AutoPanAndScanUnder;
    if (!(when == 0 && target < source) && !(when == 1 && target > source))
        return TPanScan {};

    // The side along which the picture leaves the monitor empty.
    int64_t side = RoundToEven(double(monitor.width()) * video.height() / video.width()), room = monitor.height();
    if (side > room) {
        side = RoundToEven(double(monitor.height()) * video.width() / video.height());
        room = monitor.width();
    }
    if (side <= 0)
        return TPanScan {};
    const int64_t cut = (room - side) * std::clamp<int>(options.AutoPanAndScanSize, 0, 100) / 100;
    const int64_t shift = (room - side - cut) * std::clamp<int>(options.AutoPanAndScanPos, -100, 100) / 200;
    const int larger = int(cut * 100 / side);
    const int higher = options.AutoPanAndScanPosCap && !hasSubtitles ? 0 : int(shift * 100 / side);
    return TPanScan { -larger / 2, -larger / 2 - higher, larger, larger };
}

TAutoPanScan::TAutoPanScan(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TGeometryOptions>())
{
    options.OnChange(this, [this](const TOptionRow& row) {
        if (&row == &options.AutoPanAndScanUse && !options.AutoPanAndScanUse)
            this->player.Layout->AdjustVideoMargins({}, true);
        Apply();
    });
}

// A picture that a person has moved stays where it is until the stage changes.
void TAutoPanScan::PictureMoved(QRect, QSize stage)
{
    if (std::exchange(lastStage, stage) != stage)
        ApplySoon(); // the other listeners hear of this place first
}

bool TAutoPanScan::HasSubtitlesForPanScan() const
{
    const auto isSubtitles = [](const TTrackFacts& track) { return track.Kind == TTrackFacts::Subtitles; };
    return player.Subtitles->HasSubtitles() || std::ranges::any_of(player.Now.Tracks, isSubtitles);
}

void TAutoPanScan::ApplySoon()
{
    if (options.AutoPanAndScanUse)
        PostOnce(this, 0, [this] { Apply(); });
}

void TAutoPanScan::Apply()
{
    if (!options.AutoPanAndScanUse || !player.Now.IsFilm)
        return;
    const TVideoShape shape = player.Layout->Shape();
    const auto margins =
        CalcScreenFitMargins(options, shape.Chosen(), player.Window->screen()->size(), HasSubtitlesForPanScan());
    if (margins)
        player.Layout->AdjustVideoMargins(*margins, true);
}
