#include "skin/SkinActions.h"

#include "core/texts/MessageTable.h"
#include "core/texts/TimeTexts.h"
#include "platform/threads/Post.h"
#include "skin/LevelKinds.h"
#include "skin/SkinCommands.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/StatusDisplay.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinLabel.h"
#include "skin/controls/SkinPicLabel.h"
#include "skin/controls/SkinSlider.h"
#include "skin/controls/SkinStatic.h"
#include "skin/layout/SkinLayout.h"

constexpr TMessage seekingMsg { "SeekingMsg", "탐색: %s" };

// ---------------------------------------------------------------- buttons and labels

void TSkinActions::Connect(TSkinButton& button, TSkinLayout& layout)
{
    if (button.Tag < 0)
        return;
    button.OnClick = [this, &layout](TSkinButton& clicked) {
        if (clicked.Tag == PanelChangeCommand)
            layout.ChangePanel(clicked.GroupPanel);
        else
            host.RunCommand(clicked.Tag, { &clicked, clicked.Tag == UrlOpenCommand ? clicked.Hint : clicked.Argument });
    };
}

void TSkinActions::Connect(TSkinStatic& image)
{
    if (image.Tag >= 0)
        image.OnClick = [this](TSkinStatic& clicked) { host.RunCommand(clicked.Tag, { &clicked, {} }); };
}

template <class TLabel> void TSkinActions::ConnectLabel(TLabel& label)
{
    if (IsTimeLabel(label.Tag)) {
        label.OnClick = [this](TLabel& clicked) {
            clicked.Tag = PartnerOfTimeLabel(clicked.Tag);
            host.StoreChoice(clicked.TagString, clicked.Tag);
            host.Heartbeat();
        };
    } else if (label.Tag == LabelEqPresetList || label.Tag == LabelAlbumList || label.Tag == LabelWDMChannel) {
        label.OnClick = [this](TLabel& clicked) { host.Player().LabelClicked(clicked.Tag, clicked); };
    }
}

void TSkinActions::Connect(TSkinLabel& label) { ConnectLabel(label); }

void TSkinActions::Connect(TSkinPicLabel& label) { ConnectLabel(label); }

// ---------------------------------------------------------------- sliders

constexpr Time seekStep = second / 10; // of the seek bar's scale

void TSkinActions::ConnectSlider(TSkinSlider& slider)
{
    slider.OnPress = [this](TSkinSlider&) { host.HidePopups(); };
    slider.OnMove = [this](TSkinSlider& moved, QPoint mouse) { SliderMoved(moved, mouse); };
    slider.OnChange = [this](TSkinSlider& changed) {
        if (changed.Tag != SeekLevel) {
            if (changed.Tag >= 0)
                SetLevel(changed);
            return;
        }
        const Time target = SeekTo(changed), duration = host.Player().Now().Duration;
        QString text = FormatMinSecText(int(target / second), true);
        if (duration > 0)
            text += QStringLiteral(" (%1%)").arg(target * 100 / duration);
        host.Player().ShowMessage(seekingMsg.With(text));
    };
}

void TSkinActions::ConnectTrackBar(TSkinSlider& slider)
{
    slider.OnPress = [this](TSkinSlider&) { host.HidePopups(); };
    slider.OnChange = [this](TSkinSlider& changed) {
        if (changed.Tag == SeekTrackBar)
            SeekTo(changed);
        else if (changed.Tag >= 0)
            SetLevel(changed);
    };
}

void TSkinActions::SetLevel(TSkinSlider& slider)
{
    host.Player().SetLevel(slider.Tag, slider.Position());
    slider.setToolTip(LevelHint(slider.Tag, slider.Position()));
    const QPoint place = slider.underMouse() ? QCursor::pos() : slider.mapToGlobal(slider.rect().center()); // by keys
    slider.ShowHintAt(place, slider.toolTip());
    host.UpdateStates();
}

void TSkinActions::SliderMoved(TSkinSlider& slider, QPoint mouse)
{
    if (slider.Tag == SeekLevel)
        PointAt(slider, mouse);
    else if (slider.IsDragged() && slider.Tag >= 0)
        SetLevel(slider);
}

void TSkinActions::PointAt(TSkinSlider& slider, QPoint mouse)
{
    int64_t target = int64_t(mouse.x()) * slider.Max() / std::max(1, slider.width());
    if (slider.IsDragged()) {
        target = slider.Position();
        if (host.Options().UseMouseDirMove || host.Player().SeeksQuickly())
            SeekTo(slider);
    }
    target = std::clamp<int64_t>(target, 0, slider.Max());

    if (host.Options().SeekTooltipDisplay) {
        const auto text = [](int64_t tenths) { return FormatSecondsText(tenths / 10); };
        slider.ShowHintAt(slider.mapToGlobal(mouse), text(target) + '(' + text(slider.Max()) + ')');
    } else {
        pointedTime = target * seekStep;
        sincePointed.start();
        host.Heartbeat();
    }
}

std::optional<Time> TSkinActions::PointedTime() const
{
    constexpr int shownFor = 2000; // ms
    return sincePointed.isValid() && sincePointed.elapsed() <= shownFor ? std::optional(pointedTime) : std::nullopt;
}

Time TSkinActions::SeekTo(const TSkinSlider& slider)
{
    return host.Player().SeekTo(slider.Position() * seekStep, slider.IsDragged());
}
