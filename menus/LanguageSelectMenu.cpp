#include "commands/MenuTree.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"
#include "widgets/Captions.h"
#include "widgets/Translator.h"

// The row's caption is said in the language that it has chosen.
static TMenuNode Choice(TPlayer& player, TMenuNode row, const QString& language)
{
    row.Click = [&player, row, language] {
        player.Translator->ChooseLanguage(language);
        player.Host->ShowMessage(WithoutAccessMarks(CaptionOf(row)));
    };
    return std::move(row).ChosenIf(
        [&player, language] { return player.Translator->Chosen().compare(language, Qt::CaseInsensitive) == 0; });
}

TMenuNode LanguageSelectMenu(TPlayer& player)
{
    const auto files = std::make_shared<QStringList>();
    const auto fileRows = [&player, files] {
        TMenuNode::TRows rows;
        for (const QString& name : *files) {
            const QString language = name.left(name.lastIndexOf(u'.'));
            rows.push_back(Choice(player, DataItem({}, Literal(language), {}), name));
        }
        return rows;
    };
    const auto reload = [&player] {
        player.Translator->ChooseLanguage(player.Translator->Chosen());
        player.Host->ShowMessage(player.Menus->Caption("LanguageReloadMenu"));
    };
    return Menu("LanguageSelectMenu", "언어 (Language)",
        {
            Choice(player, Item("LanguageAutoMenu", "자동 설정", {}, {}), TTranslator::Automatic),
            Choice(player, Item("LanguageBuiltInMenu", "내장 (한국어)", {}, {}), TTranslator::BuiltIn),
            Sought(player, "LanguageSelectMenu", files, [] { return TTranslator::LanguageList; }).ForPerson(false),
            Listed(fileRows).OnlyShown(),
            Line(),
            Item("LanguageReloadMenu", "언어 다시 읽기", {}, reload),
            WebItem("N494", "언어 파일 얻기", [] { return Texts::AutoUpdateHomeUrl.Text() + "languages/"; }),
        });
}
