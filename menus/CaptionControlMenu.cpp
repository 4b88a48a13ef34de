// How subtitles look, where they stand and when they come.
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "commands/ScreenMessages.h"
#include "core/texts/SharedTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/SubtitleFileOptions.h"
#include "forms/subtitles/SubtitleTools.h"
#include "menus/CaptionMenus.h"
#include "menus/DvdCtlMenu.h"
#include "menus/SpecialRows.h"
#include "prefs/Preferences.h"
#include "skin/window/WindowFrame.h"
#include "subtitles/CaptionOptions.h"
#include "video/transform/TransformOptions.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessage captionPrevSyncMsg { "CaptionPrevSyncMsg", "싱크 %.5g초 당기기" };
constexpr TMessage captionNextSyncMsg { "CaptionNextSyncMsg", "싱크 %.5g초 밀기" };
constexpr TMessageArray captionAlignMsg { "CaptionAlignMsg", "자막을 왼쪽(위)에 맞춥니다.", "자막을 가운데에 맞춥니다.",
    "자막을 오른쪽(아래)에 맞춥니다." };
constexpr TMessageArray captionRotateMsg { "CaptionRotateMsg", "자막을 그대로 출력합니다.", "자막의 좌우를 바꿉니다.",
    "자막의 상하를 바꿉니다.", "자막의 상하와 좌우를 바꿉니다." };
constexpr TMessage captionKeepsLookMsg { "CaptionKeepsLookMsg",
    "지금 자막은 제 모양으로 나옵니다.\n바꾸기: 환경 설정 > 자막 > 스타일 자막" };
constexpr TMessage captionNotForStyledMsg { "CaptionNotForStyledMsg", "지금의 스타일 자막은 그대로입니다." };
constexpr TMessage captionPicturesKeepLookMsg { "CaptionPicturesKeepLookMsg",
    "그림으로 된 지금 자막은 제 모양으로 나옵니다." };
constexpr TMessage captionPicturesKeepPlaceMsg { "CaptionPicturesKeepPlaceMsg",
    "그림으로 된 지금 자막은 제자리에 나옵니다.\n바꾸기: 환경 설정 > 자막 > 위치" };
constexpr TMessage captionTBSpaceMsg { "CaptionTBSpaceMsg", "자막에 %d%%만큼 상하 여백을 설정합니다." };
constexpr TMessage captionLRSpaceMsg { "CaptionLRSpaceMsg", "자막에 %d%%만큼 좌우 여백을 설정합니다." };
constexpr TMessage captionMarginSettingMsg { "CaptionMarginSettingMsg", "자막에 %s%%만큼 여백을 넣습니다." };

// Neither styled subtitles nor pictures follow these rows, unless an option says so. Some rows mean plain text alone.
TMenuNode OfOwnLook(
    TPlayer& player, TMenuNode menu, const TMessage& ofPictures, const TOption<bool>* picturesFollow = nullptr)
{
    static const QStringList notForScripts { "Fade1", "N416", "N99", "N91", "N216", "N524", "N525", "N526", "N397" };
    for (TMenuNode& row : menu.Items) {
        if (!row.Click || row.Name == u"N96" || row.Name == u"IdxSub1") // all can be faint; this one names pictures
            continue;
        const auto whyNot = [&player, &ofPictures, picturesFollow, name = row.Name]() -> const TMessage* {
            const TSubtitleTrack* const shown = player.Subtitles->GetSubtitleTrack();
            if (shown && shown->Kind == TSubtitleTrack::Pictures) {
                const bool follows = name == u"Fade1" || (picturesFollow && *picturesFollow);
                return name == u"N397" ? &captionPicturesKeepLookMsg : follows ? nullptr : &ofPictures;
            }
            if (!shown || !shown->Script)
                return nullptr;
            if (notForScripts.contains(name))
                return &captionNotForStyledMsg;
            return player.Options<TCaptionOptions>().ExternalForceStyle ? nullptr : &captionKeepsLookMsg;
        };
        row.Click = [&player, whyNot, click = row.Click] {
            click();
            if (const TMessage* why = whyNot())
                player.Host->ShowMessage(player.Messages->Text() + '\n' + why->Text());
        };
    }
    return menu;
}

