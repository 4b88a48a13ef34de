#include "menus/ScreenControlMenu.h"

#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "engine/EngineHost.h"
#include "forms/tools/ScreenUDAForm.h"
#include "menus/ControlBoxMenu.h"
#include "playlist/PlayListOptions.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/SideWindow.h"
#include "skin/window/StayOnTop.h"
#include "skin/window/WindowFrame.h"

#include <QScreen>

namespace {

constexpr TMessageArray screenSizeMsg { "ScreenSizeMsg", "0.5배 크기로 봅니다.", "원래 크기로 봅니다.",
    "2배 크기로 봅니다.", "전체 화면으로 봅니다.", "화면에 꽉 채워 봅니다.", "비율을 유지하며 화면에 꽉 채워 봅니다." };
constexpr TMessageArray topMostMsg { "TopMostMsg", "창을 항상 위에 둡니다.", "재생 중에만 창을 위에 둡니다.",
    "창을 위에 두지 않습니다." };
constexpr TMessageArray screenRatioMsg { "PersistMsg", "화면 비율을 유지하지 않습니다.", "원본 비율(SAR)을 유지합니다.",
    "출력 비율(DAR)을 유지합니다.", "4:3 비율을 유지합니다.", "16:9 비율을 유지합니다.", "1.85:1 비율을 유지합니다.",
    "2.35:1 비율을 유지합니다.", "사용자 비율을 유지합니다." };
constexpr TMessageArray automaticRatioMsg { "AutoCalPersistMsg", "화면 비율을 직접 선택합니다.",
    "화면 비율을 영상에 맞추어 자동으로 선택합니다." };
constexpr TMessageArray monitorRatioMsg { "MonDeskARDiffMsg", "모니터 비율을 보정하지 않습니다.",
    "4:3 모니터에 맞추어 보정합니다.", "16:9 모니터에 맞추어 보정합니다.", "1.85:1 모니터에 맞추어 보정합니다.",
    "2.35:1 모니터에 맞추어 보정합니다.", "모니터 크기에 맞추어 자동으로 보정합니다.",
    "사용자가 정한 모니터 크기에 맞추어 보정합니다." };

using TRows = TMenuNode::TRows;

struct TChoice {
    const char* Name;
    const char* Caption;
    const char* Keys = "";
};

// One row for each value of an option, from 0 on. `choose` stores it.
template <class T>
TRows Choices(std::initializer_list<TChoice> choices, int firstNumber, const TOption<T>& option,
    const std::function<void(int value, const QString& name)>& choose)
{
    TRows rows;
    for (const TChoice& each : choices) {
        const int value = int(rows.size());
        rows.push_back(Item(each.Name, each.Caption, each.Keys, [=] { choose(value, each.Name); })
                           .Numbered(firstNumber + value)
                           .ChosenIf([&option, value] { return T(option) == value; }));
    }
    return rows;
}

TRows Joined(std::initializer_list<TRows> parts)
{
    TRows rows;
    for (const TRows& part : parts)
        rows.insert(rows.end(), part.begin(), part.end());
    return rows;
}

void AskForSides(TPlayer& player, const QString& row, QSize sides, const QString& unit, std::function<void(QSize)> then)
{
    if (sides.isEmpty())
        sides = player.Layout->StageSize();
    const QString title = player.Menus->Caption(row).remove("...");
    (new TScreenUDAForm(player.Window, title, sides, unit, std::move(then)))->Show();
}

// ---- sizes ----------------------------------------------------------------------------------------

void Zoom(TPlayer& player, double factor, const QString& says)
{
    const QSize size = player.Layout->Shape().Chosen();
    player.Frame->ResizeForVideo({ RoundToEven(factor * size.width()), RoundToEven(factor * size.height()) });
    player.Host->ShowMessage(says);
}

bool IsFullScreen(const TPlayer& player, TFullScreen kind)
{
    return player.Frame->IsFullScreen() && player.Layout->FullScreenKind() == kind;
}

void ToggleFullScreen(TPlayer& player, TFullScreen kind)
{
    constexpr int firstText = 3;
    if (IsFullScreen(player, kind)) {
        player.Frame->LeaveFullScreen();
        return;
    }
    player.Frame->EnterFullScreen(kind);
    player.Host->ShowMessage(screenSizeMsg[firstText + int(kind)]);
}

struct TTwin {
    const char *Name, *Keys;
    std::optional<int> Number = {};
};

// Each of the nine stands twice, under two names and keys.
TRows SizeRows(TPlayer& player, const std::array<TTwin, 9>& twins)
{
    TWindowFrame& frame = *player.Frame;
    TDesktopMode& desktop = frame.Desktop();
    const auto row = [&](size_t index, const char* caption, TMenuNode::TAction click) {
        TMenuNode made = Item(twins[index].Name, caption, twins[index].Keys, std::move(click));
        made.Number = twins[index].Number;
        return made;
    };
    const auto full = [&](size_t index, const char* caption, TFullScreen kind) {
        return row(index, caption, [&player, kind] { ToggleFullScreen(player, kind); })
            .OncePerPress()
            .CheckedIf([&player, kind] { return IsFullScreen(player, kind); });
    };
    return {
        row(0, "0.5배 크기", [&] { Zoom(player, 0.5, screenSizeMsg[0]); }),
        row(1, "원래 크기", [&] { Zoom(player, 1, screenSizeMsg[1]); }),
        row(2, "1.5배 크기", [&] { Zoom(player, 1.5, TMessage("ScreenSize1_5Msg", "1.5배 크기로 봅니다.")); }),
        row(3, "2배 크기", [&] { Zoom(player, 2, screenSizeMsg[2]); }),
        full(4, "전체 화면", TFullScreen::Fitting),
        full(5, "꽉 찬 화면", TFullScreen::Stretched),
        full(6, "비율을 유지하며 꽉 찬 화면", TFullScreen::Cut),
        row(7, "최대화/복원", [&] { frame.IsNormal() ? frame.Maximise() : frame.LeaveFullScreen(); })
            .OncePerPress()
            .CheckedIf([&] { return player.Window->isMaximized(); }),
        row(8, "바탕 화면의 배경으로 재생",
            [&] { desktop.IsOn() ? desktop.LeaveDesktopMode() : desktop.EnterDesktopMode(); })
            .OncePerPress()
            .CheckedIf([&] { return desktop.IsOn(); })
            .EnabledIf([&] { return desktop.IsOn() || player.Now.HasPicture; }),
    };
}

TMenuNode ScreenSizeMenu(TPlayer& player)
{
    auto& size = player.Options<TWindowOptions>().PlayScreenSize;
    auto& onDesktop = player.Layout->Options.StartDesktopMode;
    const auto choose = [&](int mode, const QString& name) {
        size.Set(TWindowOptions::TPlayScreenSize(mode));
        player.Host->ShowMessage(player.Menus->Caption(name));
    };
    const auto toggleDesktop = [&] {
        onDesktop.Set(!onDesktop);
        player.Host->ShowMessage(player.Menus->Caption("N411") + (onDesktop ? " On" : " Off"));
    };
    return Menu("ScreenSizeMenu", "재생을 시작할 때의 크기",
        Joined({
            Choices({ { "N1210", "0.5배 크기" }, { "PlaySourceSizeMenu", "저장된 크기" },
                        { "PlayFinalSizeMenu", "원래 크기" }, { "PlayGivenSizeMenu", "지정한 크기" },
                        { "PlayCurrentSizeMenu", "현재 크기" }, { "PlayOneAndHalfSizeMenu", "1.5배 크기" },
                        { "PlayDoubleSizeMenu", "2배 크기" }, { "PlayFullScreenMenu", "전체 화면" },
                        { "PlayStretchedScreenMenu", "꽉 찬 화면" },
                        { "PlayCutScreenMenu", "비율을 유지하며 꽉 찬 화면" }, { "N152", "최대화" } },
                3000, size, choose),
            { Line(), Item("N411", "바탕 화면의 배경으로 재생", {}, toggleDesktop).Numbered(3100).CheckedIf([&] {
                 return bool(onDesktop);
             }) },
        }));
}

TMenuNode VideoFrameSizeMenu(TPlayer& player)
{
    auto& size = player.Layout->Options.VideoFrameSize;
    const auto choose = [&](int frameSize, const QString& name) {
        size.Set(frameSize);
        player.Host->ShowMessage(player.Menus->Caption(name));
    };
    TRows sizes = Choices({ { "FitFrameSizeMenu", "창에 맞춤" }, { "HalfFrameSizeMenu", "0.5배 크기" },
                              { "SingleFrameSizeMenu", "원래 크기" }, { "OneAndHalfFrameSizeMenu", "1.5배 크기" },
                              { "N2X1", "2배 크기" } },
        0, size, choose);
    sizes.back().Number.reset(); // 4 is "N71"
    const auto next = [&player, &size, sizes] { player.Menus->Click(sizes[size_t(size + 1) % sizes.size()]); };
    return Menu("VideoFrameSizeMenu", "창 안의 영상 크기",
        Joined({ { Item("NextFrameSizeMenu", "다음 크기", {}, next).Numbered(-1) }, sizes }));
}

// ---- ratios ---------------------------------------------------------------------------------------

void TakeRatio(TPlayer& player, int mode)
{
    player.Layout->Options.AutoCalPersist.Set(false);
    player.Layout->Options.PersistScreen.Set(mode);
    player.Layout->StopStretching();
    player.Frame->Reconstrain();
    player.Host->ShowMessage(screenRatioMsg[mode]);
}

void ChooseRatio(TPlayer& player, int mode, const QString& row)
{
    TGeometryOptions& options = player.Layout->Options;
    if (mode != UserRatio) {
        TakeRatio(player, mode);
        return;
    }
    AskForSides(player, row, { options.CustomWidth, options.CustomHeight }, {}, [&](QSize sides) {
        options.CustomWidth.Set(sides.width());
        options.CustomHeight.Set(sides.height());
        TakeRatio(player, UserRatio);
    });
}

void ChooseMonitorShape(TPlayer& player, int mode, const QString& row)
{
    constexpr int measured = 5, given = 6;
    TGeometryOptions& options = player.Layout->Options;
    const auto take = [&, mode](QSize millimetres) {
        options.CustomARDifWidth.Set(millimetres.width());
        options.CustomARDifHeight.Set(millimetres.height());
        options.MonDeskARDiff.Set(mode);
        player.Frame->Reconstrain();
        player.Host->ShowMessage(monitorRatioMsg[mode]);
    };
    QSize millimetres(options.CustomARDifWidth, options.CustomARDifHeight);
    if (mode == measured || (mode == given && millimetres.isEmpty()))
        millimetres = player.Window->screen()->physicalSize().toSize();
    mode == given ? AskForSides(player, row, millimetres, "mm", take) : take(millimetres);
}

// The window's frame may have to follow.
TMenuNode Reconstraining(TPlayer& player, TMenuNode row)
{
    row.Click = [&player, click = row.Click] {
        click();
        player.Frame->Reconstrain();
    };
    return row;
}

TRows RatioRows(TPlayer& player)
{
    TGeometryOptions& options = player.Layout->Options;
    const auto next = [&] { TakeRatio(player, options.PersistScreen < Ratio235 ? options.PersistScreen + 1 : 0); };
    const auto toggleAutomatic = [&] {
        options.AutoCalPersist.Set(!options.AutoCalPersist);
        if (!options.AutoCalPersist)
            options.PersistScreen.Set(NoRatio);
        player.Host->ShowMessage(automaticRatioMsg[options.AutoCalPersist]);
    };
    return Joined({
        { Item("N65", "다음 비율", "Num /", next).Numbered(650) },
        Choices({ { "N428", "비율 고정하지 않음" }, { "N466", "원본 비율(SAR) 유지" }, { "N54", "출력 비율(DAR) 유지" },
                    { "N43TV1", "4:3 (TV)" }, { "N169WideTV1", "16:9 (와이드 TV)" }, { "N18511", "1.85:1" },
                    { "N23511", "2.35:1" }, { "N255", "사용자 비율..." } },
            999, options.PersistScreen, [&](int mode, const QString& row) { ChooseRatio(player, mode, row); }),
        {
            Reconstraining(
                player, Item("N324", "비율을 자동으로 선택", {}, toggleAutomatic).Numbered(2000).CheckedIf([&] {
                    return bool(options.AutoCalPersist);
                })),
            Reconstraining(player,
                Toggle(player, "N361", "창의 비율을 영상에 맞춤", {}, options.UseFrameForPersist,
                    TMessageArray(
                        "UseFrameForPersistMsg", "창의 비율을 유지하지 않습니다.", "창의 비율을 영상에 맞춥니다."))
                    .Numbered(2001)),
            Toggle(player, "N430", "남는 부분 없이 채움", {}, options.LargeScreenRatio,
                TMessageArray("LargeScreenRatioMsg", "남는 부분을 검게 둡니다.", "남는 부분이 없게 화면을 채웁니다."))
                .Numbered(2002),
            Menu("MonDeskARDiffMenu", "모니터 비율 보정",
                Choices({ { "N325", "보정하지 않음" }, { "N433", "4:3 모니터" }, { "N1691", "16:9 모니터" },
                            { "N18512", "1.85:1 모니터" }, { "N23512", "2.35:1 모니터" },
                            { "N434", "모니터 크기로 자동 보정" }, { "N435", "사용자 모니터 크기..." } },
                    2500, options.MonDeskARDiff,
                    [&](int mode, const QString& row) { ChooseMonitorShape(player, mode, row); })),
        },
    });
}

// ---- the window among others ----------------------------------------------------------------------

TMenuNode ScreenMoveMenu(TPlayer& player)
{
    TWindowFrame& frame = *player.Frame;
    const auto isNormal = [&frame] { return frame.IsNormal(); };
    const auto step = [&](const char* name, int number, const char* caption, const char* keys, QPoint by) {
        const auto move = [&, by] { frame.SetPlace(player.Window->geometry().translated(by)); };
        return Item(name, caption, keys, move).EnabledIf(isNormal).Numbered(number);
    };
    const auto place = [&](const char* name, int number, const char* caption, const char* keys, Qt::Alignment where) {
        return Item(name, caption, keys, [&, where] { frame.AlignOnWorkArea(where); })
            .EnabledIf(isNormal)
            .Numbered(number);
    };
    TRows rows = {
        step("N496", 1200, "왼쪽으로", "Ctrl+Alt+Num 4", { -5, 0 }),
        step("N497", 1201, "오른쪽으로", "Ctrl+Alt+Num 6", { 5, 0 }),
        step("N498", 1202, "위로", "Ctrl+Alt+Num 8", { 0, -5 }),
        step("N499", 1203, "아래로", "Ctrl+Alt+Num 2", { 0, 5 }),
        Line(),
        place("N56", 10, "왼쪽 위", "Alt+Num 7", Qt::AlignTop | Qt::AlignLeft),
        place("N57", 11, "가운데 위", "Alt+Num 8", Qt::AlignTop),
        place("N58", 12, "오른쪽 위", "Alt+Num 9", Qt::AlignTop | Qt::AlignRight),
        place("N59", 13, "왼쪽", "Alt+Num 4", Qt::AlignLeft),
        place("N60", 14, "가운데", "Alt+Num 5", Qt::AlignCenter),
        place("N61", 15, "오른쪽", "Alt+Num 6", Qt::AlignRight),
        place("N62", 16, "왼쪽 아래", "Alt+Num 1", Qt::AlignBottom | Qt::AlignLeft),
        place("N63", 17, "가운데 아래", "Alt+Num 2", Qt::AlignBottom),
        place("N64", 18, "오른쪽 아래", "Alt+Num 3", Qt::AlignBottom | Qt::AlignRight),
        Line(),
    };
    for (int i = 0; i < 5; i++) {
        rows.push_back(Item("N110" + QString::number(i + 1), "사용자 위치 " + QString::number(i + 1), {}, [&frame, i] {
            frame.UseUserPlace(i);
        }).Numbered(3500 + i));
    }
    return Menu("ScreenMoveMenu", "창 위치", std::move(rows));
}

TMenuNode ScreenEtcMenu(TPlayer& player)
{
    auto& options = player.Options<TWindowOptions>();
    TStayOnTop& onTop = player.Frame->OnTop();
    const auto take = [&](int mode) {
        onTop.Mode().Set(TWindowOptions::TTopMost(mode));
        player.Host->ShowMessage(topMostMsg[mode]);
    };
    const auto choice = [&](const char* name, int number, const char* caption, TWindowOptions::TTopMost mode) {
        const auto isChosen = [&onTop, mode] { return onTop.Mode() == mode; };
        return Item(name, caption, {}, [=] { take(isChosen() ? TWindowOptions::Never : mode); })
            .ChosenIf(isChosen)
            .Numbered(number);
    };
    return Menu("ScreenEtcMenu", "창 설정",
        {
            Item("N307", "위에 두는 방법 바꾸기", "Ctrl+T", [&onTop, take] { take((uint(onTop.Mode()) + 1) % 3); })
                .Numbered(119),
            choice("N66", 19, "항상 위에 둠", TWindowOptions::Always),
            choice("N67", 20, "재생 중에만 위에 둠", TWindowOptions::WhilePlaying),
            choice("N68", 120, "위에 두지 않음", TWindowOptions::Never),
            Line(),
            Toggle(player, "N69", "화면 보호기 막기", {}, options.PreventScrSave,
                TMessageArray("ScreenSaveMsg", "화면 보호기를 막지 않습니다.", "화면 보호기를 막습니다."))
                .Numbered(21),
            Toggle(player, "N70", "마우스 커서 감추기", {}, options.HideMouse,
                TMessageArray("MouseCursorMsg", "마우스 커서를 항상 보여줍니다.", "마우스 커서를 자동으로 감춥니다."))
                .Numbered(22),
        });
}

// Numbered by their levels.
TMenuNode WindowAlphaMenu(TPlayer& player)
{
    TMenuNode menu = AlphaLevels("N422", "메인 창", "_Alpha1Menu_", player.Options<TWindowOptions>().MWAlphaValue);
    for (int tenths = 10; auto& row : menu.Items)
        row.Number = 255 * tenths-- / 10;
    return menu;
}

} // namespace

