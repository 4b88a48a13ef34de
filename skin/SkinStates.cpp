// What the controls show of the player: the part of TSkinHost that runs every 100 ms.
#include "audio/visual/SoundFeed.h"
#include "core/CommandNames.h"
#include "core/settings/IniFile.h"
#include "filterbase/PlugInModule.h"
#include "platform/threads/Post.h"
#include "skin/LevelKinds.h"
#include "skin/SkinActions.h"
#include "skin/SkinCommands.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/StatusDisplay.h"
#include "skin/controls/SkinAudioVisual.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinSlider.h"
#include "skin/controls/SkinStatic.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/IdleScreen.h"
#include "skin/window/PanelFrame.h"
#include "widgets/ProgramIcon.h"

#include <cmath>

void TSkinHost::Heartbeat()
{
    if (++tick >= trialEnd)
        trial.reset();
    ForEachLayout([this](TSkinLayout& each) {
        status->Update(each, actions->PointedTime());
        UpdateSliders(each);
        for (TSkinButton* button : each.Buttons)
            button->CheckMouse();
    });
    UpdateStates();
    FeedVisuals();
    frame->FollowMouse();
    if (player.Now().HasPicture) { // which covers the stage
        stage->ForgetPainting();
        idle->ForgetScaled();
    } else if (layout->HasAnimation()) {
        stage->update();
    }
}

void TSkinHost::FeedVisuals()
{
    bool hasVisuals = false;
    ForEachLayout([&](const TSkinLayout& each) { hasVisuals |= !each.Visuals.empty(); });
    soundFeed->Listen(hasVisuals && player.Now().IsRunning && !window.isMinimized());
}

void TSkinHost::SetTitleText(const QString& text)
{
    title = text;
    ForEachLayout([this](TSkinLayout& each) { status->SetTitle(each, title); });
    const bool namesNothing = title.isEmpty() || title == ProgramName;
    window.setWindowTitle(namesNothing ? ProgramName : title + " — " + ProgramName); // for task bars
}

// ---------------------------------------------------------------- buttons

void TSkinHost::UpdateStates()
{
    const bool isFolded = IsMinimumSize && IsMinimumSize();
    const TNowPlaying& now = player.Now();
    const bool showsCover = now.ShowsCover && !player.QueryCommand(ScreenVisOnCommand).IsOn.value_or(false);
    const auto isSeen = [&](int command) {
        switch (command) {
        case ScreenMaxSizeCommand:
            return !window.isFullScreen();
        case ScreenFullSizeCommand:
            return !window.isMaximized();
        case ScreenRestoreSizeCommand:
            return window.isMaximized() || window.isFullScreen();
        case PlayPlayPauseCommand:
            return !player.Now().IsRunning;
        case PlayPausePlayCommand:
            return player.Now().IsRunning;
        case ScreenVisOnCommand:
            return isFolded || ((!now.HasPicture || showsCover) && !now.FileName.isEmpty());
        case ScreenVisOffCommand:
            return !isFolded;
        default:
            return true;
        }
    };
    ForEachLayout([&](TSkinLayout& each) {
        for (TSkinAudioVisual* visual : each.Visuals)
            visual->SetActive(player.Now().IsRunning);
        for (TSkinStatic* image : each.Statics)
            image->setVisible(isSeen(image->Tag));
        for (TSkinButton* button : each.Buttons) {
            button->setVisible(isSeen(button->Tag));
            if (button->Tag < 0 || button->Tag == PanelChangeCommand || button->Tag == SkinChangeCommand)
                continue;
            const TCommandState state = player.QueryCommand(button->Tag);
            button->setEnabled(button->IsAllowed && state.IsAvailable);
            if (button->GroupIndex > 0 && state.IsOn)
                button->SetDown(*state.IsOn);
        }
    });
}