// A number goes up or down, as far as it may.
TMenuNode Step(TPlayer& player, const char* name, const char* caption, const char* keys, TOption<int>& option,
    std::function<int(int)> next, TMessage says)
{
    return Item(name, caption, keys, [&player, &option, next, says] {
        option.Set(next(option));
        player.Host->ShowMessage(says.With(int(option)));
    });
}

std::function<int(int)> By(int step)
{
    return [step](int value) { return value + step; };
}

// ---- time -----------------------------------------------------------------------------------------

TMenuNode SyncRow(TPlayer& player, const char* name, const char* keys, const TOption<int>& step, int sign)
{
    const auto shift = [&player, &step, sign] {
        if (player.SubtitleTools->ShiftSelection(sign * step))
            return;
        player.Subtitles->Change([&](TSubtitleSet& set) {
            set.SyncOffset =
                int(std::clamp<int64_t>(set.SyncOffset + int64_t(sign) * step, -1'000'000'000, 1'000'000'000));
        });
        player.Host->ShowMessage(Texts::CaptionSyncMsg.With(player.Subtitles->Set().SyncOffset / 1000.0));
    };
    return Item(name, {}, keys, shift).Titled([&step, sign] {
        return (sign < 0 ? captionPrevSyncMsg : captionNextSyncMsg).With(step / 1000.0);
    });
}

TMenuNode CaptionSyncAdjMenu(TPlayer& player)
{
    const TSubtitleFileOptions& options = player.Subtitles->Options;
    return Menu("CaptionSyncAdjMenu", "자막 싱크",
        {
            Item("N80", "싱크 조절...", "Alt+Y", [&player] { player.SubtitleTools->ShowSyncDialog(); }),
            Line(),
            SyncRow(player, "N051", "[", options.CaptionSyncFirst, -1),
            SyncRow(player, "N052", "]", options.CaptionSyncFirst, 1),
            SyncRow(player, "N514", "Shift+[", options.CaptionSyncSecond, -1),
            SyncRow(player, "N515", "Shift+]", options.CaptionSyncSecond, 1),
        });
}

TMenuNode::TRows FrameRateRows(TPlayer& player)
{
    const auto row = [&player](const QString& name, const QString& caption, double madeFor, double filmHas) {
        const auto convert = [&player, caption, madeFor, filmHas] {
            player.Subtitles->Change([&](TSubtitleSet& set) { set.Current().ConvertFrameRate(madeFor, filmHas); });
            player.Host->ShowMessage(caption);
        };
        return DataItem(name, Literal(caption), convert).EnabledIf([&player, madeFor, filmHas] {
            return madeFor > 0 && filmHas > 0 && std::isfinite(madeFor / filmHas) && player.Subtitles->HasSubtitles();
        });
    };
    TMenuNode::TRows rows;
    const TSettingsKey list = player.Settings->OpenIdentity().Open("FPSConvList");
    for (const QString& name : list.GetKeyNames()) {
        const TSettingsKey own = list.Open(name);
        const int number = int(rows.size());
        rows.push_back(row("_CaptionUserFPSAdjMenu" + QString::number(number), own.ReadOptionString("name", "New name"),
            own.ReadString("DstFPS").toDouble(), own.ReadString("SrcFPS").toDouble()));
    }
    if (!rows.empty())
        rows.push_back(Line());
    for (int number = 0; const double rate : { 12.0, 15.0, 23.976, 24.0, 25.0, 29.97, 30.0 }) {
        rows.push_back(row("_CaptionCustomFPSAdjMenu" + QString::number(number),
            Texts::CaptionFPSChangeMsg.With(rate, double(SubtitleFrameRate)), rate, SubtitleFrameRate));
        number++;
    }
    return rows;
}

TMenuNode FPSConvMenu(TPlayer& player)
{
    return Menu("FPSConvMenu", "자막 FPS 변환",
        {
            Item("FPSConvEditMenu", "변환 편집...", "Ctrl+Y",
                [&player] { player.SubtitleTools->ShowFrameRateDialog(); }),
            Line(),
            Listed([&player] { return FrameRateRows(player); }),
        });
}

// ---- looks ----------------------------------------------------------------------------------------

