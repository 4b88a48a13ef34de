#include "prefs/Effects.h"

#include "commands/MenuTree.h"
#include "core/texts/MessageTable.h"
#include "engine/History.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/renderers/RendererSetup.h"
#include "forms/tools/ImageOffsetForm.h"
#include "platform/sound/SoundDevices.h"
#include "platform/window/DisplayMode.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/package/ColorTheme.h"
#include "skin/window/GeometryOptions.h"
#include "video/transform/TransformOptions.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

namespace {

constexpr TMessage none { "CfgNoneMsg", "없음" };
constexpr TMessage ownFilter { "CfgOwnFilterMsg", "내장 필터 우선" };
constexpr TMessage machineFilter { "CfgMachineFilterMsg", "시스템 필터: %s" };

// In the order of their numbers in skin/window/WindowMouse.cpp.
constexpr TMessage buttonActions { "CfgButtonActionsMsg",
    "기본 동작|전체 화면|전체 화면 (늘임)|전체 화면 (자름)|재생/일시 정지|재생 목록|컨트롤 박스||최소화하고 일시 "
    "정지|다음 비율|끝내기|최대화/복원|작게 앞으로|작게 뒤로|중간 앞으로|중간 뒤로|크게 앞으로|크게 뒤로|아주 크게 "
    "앞으로|아주 크게 뒤로|파일 열기|폴더 탐색" };
constexpr TMessage wheelActions { "CfgWheelActionsMsg",
    "기본 동작|음량|확대/축소|밝기|자막 위치|작은 이동|중간 이동|큰 이동|아주 큰 이동|이전/다음 자막|재생 "
    "속도|이전/다음 파일|화면 비율|창 크기|자막 싱크|한 프레임씩" };

// An empty text leaves its number out.
TChoices Counted(const QStringList& texts)
{
    TChoices choices;
    for (int number = 0; number < texts.size(); number++) {
        if (!texts[number].isEmpty())
            choices.push_back({ number, texts[number] });
    }
    return choices;
}

TChoiceJob Known(const QStringList& texts)
{
    return [texts] { return Counted(texts); };
}

// The first is the machine's default one, and has no name.
QStringList DeviceNames(const QString& first)
{
    QStringList names;
    for (const SoundDevice& device : SoundDevices())
        names += names.isEmpty() ? first : device.name;
    return names.isEmpty() ? QStringList(first) : names;
}

} // namespace

namespace Rows {

void Rewire(TPlayer& player) { player.Renderers->SetUpAgain(); }

void Reopen(TPlayer& player)
{
    if (player.Playback->Graph())
        player.Opening->ReopenMedia();
}

void TellParts(TPlayer& player) { player.Listeners.Tell(&TPlayerListener::SettingsReplaced); }

void Redress(TPlayer& player)
{
    player.Skin->LoadOptions();
    player.Skin->ReloadSkin();
}

void Rearrange(TPlayer& player) { player.Skin->SetControlMenuType(player.Skin->Options().ControlMenuType); }

void Recolor(TPlayer& player)
{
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

// ---- lists ----------------------------------------------------------------------------------------

TChoiceJob ButtonActions(TPlayer&) { return Known(buttonActions.Text().split(u'|')); }

TChoiceJob WheelActions(TPlayer&) { return Known(wheelActions.Text().split(u'|')); }

TChoiceJob Monitors(TPlayer&)
{
    QStringList names(Texts::CfgDefScrMonitorMsg.Text());
    for (const QScreen* screen : QGuiApplication::screens())
        names +=
            QStringLiteral("%1 (%2 × %3)").arg(screen->name()).arg(screen->size().width()).arg(screen->size().height());
    return Known(names);
}

TChoiceJob DisplayModes(TPlayer& player)
{
    const int chosen = player.Options<TGeometryOptions>().FullScreenMonitor;
    const QScreen* monitor = QGuiApplication::screens().value(chosen - 1, player.Window->screen());
    return [name = monitor->name(), first = Texts::CfgDefScrModeMsg.Text()] {
        QStringList names(first);
        for (const auto& [size, rate] : DisplayMode::ListFor(name))
            names += QStringLiteral("%1 × %2, %3 Hz").arg(size.width()).arg(size.height()).arg(rate, 0, 'g', 4);
        return Counted(names);
    };
}

TChoiceJob PictureShapes(TPlayer& player)
{
    return Known(QStringList(none.Text()) + VideoExtendChoices(player.Options<TTransformOptions>()));
}

TChoiceJob VideoRenderers(TPlayer&)
{
    QStringList names;
    for (const TRendererKind& kind : TPicturePath::Kinds())
        names += CaptionOf("VideoRenderer" + QString::number(names.size()), kind.MenuText);
    return Known(names);
}

TChoiceJob SoundOutputs(TPlayer&)
{
    const QStringList silent { Texts::UncompNullRenderer, Texts::CompNullRenderer };
    return [first = Texts::CfgDefSndRenMsg.Text(), silent] { return Counted(DeviceNames(first) + silent); };
}

TChoiceJob SecondOutputs(TPlayer&)
{
    return [first = none.Text()] { return Counted(DeviceNames(first)); };
}

TChoiceJob FiltersOf(int category, int own, int machine)
{
    return [=] {
        TChoices choices { { own, ownFilter } };
        if (const RegisteredFilter* best = ListFiltersForCodecCategory(category))
            choices.push_back({ machine, machineFilter.With(best->name) });
        return choices;
    };
}

} // namespace Rows