void TSkinHost::RunCommand(int command, const TCommandSender& sender)
{
    // Later: the command may free the control that sent it.
    Post(this, [this, command, sender] {
        HidePopups();
        if (command == SkinChangeCommand)
            ChangeLayout(sender.Argument);
        else
            player.RunCommand(command, sender);
        UpdateStates();
    });
}

void TSkinHost::HidePopups()
{
    ForEachLayout([](TSkinLayout& each) { each.HidePopups(); });
}

// ---------------------------------------------------------------- sliders

static void ShowPosition(TSkinSlider& slider, const TNowPlaying& now)
{
    constexpr Time step = second / 10;
    const int length = int(now.Duration / step);
    slider.setEnabled(slider.IsAllowed && length > 0);
    slider.SetFixed(!now.CanSeek);
    slider.SetRange(0, length);
    slider.SetPosition(int(now.Position / step));
    slider.SetMarks(int(now.RepeatStart / step), int(now.RepeatEnd / step));
    std::vector<int> places;
    for (const Time place : now.BookMarks)
        places.push_back(int(place / step));
    for (size_t i = 1; i < now.Parts.size(); i++)
        places.push_back(int(now.Parts[i].Start / step));
    slider.SetBookMarks(places);
    slider.SetLitEnd(now.Downloaded ? std::optional(int(std::lrint(*now.Downloaded * length))) : std::nullopt);
}

void TSkinHost::UpdateSliders(TSkinLayout& each)
{
    for (TSkinSlider* slider : each.Sliders)
        slider->Tag == SeekLevel ? ShowPosition(*slider, player.Now()) : ShowLevel(*slider);
    for (TSkinSlider* slider : each.TrackBars)
        slider->Tag == SeekTrackBar ? ShowPosition(*slider, player.Now()) : ShowLevel(*slider);
}

void TSkinHost::ShowLevel(TSkinSlider& slider)
{
    const auto level = slider.Tag < 0 ? std::nullopt : player.Level(slider.Tag);
    slider.setEnabled(slider.IsAllowed && level);
    if (!level)
        return;
    slider.SetPosition(*level);
    slider.setToolTip(LevelHint(slider.Tag, *level));
}

// ---------------------------------------------------------------- hints

void TSkinHost::LoadToolTips(const TIniFile& file, const std::function<QString(const QString& menuItem)>& shortcut)
{
    toolTips.clear();
    ownHints.clear();
    for (const QString& name : file.ReadSection(u"ToolTip")) {
        const int command = CommandNumberByName(name), number = command >= 0 ? command : LabelKindByName(name);
        QString text = file.ReadString(u"ToolTip", name);
        const qsizetype start = text.indexOf('%'), end = start < 0 ? -1 : text.indexOf('%', start + 1);
        if (end > start) { // the key of a menu item
            const QString key = shortcut ? shortcut(text.mid(start + 1, end - start - 1)) : QString();
            text.replace(start, end - start + 1, key.isEmpty() ? QString() : '(' + key + ')');
        }
        if (!text.trimmed().isEmpty())
            (number >= 0 ? toolTips[number] : ownHints[name]) = text.trimmed();
    }
    ForEachLayout([this](TSkinLayout& each) {
        for (QWidget* child : each.Form.findChildren<QWidget*>())
            if (auto* control = dynamic_cast<TBaseSkinControl*>(child))
                control->SetShownHint(HintFor(control->Tag, control->Hint));
    });
}

QString TSkinHost::HintFor(int command, const QString& standard) const
{
    return toolTips.value(command, ownHints.value(standard, standard));
}

int TSkinHost::StoredChoice(const QString& name, int standard) const
{
    return settings.OpenArea().ReadOptionInteger(name, standard);
}

void TSkinHost::StoreChoice(const QString& name, int choice) { settings.OpenArea().WriteInteger(name, choice); }

void TSkinHost::Add(TSkinLayout& sideWindow) { sideWindows.push_back(&sideWindow); }

void TSkinHost::Remove(TSkinLayout& sideWindow) { std::erase(sideWindows, &sideWindow); }