TMenuNode CaptionEffectMenu(TPlayer& player, TCaptionOptions& all, TCaptionSlotOptions& first)
{
    constexpr TMessage larger { "CaptionLargerMsg", "자막을 키웁니다 (한 줄에 %d자)." };
    constexpr TMessage smaller { "CaptionSmallerMsg", "자막을 줄입니다 (한 줄에 %d자)." };
    constexpr TMessage standard { "CaptionLineMsg", "자막을 기본 크기로 합니다 (한 줄에 %d자)." };
    const auto size = [&](const char* name, const char* caption, const char* keys, std::function<int(int)> next,
                          const TMessage& says) {
        return Item(name, caption, keys, [&player, &option = first.LineNum, next, says] {
            option.Set(next(option));
            player.Host->ShowMessage(says.With(int(option)));
        });
    };
    const TMenuNode menu = Menu("CaptionEffectMenu", "자막 글꼴과 효과",
        {
            size(
                "N101", "자막 글꼴을 키움", "Alt+F1", [](int count) { return std::max(count - 2, 10); }, larger),
            size(
                "N102", "자막 글꼴을 줄임", "Alt+F2", [](int count) { return std::clamp(count + 2, 10, 100); },
                smaller),
            size(
                "N92", "기본 크기로 설정", "Alt+F3",
                [&player, &first](int) {
                    return player.Preferences->FreshValues()
                        .value(first.LineNum.Name, first.LineNum.Standard())
                        .toInt();
                },
                standard),
            Line(),
            Toggle(player, "N93", "자막을 굵게 함", "Alt+F5", first.Bold,
                TMessageArray("CaptionBoldMsg", "자막을 굵게 하지 않습니다.", "자막을 굵게 합니다.")),
            Toggle(player, "N94", "자막을 기울임", "Alt+F6", first.Italian,
                TMessageArray("CaptionItalianMsg", "자막을 기울이지 않습니다.", "자막을 기울입니다.")),
            Toggle(player, "N96", "자막을 반투명하게", "Alt+F7", all.Trans,
                TMessageArray("CaptionTransMsg", "자막을 불투명하게 합니다.", "자막을 반투명하게 합니다.")),
            Toggle(player, "Fade1", "서서히 나타나기", "Alt+F8", all.Fade,
                TMessageArray("CaptionFadeMsg", "자막이 바로 나타납니다.", "자막이 서서히 나타납니다.")),
            Toggle(player, "N416", "자막에 배경 표시", "Alt+F9", first.Bkgnd,
                TMessageArray("CaptionBkgndMsg", "자막에 배경을 표시하지 않습니다.", "자막에 배경을 표시합니다.")),
            Toggle(player, "N97", "자막에 그림자 표시", "Alt+F10", first.Shadow,
                TMessageArray("CaptionShadowMsg", "자막에 그림자를 표시하지 않습니다.", "자막에 그림자를 표시합니다.")),
            Toggle(player, "N98", "자막에 외곽선 표시", "Alt+F11", first.Outline,
                TMessageArray(
                    "CaptionOutlineMsg", "자막에 외곽선을 표시하지 않습니다.", "자막에 외곽선을 표시합니다.")),
            Toggle(player, "N99", "자막을 세로로 표시", "Alt+F12", first.Vert,
                TMessageArray("CaptionVertMsg", "자막을 가로로 표시합니다.", "자막을 세로로 표시합니다.")),
            Toggle(player, "N95", "자막에 밑줄", {}, first.Underline,
                TMessageArray("CaptionUnderlineMsg", "자막에 밑줄을 긋지 않습니다.", "자막에 밑줄을 긋습니다.")),
            Toggle(player, "N91", "자막을 부드럽게 처리", {}, all.Blur,
                TMessageArray("CaptionBlurMsg", "자막을 부드럽게 처리하지 않습니다.", "자막을 부드럽게 처리합니다.")),
            Toggle(player, "N216", "파일의 색과 모양을 사용", {}, first.HTML,
                TMessageArray(
                    "CaptionHTMLMsg", "자막 파일의 색과 모양을 무시합니다.", "자막 파일의 색과 모양을 사용합니다.")),
        });
    return OfOwnLook(player, menu, captionPicturesKeepLookMsg);
}

