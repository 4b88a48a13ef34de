/*
 * Holds the functions that rows of the preferences refer to: what to do after a change, what keeps
 * a row from working, and which choices it has. The hindrances build on each other, from the
 * general to the particular, and an empty text means that nothing is in the way. The lists are
 * returned as jobs, so that slow questions, such as those for display modes, sound devices or
 * media libraries, are asked when the job runs. The number of a choice is what gets stored, so the
 * order of many lists here is part of the settings.
 */
#include "prefs/Effects.h"

#include "audio/AudioOptions.h"
#include "commands/MenuTree.h"
#include "core/Browser.h"
#include "core/texts/SharedTexts.h"
#include "engine/History.h"
#include "engine/MediaLibraries.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "engine/builder/UserFilters.h"
#include "engine/builder/registered/Registrations.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "forms/tools/ImageOffsetForm.h"
#include "platform/window/DisplayMode.h"
#include "plugins/speech/SpeechLibrary.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/package/ColorTheme.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowOptions.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

namespace {

constexpr TMessage sameScreenMode { "CfgDefScrModeMsg", "화면 모드 바꾸지 않음" };
constexpr TMessage currentMonitor { "CfgDefScrMonitorMsg", "현재 모니터" };
constexpr TMessage ownVoice { "CfgOwnVoiceMsg", "음성 서버가 고름" };
constexpr TMessage none { "CfgNoneMsg", "없음" };
constexpr TMessage ownFilter { "CfgOwnFilterMsg", "내장 필터 우선" };
constexpr TMessage machineFilter { "CfgMachineFilterMsg", "시스템 필터: %s" };
constexpr TMessage listedFilter { "CfgListedFilterMsg", "외부 코덱: %s" };

// In the order of their numbers in skin/window/WindowMouse.cpp.
constexpr TMessage buttonActions { "CfgButtonActionsMsg",
    "기본 동작|전체 화면|전체 화면 (늘임)|전체 화면 (자름)|재생/일시 정지|재생 목록|컨트롤 박스||최소화하고 일시 "
    "정지|다음 비율|끝내기|최대화/복원|작게 앞으로|작게 뒤로|중간 앞으로|중간 뒤로|크게 앞으로|크게 뒤로|아주 크게 "
    "앞으로|아주 크게 뒤로|파일 열기|폴더 탐색" };
// The position between the bars is the stored number: 0 is the default action, 1 the volume, 15 a
// step by single frames. A translation has to keep the number and the order of the parts.
constexpr TMessage wheelActions { "CfgWheelActionsMsg",
    "기본 동작|음량|확대/축소|밝기|자막 위치|작은 이동|중간 이동|큰 이동|아주 큰 이동|이전/다음 자막|재생 "
    "속도|이전/다음 파일|화면 비율|창 크기|자막 싱크|한 프레임씩" };

// An empty text leaves its number out.
TChoices Counted(const QStringList& texts)
{
    // The numbers count the gaps as well. `buttonActions` has an empty part at 7, so its choices
    // go from 6 straight to 8, and the later ones keep their numbers.
    TChoices choices;
    for (int number = 0; number < texts.size(); number++) {
        if (!texts[number].isEmpty())
            choices.push_back({ number, texts[number] });
    }
    return choices;
}

// For lists whose texts are known when they are asked for. The job owns a copy of them and only
// numbers it.
TChoiceJob Known(const QStringList& texts)
{
    return [texts] { return Counted(texts); };
}

} // namespace

