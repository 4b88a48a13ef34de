#include "core/AppPaths.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/History.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "engine/Playback.h"
#include "engine/discs/DiscDrives.h"
#include "forms/tools/ChoiceDialogs.h"
#include "forms/tools/CopiedAddressesForm.h"
#include "forms/tools/FileQuestion.h"
#include "forms/tools/FolderSearchForm.h"
#include "forms/tools/OpenDialog.h"
#include "forms/tools/URLInputForm.h"
#include "menus/CaptionMenus.h"
#include "menus/DvdCtlMenu.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"
#include "menus/WdmCtlMenu.h"
#include "platform/text/FileName.h"
#include "playlist/PlayListOptions.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessage openCDStr { "OpenCDStr", "Open CD " };

void URLOpenMenuClick(TPlayer& player)
{
    auto* form = new TURLInputForm(player.Opening->Addresses.List(), player.Window);
    form->OnChosen = [&player](const QString& address) { player.Opening->OpenAddress(address); };
    form->OnBrowse = [&player] { ShowOpenDialog(player); };
    form->Show();
}

void IEOpenMenuClick(TPlayer& player)
{
    auto* form = new TCopiedAddressesForm(player.Window);
    form->OnChosen = [&player](const QStringList& addresses) {
        player.Opening->OpenList({ .Names = addresses, .FirstToPlay = addresses.first() });
    };
    form->Show();
}

void FolderOpenMenuClick(TPlayer& player)
{
    TBrowseFolderDialog { Texts::SelectFolderStr, FolderOfFile(player.Now.FileName) }.Execute(
        player.Window, [&player](const QString& folder) { player.Queue->Open({ { folder } }); });
}

void TVOutOpenMenuClick(TPlayer& player)
{
    TFolderSearchForm::ShowFolderBrowser(player, TFolderSearchForm::Media, player.Opening->Options.InitFolder,
        player.Settings->OpenArea().ReadString("InitCaptionFolder"));
}

void RelayPlayClick(TPlayer& player)
{
    if (player.Options<TPlayListOptions>().EmptyPlayList || !PlayLastFile(player))
        player.Playback->ExecutePlayControl(TPlayback::PlayPauseControl);
}

void ExternalAudioMenuClick(TPlayer& player)
{
    const QString mask = "*." + SplitNames(player.Opening->FileTypes.Audio.Extensions).join(";*.");
    const QString filter = Texts::AudioExtFilterMsg.Text() + '|' + mask + '|' + Texts::AllFileFilter.Text();
    AskForFiles(player.Window, { .Filter = filter, .Start = FolderOfFile(player.Now.FileName) },
        [&player](const QStringList& names) {
            player.Opening->ExternalAudioFiles = names;
            player.Opening->ReopenMedia();
        });
}

// ---- what was opened lately -----------------------------------------------------------------------

TMenuNode HistoryRow(TPlayer& player, const char* name, const char* caption, QString (THistory::*command)())
{
    return Item(name, caption, {}, [&player, command] { player.Host->ShowMessage((player.History->*command)()); });
}

TMenuNode HistoryMenu(TPlayer& player, const char* name, const char* caption, TMenuNode::TRows rows)
{
    rows.push_back(WhenShown(name, [&player](TMenuNode::TAction refill) { player.History->RemoveMissing(refill); }));
    return Menu(name, caption, std::move(rows));
}

TMenuNode::TRows RecentFiles(TPlayer& player)
{
    TMenuNode::TRows rows;
    const QStringList names = player.History->Files();
    for (qsizetype i = names.size(); i-- > 0;) {
        rows.push_back(
            DataItem("_LastFileMenu" + QString::number(i), Numbered(int(rows.size()), DisplayNameOfPath(names[i])),
                [&player, name = names[i]] { player.Queue->Open({ { name } }); }));
    }
    return rows;
}

TMenuNode::TRows RecentSubtitles(TPlayer& player)
{
    TMenuNode::TRows rows;
    const auto pairs = player.History->Subtitles();
    for (size_t i = pairs.size(); i-- > 0;) {
        const QString& subtitle = pairs[i].first;
        rows.push_back(DataItem("_LastCaptionMenu" + QString::number(i),
            Numbered(int(rows.size()), DisplayNameOfPath(pairs[i].second) + " / " + DisplayNameOfPath(subtitle)),
            [&player, subtitle] { player.History->RecentSubtitleClick(subtitle); }));
    }
    return rows;
}