TMenuNode CaptionAlignMenu(TPlayer& player, TCaptionSlotOptions& first)
{
    const auto among = [&player](TOption<int>& option, const TMessageArray<3>& says) {
        return [&player, &option, says](const char* name, int value, const char* caption) {
            return Choice(player, name, caption, "", option, value, says[value]);
        };
    };
    const auto align = among(first.Align, captionAlignMsg);
    const auto position = among(first.Pos,
        TMessageArray("CaptionPosMsg", "자막을 위(오른)쪽에 표시합니다.", "자막을 중앙에 표시합니다.",
            "자막을 아래(왼)쪽에 표시합니다."));
    const auto edge = among(first.ScreenPos,
        TMessageArray("CaptionScreenPosMsg", "자막을 화면 끝에 맞춥니다.", "자막을 영상 위에 표시합니다.",
            "자막을 영상 바깥에 표시합니다."));
    const auto nextAlignment = [&player, &first] {
        first.Align.Set((first.Align + 1) % 3);
        player.Host->ShowMessage(captionAlignMsg[first.Align]);
    };
    const TMenuNode menu = Menu("CaptionAlignMenu", "자막 위치",
        {
            Step(player, "N103", "자막을 아래로 내림", "Ctrl+[", first.Percent, By(-1), captionTBSpaceMsg),
            Step(player, "N104", "자막을 위로 올림", "Ctrl+]", first.Percent, By(1), captionTBSpaceMsg),
            Step(player, "N213", "좌우 여백 줄이기", "Alt+[", first.LRPercent, By(-1), captionLRSpaceMsg),
            Step(player, "N214", "좌우 여백 늘리기", "Alt+]", first.LRPercent, By(1), captionLRSpaceMsg),
            Line(),
            Item("N417", "다음 정렬", "F11", nextAlignment),
            align("N82", 0, "왼(위)쪽 정렬"),
            align("N84", 1, "가운데 정렬"),
            align("N83", 2, "오른(아래)쪽 정렬"),
            Line(),
            position("N86", 0, "위(오른)쪽"),
            position("N87", 1, "중앙"),
            position("N88", 2, "아래(왼)쪽"),
            Line(),
            edge("N524", 0, "화면 끝에 맞춤"),
            edge("N525", 1, "영상 위에 표시"),
            edge("N526", 2, "영상 바깥에 표시"),
            Line(),
            Toggle(player, "N397", "좌우 문단으로 정렬", "F12", first.ParaAlign,
                TMessageArray("CaptionParaAlignMsg", "좌우 문단으로 정렬하지 않습니다.", "좌우 문단으로 정렬합니다.")),
            Toggle(player, "IdxSub1", "그림 자막도 이 위치에 표시", {}, first.IdxSubPos,
                TMessageArray("CaptionIdxSubPosMsg", "그림 자막을 원래 위치에 표시합니다.",
                    "그림 자막도 정한 위치에 표시합니다.")),
        });
    return OfOwnLook(player, menu, captionPicturesKeepPlaceMsg, &first.IdxSubPos);
}

TMenuNode CaptionRotateMenu(TPlayer& player, TCaptionSlotOptions& first)
{
    const auto row = [&](const char* name, int value, const char* caption) {
        return Choice(player, name, caption, "", first.Rotate, value, captionRotateMsg[value]);
    };
    return Menu("CaptionRotateMenu", "자막 뒤집기",
        {
            row("N369", 0, "뒤집지 않음"),
            row("N299", 1, "좌우 바꾸기"),
            row("N367", 2, "상하 바꾸기"),
            row("N368", 3, "상하/좌우 바꾸기"),
        });
}

TMenuNode BottomSpaceMenu(TPlayer& player)
{
    TTransformOptions& options = player.Options<TTransformOptions>();
    const auto apply = [&player](int percent) {
        player.Frame->ApplyCaptionBottomSpace(percent);
        player.Host->ShowMessage(captionMarginSettingMsg.With(QString::number(percent)));
    };
    const auto next = [&options, apply] {
        const int old = options.BottomSpace;
        apply(old < 0 || old > 29 ? 0 : old / 5 * 5 + 5);
    };
    TMenuNode::TRows rows { Item("N376", "다음 여백", "F3", next), Line() };
    for (int percent = 0; const char* name : { "N218", "N512", "N1510", "N1511", "N2010", "N251", "N302" }) {
        const QString caption = percent == 0 ? "여백 없음" : QString("%1% 여백").arg(percent);
        rows.push_back(Item(name, caption, {}, [apply, percent] { apply(percent); }).ChosenIf([&options, percent] {
            return options.BottomSpace == percent;
        }));
        percent += 5;
    }
    rows.push_back(Line());
    rows.push_back(Toggle(player, "N306", "자막이 있을 때만 사용", {}, options.NoMarginCaption,
        TMessageArray("CaptionMarginMsg", "자막 여백을 항상 넣습니다.", "자막이 있을 때만 여백을 넣습니다.")));
    return Menu("BottomSpaceMenu", "자막 여백", std::move(rows));
}

