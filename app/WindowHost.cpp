#include "app/WindowHost.h"

#include "commands/MenuTree.h"
#include "commands/MessageOptions.h"
#include "commands/ScreenMessages.h"
#include "core/AppPaths.h"
#include "core/texts/SharedTexts.h"
#include "engine/Errand.h"
#include "engine/GraphReport.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/Player.h"
#include "forms/information/Information.h"
#include "forms/tools/PowerOff.h"
#include "menus/PlayListMenus.h"
#include "platform/text/FileName.h"
#include "skin/SkinHost.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/WindowFrame.h"
#include "widgets/MessageForm.h"

#include <QApplication>

constexpr TMessage nothingIsListed { "NothingIsListedMsg", "재생 목록이 비어 있습니다." };

void TWindowHost::ShowTitle(const QString& name)
{
    const QString title = ReadableNames(name);
    player.Skin->SetTitleText(title.isEmpty() ? player.Skin->Layout().Info.Title : title);
    if (Titled)
        Titled(window.windowTitle());
}

void TWindowHost::ShowMessage(const QString& text) { player.Messages->ShowOsdMessage(text); }

void TWindowHost::ShowState(const QString& text) { player.Messages->ShowState(text); }

// In full screen a window would take the keys from somebody who zaps.
bool TWindowHost::SaysOverPicture(const QString& text) const
{
    const bool isSeen = player.Options<TMessageOptions>().VisibleMessage && !player.Frame->Desktop().IsOn();
    if (!IsFullScreen() || !isSeen || QApplication::activeModalWidget())
        return false;
    player.Messages->ShowOsdMessage(ReadableNames(text), true); // sentences are long
    return true;
}

void TWindowHost::ShowProblem(const QString& text)
{
    TErrand::Fail(text);
    if (!SaysOverPicture(text))
        ShowProblemBox(ReadableNames(text));
}

void TWindowHost::ShowLoss(const QString& text)
{
    TErrand::Fail(text);
    WideMessageDlg(ReadableNames(text), WarningMessage); // the next item doesn't close it
}

void TWindowHost::ShowReport(const TGraphReport& why)
{
    const bool leavesWhyOpen = why.Sentence == Texts::DontOpenFile.Text();
    const QString reason = leavesWhyOpen ? '\n' + why.ErrorText.section('\n', 0, 0) : QString();
    if (!SaysOverPicture(DisplayNameOfPath(why.FileName) + '\n' + why.Sentence + reason))
        player.Information->ShowReport(why);
}

bool TWindowHost::IsFullScreen() const { return player.Frame->IsFullScreen(); }

void TWindowHost::ShowOpenDialog()
{
    if (TErrand::Current()) // another program presses play, and nobody may be near
        TErrand::Fail(nothingIsListed);
    else
        Opens();
}

void TWindowHost::InstallSkinFile(const QString& fileName) { player.Skin->InstallSkinFile(fileName); }

bool TWindowHost::PlayNextAlbum() { return PlayNeighbourAlbum(player, 1); }

void TWindowHost::CloseProgram(bool powerOff)
{
    if (!powerOff) {
        window.close();
        return;
    }
    const bool wasRunning = player.Now.IsRunning;
    if (wasRunning)
        player.Playback->PausePlayback();
    // A disc's menu can't be paused, and the next item would end the question.
    if (player.Now.IsRunning || player.Opening->IsUnderWay() || player.Opening->IsRetrying())
        player.Menus->Click("CloseMenu");
    ShutdownAfterPrompt(
        window, [this] { window.close(); },
        [this, wasRunning] {
            if (wasRunning && player.Now.IsPaused)
                player.Playback->ResumePlayback();
        });
}
