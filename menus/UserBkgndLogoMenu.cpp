#include "menus/UserBkgndLogoMenu.h"

#include "core/Browser.h"
#include "forms/tools/LogoMagForm.h"
#include "menus/SpecialRows.h"
#include "platform/text/FileName.h"
#include "skin/logos/Logos.h"
#include "widgets/Captions.h"

TMenuNode UserBkgndLogoMenu(TPlayer& player)
{
    TLogos& logos = *player.Logos;
    const auto files = [&logos] {
        TMenuNode::TRows rows;
        for (const QString& name : logos.List()) {
            rows.push_back(DataItem({}, Literal(NameInFolder(name)), [&logos, name] {
                logos.LoadLogo(name);
            }).ChosenIf([&logos, name] { return logos.Current() == name; }));
        }
        return rows;
    };
    const auto reload = [&logos] {
        logos.RefreshLogoList();
        logos.LoadLogo(logos.Current());
    };
    return Menu("UserBkgndLogoMenu", "사용자 배경",
        {
            Item("LogoManageMenu", "배경 관리...", {}, [&player] { (new TLogoMagForm(player))->Show(); }),
            Item("LogoFolderMenu", "배경 폴더 열기", {}, [] { OpenOnDesktop(TLogos::OwnFolder()); }),
            Item("LogoReloadMenu", "배경 다시 읽기", {}, reload),
            Line(),
            Item("LogoOfSkinMenu", "스킨에 정의된 배경", {}, [&logos] { logos.LoadLogo({}); }).ChosenIf([&logos] {
                return !logos.List().contains(logos.Current());
            }),
            Listed(files),
        });
}