// The nine places of a number pad, from the top left, and the four ways of turning.
void AddCommands(TDispatcher& commands, TCaptionSlotOptions& first)
{
    for (int place = 0; place < 9; place++) {
        const auto choose = [&first, place] {
            first.Align.Set(place % 3);
            first.Pos.Set(place / 3);
        };
        commands.Add(QString("CaptionPosition%1").arg(place + 1),
            { choose, [&first, place] { return first.Pos * 3 + first.Align == place; } });
    }
    for (int turn = 0; turn < 4; turn++) {
        commands.Add(QString("CaptionRotate%1").arg(turn + 1),
            { [&first, turn] { first.Rotate.Set(turn); }, [&first, turn] { return first.Rotate == turn; } });
    }
}

// Without others, those of the DVD.
TMenuNode ShowRow(TPlayer& player, TCaptionOptions& all)
{
    TMenuNode row = Toggle(player, "N79", "자막 보이기/감추기", "Alt+X", all.Visible,
        TMessageArray("CaptionVisibleMsg", "자막을 표시하지 않습니다.", "자막을 표시합니다."));
    const auto ofDisc = [&player] {
        return player.Subtitles->HasSubtitles() ? std::nullopt : ShowsSubpicturesOfDisc(player);
    };
    row.Click = [&player, ofDisc, click = row.Click] { ofDisc() ? SwitchSubpicturesOfDisc(player) : click(); };
    row.Checked = [&all, ofDisc] { return ofDisc().value_or(all.Visible); };
    return row;
}

} // namespace

TMenuNode CaptionControlMenu(TPlayer& player)
{
    TCaptionOptions& all = player.Options<TCaptionOptions>();
    TCaptionSlotOptions& first = SlotOptions(*player.Settings, 0);
    AddCommands(*player.Commands, first);
    constexpr TMessage drawnOver { "CaptionVMRMsg", "자막을 영상 위에 그립니다." };
    return Menu("CaptionControlMenu", "자막",
        {
            OpenCaptionRow(player, "N78", "Alt+O"),
            Item("N154", "온라인 자막 검색...", "Ctrl+Alt+Q", [&player] { player.SubtitleTools->ShowSearch(); }),
            ShowRow(player, all),
            CaptionLangMenu(player),
            Line(),
            CaptionSyncAdjMenu(player),
            FPSConvMenu(player),
            Item("N22", "자막 탐색/편집...", "Alt+Q", [&player] { player.SubtitleTools->ToggleExplorer(); })
                .OncePerPress()
                .CheckedIf([&player] { return player.SubtitleTools->Explorer() != nullptr; }),
            Item("N465", "수동 자막 입력...", {}, [&player] { player.SubtitleTools->ToggleDirectInput(); })
                .OncePerPress()
                .CheckedIf([&player] { return player.SubtitleTools->HasDirectInput(); }),
            Line(),
            CaptionEffectMenu(player, all, first),
            CaptionAlignMenu(player, first),
            CaptionRotateMenu(player, first),
            BottomSpaceMenu(player),
            Choice(player, "N211", "자막을 영상 안에 그리기", "Alt+M", all.DrawMode, all.InPicture,
                TMessage("CaptionImageMsg", "자막을 영상 안에 그립니다.")),
            Choice(player, "VMR1", "자막을 영상 위에 그리기", "Alt+V", all.DrawMode, all.ByRenderer, drawnOver)
                .ChosenIf([&all] { return all.DrawMode != all.InPicture; }),
            Choice(player, "N210", "자막을 영상 위에 그리기", "Alt+R", all.DrawMode, all.OnOverlay, drawnOver)
                .VisibleIf([] { return false; }), // here an overlay is what the row before it does
            Line(),
            CaptionReadMenu(player),
            CaptionSaveMenu(player),
        });
}