TMenuNode ScreenControlMenu(TPlayer& player)
{
    return Menu("ScreenControlMenu", "화면",
        Joined({
            SizeRows(player,
                { { { "N71", "Alt+1", 4 }, { "N72", "Alt+2", 5 }, { "N15X2", "Alt+3", 55 }, { "N73", "Alt+4", 6 },
                    { "N74", "F", 7 }, { "N75", "Alt+6", 8 }, { "N316", "Alt+7", 600 }, { "N426", "Alt+8", 77 },
                    { "DesktopMenu", "Shift+Enter", 9 } } }),
            { Line() },
            RatioRows(player),
            { Line(), ScreenSizeMenu(player), VideoFrameSizeMenu(player), ScreenMoveMenu(player), ScreenEtcMenu(player),
                Menu("AlphaBlendMenu", "불투명도",
                    { WindowAlphaMenu(player),
                        AlphaLevels(
                            "N424", "재생 목록 창", "_Alpha2Menu_", player.Options<TPlayListOptions>().PLAlphaValue),
                        ControlBoxAlphaMenu(player) }) },
        }));
}

TMenuNode::TRows QuickSizeRows(TPlayer& player)
{
    TWindowFrame& frame = *player.Frame;
    TRows rows = Joined({
        { Item("ScreenMinSizeMenu", "최소 크기", "0", [&] { frame.ToggleMiniSize(); }).OncePerPress().CheckedIf([&] {
            return frame.IsMinimumSize();
        }) },
        SizeRows(player,
            { { { "N185", "1" }, { "N186", "2" }, { "N15X1", "3" }, { "N187", "4" }, { "N188", "5" }, { "N189", "6" },
                { "N317", "7" }, { "N359", "8" }, { "N190", "9" } } }),
    });
    for (TMenuNode& row : rows)
        row.Visible = [&options = player.Options<TCommandOptions>()] { return !options.AdvancedMenu; };
    return rows;
}
