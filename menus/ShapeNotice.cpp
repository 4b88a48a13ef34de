#include "menus/ShapeNotice.h"

#include "audio/AudioOptions.h"
#include "commands/MenuTree.h"
#include "commands/ScreenMessages.h"
#include "commands/Shortcuts.h"
#include "engine/Opening.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "forms/tools/ImageOffsetForm.h"
#include "skin/window/GeometryOptions.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

constexpr TMessage ratioIsChosen { "RatioIsChosenMsg", "화면 비율: %s\n바꾸기: %s" };
constexpr TMessage isRotated { "IsRotatedMsg", "영상 회전: %s\n바꾸기: %s" };
constexpr TMessage isStillOn { "IsStillOnMsg", "%s\n바꾸기: %s" };

constexpr int firstFixedRatio = 3; // before it the film's own counts
constexpr const char* ratioRows[] = { "N43TV1", "N169WideTV1", "N18511", "N23511", "N255" };
constexpr const char* rotationRows[] = { "N902", "N1801", "N2701", "N3601" };

} // namespace

void TShapeNotice::ItemOpened() { waits = !player.Opening->WasReopened(); }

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
    const QString silence = Silence();
    if (!player.Now.IsFilm || player.Now.ShowsCover)
        return silence;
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
    const auto& margins = player.Options<TTransformOptions>();
    if (const QString shape = VideoExtendChoices(margins).value(margins.VideoExtendMode - 1); !shape.isEmpty())
        lines << isStillOn.With(shape, caption("PanScanMenu"));
    if (const QString effects = PictureEffects(); !effects.isEmpty())
        lines << isStillOn.With(effects, caption("VideoControlMenu"));
    const auto& channels = player.Options<TPlaybackOptions>();
    const auto& sound = player.Options<TAudioOptions>();
    if (channels.AudioRmLeft != channels.AudioRmRight && !sound.IgnoreAudioFilter)
        lines << isStillOn.With(caption(channels.AudioRmLeft ? "N439" : "N438"),
            caption("AudioControlMenu") + " > " + caption("AudioSelectMenu"));
    if (sound.AudioRemoveVoice && !sound.IgnoreAudioFilter)
        lines << isStillOn.With(caption("N149"), caption("AudioControlMenu") + " > " + caption("UselessAFilterMenu"));
    if (!silence.isEmpty())
        lines << silence;
    return lines.join(u'\n');
}

QString TShapeNotice::Silence() const
{
    if (player.Now.Sound.Type.isEmpty())
        return {};
    const auto caption = [&](const char* row) { return player.Menus->Caption(row); };
    auto& devices = player.Options<TSoundDeviceOptions>();
    if (const QString silence = devices.SilenceOf(devices.NumberFor(player.Now.IsDisc)); !silence.isEmpty())
        return isStillOn.With(silence, caption("AudioControlMenu") + " > " + caption("AudioRenSelMenu"));
    const auto& channels = player.Options<TPlaybackOptions>();
    const auto& sound = player.Options<TAudioOptions>();
    if (sound.IgnoreAudioFilter)
        return {};
    if (sound.AudioAmp == 0)
        return isStillOn.With(caption("N139"), caption("AudioControlMenu"));
    if (channels.AudioRmLeft && channels.AudioRmRight)
        return isStillOn.With(
            caption("N145") + ", " + caption("N146"), caption("AudioControlMenu") + " > " + caption("AudioSelectMenu"));
    return {};
}

// Those that could be taken for the film's own.
QString TShapeNotice::PictureEffects() const
{
    const auto& filters = player.Options<TVideoFilterSettings>();
    const std::pair<bool, const char*> effects[] = { { filters.ChangeTBFilter, "N113" },
        { filters.ScreenReverse, "N118" }, { filters.ChangeLRFilter && !filters.IgnoreVideoFilter, "N114" },
        { filters.GrayScaleFilter && !filters.IgnoreVideoFilter, "N119" } };
    QStringList names;
    for (const auto& [isOn, row] : effects) {
        if (isOn)
            names << player.Menus->Caption(row);
    }
    return names.join(", ");
}
