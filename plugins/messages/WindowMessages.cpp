#include "codecs/captions/CaptionChoice.h"
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "engine/CurrentSubtitles.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/discs/DiscDrives.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/PlayList.h"
#include "plugins/messages/PlayerRequests.h"
#include "plugins/messages/PlugInMessages.h"

#include <QWidget>

namespace {

constexpr struct {
    int Number;
    const char* Row; // that it clicks
} rowButtons[] = {
    { 40012, "ConfigMenu" },
    { 40019, "N67" },
    { 40029, "FileOpenMenu" },
    { 40036, "ControlBoxMenu" },
    { 40040, "PlayListMenu" },
    { 40041, "AboutMenu" },
    { 40044, "N39" },
    { 40046, "N36" },
    { 40047, "N37" },
    { 40048, "N40" },
    { 40058, "N136" },
    { 40059, "N135" },
    { 40060, "N511" },
    { 40061, "N510" },
    { 40144, "N510" },
    { 40148, "N511" },
    { 40155, "URLOpenMenu" },
    { 40187, "FolderOpenMenu" },
    { 40258, "ShowMainWindowMenu" },
};

void AddButtons(TPlugInMessages& messages, TPlayer& player)
{
    for (const auto& button : rowButtons) {
        messages.Add(TPlugInMessages::Button + button.Number, [&player, &button](intptr_t) {
            player.Menus->Click(button.Row);
            return 0;
        });
    }
    const auto add = [&messages](int number, std::function<void()> press) {
        messages.Add(TPlugInMessages::Button + number, [press = std::move(press)](intptr_t) {
            press();
            return 0;
        });
    };
    TPlayList& list = *player.PlayList;
    add(40001, [&player] { player.Window->close(); });
    add(40022, [&player] { player.Commands->Run(u"PlayListRepeatCmd"); });
    add(40023, [&player] { player.Commands->Run(u"PlayListRandomCmd"); });
    add(40045, [&list] { list.PlaySelected(); });
    add(40154, [&player, &list] {
        if (!player.Now.IsRunning && !player.Now.IsPaused)
            list.PlayNext(true);
    });
    add(40158, [&list] { list.SelectRow(list.Count() - 1); });
}

} // namespace

void OpenText(TPlayer& player, const QString& name)
{
    if (name.size() == 3 && name.endsWith(u":\\"))
        OpenDisc(player, name[0]);
    else if (!name.isEmpty())
        player.Queue->Open({ { NameFromElsewhere(name, "/") } });
}

void TakeCaption(TPlayer& player, const QString& text, int startMs)
{
    if (player.Options<TClosedCaptionOptions>().CaptionCCToSub != TClosedCaptionOptions::AsSubtitles || text.isEmpty())
        return;
    if (startMs == VTL_NOW)
        startMs = int(player.Playback->GetMediaPosition() / millisecond);
    player.Subtitles->Change([&](TSubtitleSet& set) {
        TSubtitleTrack& track = *set.Tracks[0];
        track.EnsureClass();
        track.Parser.InputLines = {
            QStringLiteral("<SYNC Start=%1><P Class=%2>").arg(startMs).arg(track.GetClassName(0)),
            EscapeBrackets(text).replace(u'\n', "<br>")
        };
        track.Parser.Parse(true);
        TSubtitleLoading joins;
        joins.Clear = false;
        track.ParseSami(joins);
    });
}

void AddWindowMessages(TPlugInMessages& messages, TPlayer& player)
{
    AddButtons(messages, player);

    constexpr int window = TPlugInMessages::Window;
    messages.Add(window + (VTL_ENDED - VTL_USER), [&player](intptr_t) {
        if (player.Playback->Graph())
            player.Playback->PlaybackEnded();
        return 0;
    });
    messages.Add(window + 1207, [&player](intptr_t number) {
        player.Menus->ClickMenuItemByTag(int(number));
        return 0;
    });
    messages.AddText(window + 1250, 0, [&player](const QString& title) {
        player.Opening->SetTitle(title.trimmed());
        return 0;
    });
    messages.Add(window + 1260, [&player](intptr_t) {
        OpenFolder(player, ProgramFolder(), true, TFolderUse::PlayByMode);
        return 0;
    });
    messages.AddText(0, window + (VTL_OPEN - VTL_USER), [&player](const QString& name) {
        OpenText(player, name);
        return 0;
    });
    messages.AddText(window + (VTL_CAPTION - VTL_USER), 0, [&player](const QString& text) {
        TakeCaption(player, text, VTL_NOW);
        return 0;
    });
}