namespace Rows {

void Rewire(TPlayer& player) { player.Renderers->SetUpAgain(); }

void Reopen(TPlayer& player)
{
    // Without a graph nothing is playing, and the new value simply waits for the next item.
    if (player.Playback->Graph())
        player.Opening->ReopenMedia();
}

// A new main output needs the item to be opened again, while the second output below only has the
// renderers set up anew.
void ChangeSoundDevice(TPlayer& player)
{
    player.Options<TSoundDeviceOptions>().Keep(SoundDevices());
    Reopen(player);
}

void ChangeSecondDevice(TPlayer& player)
{
    player.Options<TSoundDeviceOptions>().Keep(SoundDevices());
    Rewire(player);
}

// The listeners are told that all settings were replaced, though only one option has changed, so
// each does its full reload.
void TellParts(TPlayer& player) { player.Listeners.Tell(&TPlayerListener::SettingsReplaced); }

void Redress(TPlayer& player)
{
    player.Skin->LoadOptions();
    player.Skin->ReloadSkin();
}

// The option already has its new value. It is passed to the setter for the sake of what the setter
// does with it.
void Rearrange(TPlayer& player) { player.Skin->SetControlMenuType(player.Skin->Options().ControlMenuType); }

void Recolor(TPlayer& player)
{
    // The theme has its own copy of this switch, which has to be brought up to date before the
    // colours are applied.
    player.Skin->Theme().Values.UsesHue = player.Skin->Options().ColorThemeMode;
    player.Skin->ApplyColorTheme();
}

void ApplySound(TPlayer& player) { player.Playback->ApplySound(); }

void ChangeSpeedMode(TPlayer& player)
{
    Rewire(player);
    TellParts(player);
}

void StoreHistory(TPlayer& player) { player.History->Store(); }

// An effect isn't told which option has changed, so this goes through all that can end the program
// or the machine and holds those that are set to do so.
void HoldEndings(TPlayer& player)
{
    TPlaybackOptions& options = player.Playback->Options;
    for (TOption<int>* mode : { &options.VideoPlayNextMode, &options.AudioPlayNextMode }) {
        // Every number from ExitAfterItem on counts as an ending, whereas below only one value
        // does.
        if (*mode >= TPlayback::ExitAfterItem)
            mode->Hold();
    }
    for (TOption<int>* mode : { &options.VideoCompOperation, &options.AudioCompOperation }) {
        if (*mode == TPlayback::PowerOffAtEnd)
            mode->Hold();
    }
    auto& offTimer = player.Options<TWindowOptions>().UseOffTimer;
    if (offTimer)
        offTimer.Hold();
}

void FitIdleWindow(TPlayer& player)
{
    // With a file open the film decides the size, and a full-screen or maximized window has to
    // keep the one it has.
    if (player.Now.FileName.isEmpty() && !player.Window->isFullScreen() && !player.Window->isMaximized())
        player.Skin->ResizeForVideo(player.Skin->IdleWindowSize());
}

void FitWindow(TPlayer& player) { player.Frame->FitWindowToVideoAspect(); }

// 0 is the first entry of DisplayModes, which leaves the screen mode unchanged.
void ForgetDisplayMode(TPlayer& player) { player.Options<TGeometryOptions>().FullScreenMode.Set(0); }

// ---- needs ----------------------------------------------------------------------------------------

// What is in the way already is said first.
static QString Unless(const QString& before, bool isInTheWay, const TMessage& says)
{
    // If the fastest mode is on and post-processing is off, the row names the fastest mode; the
    // other reason appears once the first is gone. The condition is an argument and so is worked
    // out even when `before` has a text, which means that it must not rely on the earlier ones.
    return before.isEmpty() && isInTheWay ? says.Text() : before;
}

// Both chains, that of the picture and that of the sound, begin here.
static QString UnlessFastest(TPlayer& player)
{
    return Unless({}, player.Renderers->Options.FastestMode,
        TMessage("CfgIsFastestMsg", "초고속 모드가 켜져 있어 적용되지 않습니다 (영상: 영상 처리)."));
}

QString PictureWork(TPlayer& player)
{
    const TRendererOptions::TTransformUse use = player.Renderers->Options.VideoTransType;
    // Any value other than these two counts as switched off, an unknown one included.
    return Unless(UnlessFastest(player), use != TRendererOptions::Always && use != TRendererOptions::ByRules,
        TMessage("CfgNoPictureWorkMsg", "영상 처리가 꺼져 있어 적용되지 않습니다 (영상: 영상 처리)."));
}

QString PictureEffects(TPlayer& player)
{
    return Unless(PictureWork(player), player.Options<TVideoFilterSettings>().IgnoreVideoFilter,
        TMessage("CfgIgnoresPictureMsg", "모든 영상 효과를 무시하고 있습니다 (영상: 영상 처리)."));
}

QString PostProcessing(TPlayer& player)
{
    return Unless(PictureEffects(player), player.Options<TVideoFilterSettings>().PostProcessMode < 1,
        TMessage("CfgNoPostProcessingMsg", "후처리가 꺼져 있어 적용되지 않습니다 (영상: 후처리)."));
}

QString Resizing(TPlayer& player)
{
    const int wanted = player.Options<TTransformOptions>().DoubleSampling;
    // Builds on PictureWork and not on PictureEffects, so ignoring all effects leaves the rows for
    // resizing usable.
    return Unless(PictureWork(player),
        wanted != TTransformOptions::ResizeSmall && wanted != TTransformOptions::ResizeAlways,
        TMessage("CfgNoResizingMsg", "크기 조절이 꺼져 있어 적용되지 않습니다 (영상: 크기 조절)."));
}

static QString SoundWork(TPlayer& player)
{
    // None and all numbers above it mean that the sound isn't processed.
    return Unless(UnlessFastest(player), player.Renderers->Options.AudioTransType >= TRendererOptions::None,
        TMessage("CfgNoSoundWorkMsg", "소리 처리가 꺼져 있어 적용되지 않습니다 (소리)."));
}

QString SoundEffects(TPlayer& player)
{
    return Unless(SoundWork(player), player.Options<TAudioOptions>().IgnoreAudioFilter,
        TMessage("CfgIgnoresSoundMsg", "모든 소리 효과를 무시하고 있습니다 (소리)."));
}

QString SoundConversion(TPlayer& player)
{
    // Like Resizing, this skips the switch that ignores effects. Sound that is processed in place
    // keeps its format, so rows that would change the format have nothing to act on.
    return Unless(SoundWork(player), player.Renderers->Options.AudioTransType == TRendererOptions::InPlace,
        TMessage("CfgNoConversionMsg", "소리 처리가 출력 형식을 바꾸지 않도록 되어 있습니다 (소리)."));
}

// A variable that is set but empty counts as missing.
bool IsWayland() { return !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"); }

bool HasVersionServer() { return IsRealAddress(Texts::AutoUpdateVerUrl2); }

// The skin's own one is laid out by the skin.
QString ChosenBackground(TPlayer& player)
{
    return Unless({}, QString(player.Options<TSkinOptions>().LogoImageName).isEmpty(),
        TMessage("CfgSkinsBackgroundMsg",
            "스킨의 배경이 보입니다. 스킨 메뉴의 \"사용자 배경\"에서 고른 그림에만 적용됩니다."));
}

// ---- lists ----------------------------------------------------------------------------------------

TChoiceJob ButtonActions(TPlayer&) { return Known(buttonActions.Text().split(u'|')); }

TChoiceJob WheelActions(TPlayer&) { return Known(wheelActions.Text().split(u'|')); }

TChoiceJob Monitors(TPlayer&)
{
    // 0 is the current monitor and the screens follow from 1, which is why DisplayModes subtracts
    // one.
    QStringList names(currentMonitor.Text());
    for (const QScreen* screen : QGuiApplication::screens())
        names +=
            QStringLiteral("%1 (%2 × %3)").arg(screen->name()).arg(screen->size().width()).arg(screen->size().height());
    return Known(names);
}

TChoiceJob DisplayModes(TPlayer& player)
{
    const int chosen = player.Options<TGeometryOptions>().FullScreenMonitor;
    // A number without a screen falls back to the one that the window is on. That covers 0, which
    // becomes index -1, and a monitor that has been unplugged: 3 with two screens left asks for
    // index 2.
    const QScreen* monitor = QGuiApplication::screens().value(chosen - 1, player.Window->screen());
    // Only the name of the monitor goes into the job, since the QScreen may be gone by the time it
    // runs.
    return [name = monitor->name(), first = sameScreenMode.Text()] {
        QStringList names(first);
        // Four significant digits tell 59.94 from 60 and turn 143.98 into 144.
        for (const auto& [size, rate] : DisplayMode::ListFor(name))
            names += QStringLiteral("%1 × %2, %3 Hz").arg(size.width()).arg(size.height()).arg(rate, 0, 'g', 4);
        return Counted(names);
    };
}

TChoiceJob PictureShapes(TPlayer& player)
{
    return Known(QStringList(none.Text()) + VideoExtendChoices(player.Options<TTransformOptions>()));
}

TChoiceJob VideoRenderers(TPlayer& player)
{
    const auto& kinds = TPicturePath::Kinds();
    // The stored number is an index into `kinds`, where each entry says under which offered kind
    // it is listed.
    const int stored = player.Renderers->Options.VideoRenderDevice;
    TChoices choices;
    for (const auto& [offered, text] : TPicturePath::OfferedKinds()) {
        // Black films for good are nobody's choice, but whoever has them sees why.
        if (offered == TPicturePath::NoPicture && kinds[size_t(stored)].Offered != offered)
            continue;
        TChoice choice { offered, CaptionOf("VideoRenderer" + QString::number(offered), text) };
        // Collects all kinds that are listed under this choice. If 2 and 5 are both offered as 2,
        // then `Alike` holds 2 and 5, and a stored 5 is shown as choice 2.
        for (int kind = 0; kind < int(kinds.size()); kind++) {
            if (kinds[size_t(kind)].Offered == offered)
                choice.Alike += kind;
        }
        choices.push_back(choice);
    }
    return [choices] { return choices; };
}

TChoiceJob SoundOutputs(TPlayer& player)
{
    // The options are captured by reference and read when the job runs, so they have to outlive
    // it. The numbers come from the options and not from the position in the list, so Counted
    // would not do here.
    return [&options = player.Options<TSoundDeviceOptions>()] {
        TChoices choices;
        for (const auto& [number, device] : options.Numbered(SoundDevices()))
            choices.push_back({ number, device.Text() });
        return choices;
    };
}

TChoiceJob SecondOutputs(TPlayer& player)
{
    return [&options = player.Options<TSoundDeviceOptions>(), first = none.Text()] {
        TChoices choices;
        for (const auto& [number, device] : options.Numbered(SoundDevices())) {
            // Silence is left out, because a second output that is silent is the same as none.
            // Number 0 is shown as "none", whatever its device is called.
            if (!TSoundDeviceOptions::IsSilence(device.id))
                choices.push_back({ number, number ? device.Text() : first });
        }
        return choices;
    };
}

TChoiceJob SpeechVoices(TPlayer&)
{
    // 0 leaves the voice to the speech server; the voices found count from 1, in the order in
    // which they are listed.
    return [first = ownVoice.Text()] { return Counted(QStringList(first) + ListSapiVoices()); };
}

TChoiceJob FiltersOf(TPlayer& player, int category, int own, int machine)
{
    QStringList listed;
    for (const TUserFilter& codec : ReadUserFilters(ExtCodecList(*player.Settings))) {
        // `Merit` has a bit for each category: category 3 is tested with 8. A container without a
        // category is -1 and has to be ruled out first, as a shift by a negative number is
        // undefined.
        if (category != anyContainer && codec.Merit & 1 << category)
            listed += codec.name;
    }
    LoadRegistrations(*player.Settings);
    // The job copies the names and numbers and not the player, whose settings have all been read
    // by now.
    return [=] {
        LoadMediaLibraries();
        TChoices choices { { own, ownFilter } };
        if (const RegisteredFilter* best = ListFiltersForCodecCategory(category))
            choices.push_back({ machine, machineFilter.With(best->name) });
        // With `machine` at 1 the person's codecs are 2, 3 and so on, even if the machine has no
        // filter and 1 is missing from the list. The count covers only codecs of this category, so
        // taking one away moves the numbers of those behind it.
        for (int i = 0; i < listed.size(); i++)
            choices.push_back({ machine + 1 + i, listedFilter.With(listed[i]) });
        return choices;
    };
}

} // namespace Rows