TMenuNode HistroyOpenMenu(TPlayer& player)
{
    const THistoryOptions& options = player.History->Options;
    return HistoryMenu(player, "HistroyOpenMenu", "최근 파일",
        {
            HistoryRow(player, "N351", "목록 남기기", &THistory::ToggleKeepLastFile).CheckedIf([&] {
                return bool(options.KeepLastFile);
            }),
            HistoryRow(player, "N353", "목록 지우기", &THistory::ClearFiles),
            HistoryRow(player, "N462", "없는 파일 자동으로 빼기", &THistory::ToggleAutoDelLastFile).CheckedIf([&] {
                return bool(options.AutoDelLastFile);
            }),
            Line("N352"),
            Listed([&player] { return RecentFiles(player); }),
        });
}

TMenuNode HistoryCaptionMenu(TPlayer& player)
{
    const THistoryOptions& options = player.History->Options;
    return HistoryMenu(player, "HistoryCaptionMenu", "최근 자막",
        {
            HistoryRow(player, "N459", "목록 남기기", &THistory::ToggleKeepLastCaption).CheckedIf([&] {
                return bool(options.KeepLastCaption);
            }),
            HistoryRow(player, "N298", "목록 지우기", &THistory::ClearSubtitles),
            HistoryRow(player, "N460", "없는 파일 자동으로 빼기", &THistory::ToggleAutoDelLastCaption).CheckedIf([&] {
                return bool(options.AutoDelLastCaption);
            }),
            Line("N461"),
            Listed([&player] { return RecentSubtitles(player); }),
        });
}

// Key maps know the first by the letter C, the next by D.
TMenuNode::TRows Discs(TPlayer& player)
{
    TMenuNode::TRows rows;
    for (const QString& place : DiscPlaces()) {
        const int letter = 'C' + int(rows.size());
        rows.push_back(DataItem("_OpenCDMenu" + QString::number(letter),
            openCDStr.Text() + Literal(NameInFolder(place)), [&player, place] { player.Queue->Open({ { place } }); }));
    }
    return rows;
}

} // namespace

TMenuNode OpenMenu(TPlayer& player)
{
    const std::vector<TMenuNode> dvd = DvdOpenRows(player), television = WdmOpenRows(player);
    (void)DiscPlaces(); // it looks for the drives
    const auto with = [&player](void (*action)(TPlayer&)) { return [&player, action] { action(player); }; };
    const auto isOpen = [&player] { return player.Playback->Graph() != nullptr; };
    return Menu("OpenMenu", "열기",
        {
            Item("FileOpenMenu", "파일 열기...", "Ctrl+O", [&player] { ShowOpenDialog(player); }),
            Item("URLOpenMenu", "주소 열기...", "Ctrl+U", with(URLOpenMenuClick)),
            Item("FolderOpenMenu", "폴더 열기(&L)...", "Ctrl+F", with(FolderOpenMenuClick)),
            Item("TVOutOpenMenu", "화면에서 폴더 탐색", "Ctrl+B", with(TVOutOpenMenuClick)),
            Item("IEOpenMenu", "복사한 주소 열기...", {}, with(IEOpenMenuClick)),
            Line(),
            Item("RecentOpenMenu", "최근에 재생한 파일 열기", "Ctrl+R", with(RelayPlayClick)),
            Item("ReOpenMenu", "다시 열기", "Ctrl+P", [&player] { player.Opening->ReopenMedia(); }).EnabledIf(isOpen),
            HistroyOpenMenu(player),
            Line(),
            OpenCaptionRow(player, "N366"),
            HistoryCaptionMenu(player),
            Item("ExternalAudioMenu", "다른 파일의 소리 추가...", {}, with(ExternalAudioMenuClick)).EnabledIf(isOpen),
            Line(),
            dvd[0],
            dvd[1],
            Item("VCDOpenMenu", "비디오 CD 열기", "Ctrl+K", [&player] { OpenVideoCD(player); }),
            television[0],
            television[1],
            television[2],
            television[3],
            Line("N132"),
            Listed([&player] { return Discs(player); }),
        });
}

TMenuNode CloseMenu(TPlayer& player)
{
    const auto close = [&player] {
        player.Opening->StopRetrying();
        player.Opening->EnterIdleState();
    };
    return Item("CloseMenu", "닫기", "Ctrl+W", close);
}
