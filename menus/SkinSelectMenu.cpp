#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "core/Browser.h"
#include "core/settings/IniFile.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "forms/tools/AdjColorThemeForm.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"
#include "menus/UserBkgndLogoMenu.h"
#include "platform/text/Files.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/package/SkinPackage.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessageArray colorThemeModeMsg { "ColorThemeModeMsg", "RGB 컬러 테마를 사용합니다.",
    "YUV 컬러 테마를 사용합니다." };

constexpr auto themeFile = "ColorTheme.ini";

TMenuNode::TRows Skins(TSkinHost& skin)
{
    TMenuNode::TRows rows;
    const QStringList names = skin.SkinList();
    const qsizetype known = names.indexOf(skin.SkinName());
    const qsizetype worn = known >= 0 ? known : std::max<qsizetype>(names.indexOf(Texts::DefaultSkin.Text()), 0);
    for (qsizetype i = 0; i < names.size(); i++) {
        const QString caption = Literal(TSkinPackage::CaptionOf(names[i]));
        rows.push_back(DataItem("_SkinListMenu" + QString::number(i), caption, [&skin, name = names[i]] {
            skin.SelectSkin(name);
        }).Chosen(i == worn));
    }
    return rows;
}

void OpenSkinFolder()
{
    const QString folder = UserFolder() + "Skins";
    RunInBackground([folder] { MakeFolders(folder); }, [folder] { OpenOnDesktop(folder); });
}

// ---- colours --------------------------------------------------------------------------------------

TMenuNode ThemeRow(TSkinHost& skin, TMenuNode row, const QString& theme)
{
    if (!row.Click)
        row.Click = [&skin, theme] { skin.ChooseTheme(theme); };
    return std::move(row).ChosenIf([&skin, theme] { return skin.Theme().Name() == theme; });
}

TMenuNode::TRows Themes(TSkinHost& skin)
{
    TMenuNode::TRows rows;
    for (const QString& name : skin.Theme().Names()) {
        const int index = int(rows.size());
        rows.push_back(
            ThemeRow(skin, DataItem("_ColorThemeListMenu" + QString::number(index), Literal(name), {}), name));
    }
    return rows;
}

// Who has no file of themes yet begins with those of the skin.
void EditThemes(TPlayer& player)
{
    const QString folder = UserFolder();
    RunInBackground(
        [folder, text = player.Skin->Theme().ListText()] {
            if (!FileExists(folder + themeFile) && MakeFolders(folder))
                WriteFile(folder + themeFile, text.toUtf8());
        },
        [folder] { OpenOnDesktop(folder + themeFile); });
}

void ReloadThemes(TPlayer& player)
{
    RunInBackground(
        player.Window, [] { return TIniFile(FindShipped(themeFile), true); },
        [&skin = *player.Skin](const TIniFile& file) {
            skin.Theme().TakeOwnList(file);
            if (skin.Theme().Name() != TColorTheme::Random)
                skin.ChooseTheme(skin.Theme().Name());
        });
}

} // namespace

TMenuNode ColorThemeMenu(TPlayer& player)
{
    TSkinHost& skin = *player.Skin;
    const auto kind = [&](const char* name, const char* caption, bool usesHue) {
        const auto choose = [&player, &skin, usesHue] {
            skin.Theme().Values.UsesHue = usesHue;
            player.Options<TSkinOptions>().ColorThemeMode.Set(usesHue);
            player.Host->ShowMessage(colorThemeModeMsg[usesHue]);
            skin.ApplyColorTheme();
        };
        return Item(name, caption, {}, choose).ChosenIf([&skin, usesHue] {
            return skin.Theme().Values.UsesHue == usesHue;
        });
    };
    const auto adjust = [&] { (new TAdjColorThemeForm(skin, player.Window))->Show(); };
    player.Commands->Add(u"ColorThemeCycleCmd", { [&skin] { skin.ChooseNextTheme(); } });
    return Menu("ColorThemeMenu", "컬러 테마",
        {
            ThemeRow(skin, Item("N328", "사용 안 함", {}, {}), {}),
            ThemeRow(skin, Item("N329", "무작위 테마", {}, {}), TColorTheme::Random),
            ThemeRow(skin, Item("N332", "사용자 테마...", {}, adjust), TColorTheme::OfUser),
            Listed([&skin] { return Themes(skin); }),
            Line("N327"),
            kind("RGB1", "RGB 컬러 테마", false),
            kind("YUV1", "YUV 컬러 테마", true),
            Line("N444"),
            Item("N330", "테마 파일 편집...", {}, [&player] { EditThemes(player); }),
            Item("N331", "테마 파일 다시 읽기", {}, [&player] { ReloadThemes(player); }),
        });
}

TMenuNode SkinSelectMenu(TPlayer& player)
{
    TSkinHost& skin = *player.Skin;
    const auto controls = [&skin](const char* name, int type, const char* caption) {
        return Item(name, caption, {}, [&skin, type] { skin.SetControlMenuType(type); }).ChosenIf([&skin, type] {
            return skin.Options().ControlMenuType == type;
        });
    };
    const auto reload = [&] {
        skin.ReloadSkin();
        player.Host->ShowMessage(player.Menus->Caption("N257"));
    };
    return Menu("SkinSelectMenu", "스킨",
        {
            controls("N20", 0, "스킨 컨트롤"),
            controls("N287", 1, "영상을 볼 때 스킨 컨트롤 감추기"),
            controls("OSC1", 2, "화면 위 컨트롤만"),
            controls("N21", 3, "스킨 컨트롤과 화면 위 컨트롤"),
            Line(),
            ColorThemeMenu(player),
            UserBkgndLogoMenu(player),
            Line(),
            Listed([&skin] { return Skins(skin); }),
            Line(),
            Item("N257", "스킨 다시 읽기", {}, reload),
            Item("N285", "스킨 폴더 열기", {}, OpenSkinFolder),
            WebItem("N318", "스킨 얻기", [] { return Texts::AutoUpdateHomeUrl.Text() + "skins/"; }),
        });
}
