// The program's own matters: how much the menu shows, keys, messages, updates and help.
#include "commands/CommandOptions.h"
#include "commands/MessageOptions.h"
#include "commands/Shortcuts.h"
#include "core/Browser.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "forms/filters/FilterMagForm.h"
#include "forms/information/Information.h"
#include "forms/tools/LibrariesForm.h"
#include "forms/tools/VerCheckForm.h"
#include "menus/GeneralMenus.h"
#include "menus/HelpPage.h"
#include "menus/SpecialRows.h"
#include "menus/WinampWindowMenu.h"
#include "prefs/Preferences.h"
#include "skin/window/WindowFrame.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessage selectKeyMsg { "SelectKeyMsg", "단축키: %s" };
constexpr TMessageArray visibleMessageMsg { "VisibleMessageMsg", "상태 메시지를 감춥니다.",
    "상태 메시지를 보여줍니다." };

TMenuNode::TRows KeyMapRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    const auto add = [&](const QString& name, const QString& title, const QString& map) {
        const auto select = [&player, title, map] {
            player.Shortcuts->SelectKeyMap(map);
            player.Host->ShowMessage(selectKeyMsg.With(title));
        };
        rows.push_back(DataItem(name, Literal(title), select).ChosenIf([&player, map] {
            return player.Shortcuts->KeyMap() == map;
        }));
    };
    add({}, Texts::KeyDefaultName, {});
    for (const QString& map : player.Shortcuts->KeyMaps())
        add("_KeyListMenu" + QString::number(rows.size()), map, map);
    return rows;
}

// Switched off or on, the last or the first message to be shown is the one that says so.
TMenuNode MsgShowMenu(TPlayer& player)
{
    TOption<bool>& isShown = player.Options<TMessageOptions>().VisibleMessage;
    const auto flip = [&player, &isShown] {
        const bool wanted = !isShown;
        isShown.Use(true);
        player.Host->ShowMessage(visibleMessageMsg[wanted]);
        isShown.Set(wanted);
    };
    return Item("MsgShowMenu", "상태 메시지 보이기/감추기", {}, flip).CheckedIf([&isShown] { return bool(isShown); });
}

TMenuNode::TRows SpeechRows(TPlayer& player)
{
    TMessageOptions& options = player.Options<TMessageOptions>();
    return {
        Toggle(player, "Caption2TTSMenu", "자막을 읽어 줌", {}, options.TTSUsingSubtitle,
            TMessageArray("TTSUsingSubtitleMsg", "자막을 소리 내어 읽지 않습니다.", "자막을 소리 내어 읽습니다.")),
        Toggle(player, "Message2TTSMenu", "메시지를 읽어 줌", {}, options.TTSUsingMessage,
            TMessageArray("TTSUsingMessageMsg", "메시지를 소리 내어 읽지 않습니다.", "메시지를 소리 내어 읽습니다.")),
        Toggle(player, "Title2TTSMenu", "제목을 읽어 줌", {}, options.TTSUsingTitle,
            TMessageArray("TTSUsingTitleMsg", "제목을 소리 내어 읽지 않습니다.", "제목을 소리 내어 읽습니다.")),
    };
}

TMenuNode ShowMainWindowMenu(TPlayer& player)
{
    const auto isShown = [&player] { return player.Window->isVisible() && !player.Window->isMinimized(); };
    const auto flip = [&player, isShown] { isShown() ? player.Frame->Minimise() : player.Frame->ActivateByClick(); };
    return Item("ShowMainWindowMenu", "메인 창 보이기/감추기", {}, flip).CheckedIf(isShown);
}

} // namespace

TMenuNode OptionsMenu(TPlayer& player)
{
    return Menu("N358", "옵션과 도구",
        {
            Item("ConfigMenu", "환경 설정...", "F2", [&player] { player.Preferences->Show(); }).CheckedIf([&player] {
                return player.Preferences->IsShown();
            }),
            Line(),
            Menu("ShortCutSelectMenu", "단축키 선택", { Listed([&player] { return KeyMapRows(player); }) })
                .VisibleIf([&player] { return !player.Shortcuts->KeyMaps().isEmpty(); }),
            Toggle(player, "AdvancedMenu", "고급 메뉴 사용", {}, player.Options<TCommandOptions>().AdvancedMenu,
                TMessageArray("AdvancedMenuMsg", "메뉴를 간단히 보여줍니다.", "모든 메뉴를 보여줍니다.")),
            MsgShowMenu(player),
            ShowMainWindowMenu(player),
            Menu("SpeechMenu", "소리 내어 읽기", SpeechRows(player)),
            WinampWindowMenu(player),
            Line(),
            Item("ESSFileMagMenu", "필수 파일 관리...", {}, [&player] { (new TLibrariesForm(player.Window))->Show(); }),
            Item("N432", "시스템 필터 관리자...", {}, [&player] { (new TFilterMagForm(player))->Show(); }),
            Line(),
            Item("UpdateCheckMenu", "업데이트 검사...", {}, [&player] { TVerCheckForm::CheckByHand(player); })
                .VisibleIf([] { return IsRealAddress(Texts::AutoUpdateVerUrl2); }),
            Item("HelpMenu", "도움말", "F1", OpenHelpPage),
            Item("AboutMenu", "이 프로그램은...", {}, [&player] { player.Information->ShowAbout(); }),
        });
}
