// Whole sets of options.
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "engine/OptionPresets.h"
#include "menus/GeneralMenus.h"
#include "menus/SpecialRows.h"
#include "widgets/Captions.h"

constexpr TMessage restoreConfigMsg { "RestoreConfigMsg", "설정: %s" };

// Lists the base preset first and the stored ones after it, and marks the one in use. The rows are
// a snapshot, so the list has to be made anew to show a later change.
static TMenuNode::TRows Presets(TPlayer& player)
{
    constexpr int keyCount = 10;
    TMenuNode::TRows rows;
    const QString current = CurrentOptionPreset(*player.Settings);
    for (const QString& name : QStringList(BasePreset) + OptionPresetNames(*player.Settings)) {
        // `rows` is empty only in the first pass, which is the base preset; it gets a translated
        // title instead of its stored name.
        const QString title = rows.empty() ? Texts::ConfigDefaultName.Text() : name;
        const auto select = [&player, name, title] {
            const bool isSelected = player.Opening->SelectOptionPreset(name, true);
            player.Host->ShowMessage(isSelected ? restoreConfigMsg.With(title) : Texts::ErrorLoadConfigInfoMsg.Text());
        };
        const bool isCurrent = name.compare(current, Qt::CaseInsensitive) == 0;
        rows.push_back(DataItem({}, Literal(title), select).Chosen(isCurrent));
        // The size is read after the push, so the first ten rows get the digits 1 to 9 and then 0
        // (10 % 10). Later rows have no key.
        if (rows.size() <= keyCount)
            rows.back().Keys = "Ctrl+Alt+" + QString::number(rows.size() % keyCount);
    }
    return rows;
}

TMenuNode ConfigSelListMenu(TPlayer& player)
{
    // The menu is hidden while there are no stored presets, as the base preset alone leaves
    // nothing to choose.
    return Menu("ConfigSelListMenu", "설정 선택", { Listed([&player] { return Presets(player); }) })
        .VisibleIf([&player] { return !OptionPresetNames(*player.Settings).isEmpty(); });
}
