#include "menus/MainMenu.h"

#include "commands/CommandOptions.h"
#include "commands/Dispatcher.h"
#include "forms/information/Information.h"
#include "forms/subtitles/SubtitleTools.h"
#include "menus/AudioControlMenu.h"
#include "menus/CaptionMenus.h"
#include "menus/CaptureSetMenu.h"
#include "menus/CommandRows.h"
#include "menus/ControlBoxMenu.h"
#include "menus/DvdCtlMenu.h"
#include "menus/GeneralMenus.h"
#include "menus/InputRoutes.h"
#include "menus/PanScanMenu.h"
#include "menus/PictureMenus.h"
#include "menus/PlayListMenus.h"
#include "menus/PlugInRequests.h"
#include "menus/Queries.h"
#include "menus/ScreenControlMenu.h"
#include "menus/SystemMenu.h"
#include "menus/VisualizationMenu.h"
#include "menus/WdmCtlMenu.h"
#include "menus/WinampCtrlMenu.h"

#include <QWidget>

TMenuNode MainMenu(TPlayer& player, TMenuNode restoreRow)
{
    AddCommandRows(player);
    AddSkinCommands(player);
    AddSpecialKeys(player);
    AddQueries(player);
    AddPlugInRequests(player);

    TMenuNode root = Menu("MainMenu", {}, {});
    const auto add = [&](TMenuNode row) { root.Items.push_back(std::move(row)); };
    // The long form of the menu has these; the short one has the sizes of the window in their place.
    const auto addAdvanced = [&](TMenuNode row) {
        const auto isVisible = [&options = player.Options<TCommandOptions>(), own = row.Visible] {
            return options.AdvancedMenu && (!own || own());
        };
        add(std::move(row).VisibleIf(isVisible));
    };
    const auto runs = [&player](QStringView command) { return [&player, command] { player.Commands->Run(command); }; };

    add(restoreRow);
    add(Line("N106").VisibleIf(restoreRow.Visible));
    add(RemoSimulMenu());
    add(Item("N233", "파일 열기...", {}, runs(u"OpenFileCmd")));

    add(OpenMenu(player));

    addAdvanced(AlbumOpenMenu(player));

    addAdvanced(DirectGoMenu(player));

    add(CloseMenu(player));

    add(Line("N2"));

    add(WDMCtlMenu(player));

    add(DVDCtlMenu(player));

    add(WinampCtrlMenu(player));

    add(ScreenControlMenu(player));

    add(PanScanMenu(player));

    add(PlayControlMenu(player));

    add(CaptionControlMenu(player));

    addAdvanced(VideoControlMenu(player));

    addAdvanced(AdvVideoMenu(player));

    addAdvanced(AudioControlMenu(player));

    addAdvanced(Line("N363"));

    addAdvanced(CaptureSetMenu(player));

    addAdvanced(VisualizationMenu(player));

    add(BookmarkMenu(player));

    addAdvanced(ConfigSelListMenu(player));

    addAdvanced(SkinSelectMenu(player));

    addAdvanced(LanguageSelectMenu(player));

    addAdvanced(FilterSetMenu(player));

    addAdvanced(Line("N17"));

    for (TMenuNode& row : QuickSizeRows(player))
        add(std::move(row));
    add(SystemMenu(player));

    add(Line("N256"));

    add(OptionsMenu(player));

    add(PlayListMenu(player));
    add(PlaylistPopupMenu(player));

    add(ControlBoxMenu(player));

    add(Item("FileInfoMenu", "파일 정보...", "Alt+J", [&player] { player.Information->ToggleFileInfo(); }));

    add(Line("N356"));
    add(Item("N23", "끝내기", "Ctrl+Q", [&player] {
        if (!player.SubtitleTools->AsksBeforeEnd())
            player.Window->close();
    }));
    return root;
}
