#include "menus/ShapeNotice.h"

#include "commands/MenuTree.h"
#include "commands/ScreenMessages.h"
#include "commands/Shortcuts.h"
#include "engine/Opening.h"
#include "skin/window/GeometryOptions.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

constexpr TMessage ratioIsChosen { "RatioIsChosenMsg", "화면 비율: %s\n바꾸기: %s" };
constexpr TMessage isRotated { "IsRotatedMsg", "영상 회전: %s\n바꾸기: %s" };

constexpr int firstFixedRatio = 3; // before it the film's own counts
constexpr const char* ratioRows[] = { "N43TV1", "N169WideTV1", "N18511", "N23511", "N255" };
constexpr const char* rotationRows[] = { "N902", "N1801", "N2701", "N3601" };

} // namespace

void TShapeNotice::ItemOpened()
{
    waits = player.Now.IsFilm && !player.Now.ShowsCover && !player.Opening->WasReopened();
}

void TShapeNotice::Heartbeat(bool)
{
    if (!waits || !player.Now.IsRunning || !player.Messages->Text().isEmpty())
        return;
    waits = false;
    if (const QString text = Text(); !text.isEmpty())
        player.Messages->ShowOsdMessage(text);
}

QString TShapeNotice::Text() const
{
    const auto& shape = player.Options<TGeometryOptions>();
    const int ratio = shape.AutoCalPersist ? -1 : shape.PersistScreen - firstFixedRatio;
    const int rotation = player.Options<TVideoFilterSettings>().RotateImage - 1;
    const auto caption = [&](const char* row) { return player.Menus->Caption(row).remove("..."); };
    QStringList lines;
    if (ratio >= 0 && ratio < int(std::size(ratioRows)))
        lines << ratioIsChosen.With(caption(ratioRows[ratio]), player.Shortcuts->KeysOf(QString("N65")));
    if (rotation >= 0 && rotation < int(std::size(rotationRows)))
        lines << isRotated.With(
            caption(rotationRows[rotation]), caption("VideoControlMenu") + " > " + caption("RotateImageMenu"));
    return lines.join(u'\n');
}
