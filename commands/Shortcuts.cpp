#include "commands/Shortcuts.h"

#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "core/settings/IniFile.h"
#include "platform/text/Files.h"

TShortcuts::TShortcuts(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
}

void TShortcuts::AddTaker(TTaker taker) { takers.push_back(std::move(taker)); }

static TShortCut WithOneSlash(TShortCut keys)
{
    return (keys & KeyBits) == SlashKey ? (keys & ~KeyBits) | NumSlashKey : keys;
}

bool TShortcuts::Press(TShortCut keys)
{
    if (!keys)
        return false;
    player.Menus->Root(); // the menus bring the takers
    if (std::ranges::any_of(takers, [&](const TTaker& takes) { return takes(keys); }))
        return true;
    const TMenuTree::TRow row = player.Menus->FindIf([&](const TMenuNode& each) {
        return WithOneSlash(ShortCutOfRow(each)) == WithOneSlash(keys) && each.IsEnabled();
    });
    const TShortCut held = keys & ~KeyBits;
    if (!row && held == WithShift && TypedKey() == '=') // many keyboards have it above a digit
        return Press(TextToShortCut(u"="));
    // French ones have "." above ";". Beside Ctrl or Alt, Shift is part of the shortcut.
    if (!row && held & WithShift && keys == (held | TextToShortCut(u";")) && TypedKey() == '.')
        return Press(TextToShortCut(u".") | (held == WithShift ? 0 : held));
    return row && ((row->IsOncePerPress && IsKeyHeld()) || player.Menus->Click(*row));
}

TShortCut TShortcuts::ShortCutOfRow(const TMenuNode& row)
{
    Load();
    if (const auto found = mapped.isEmpty() ? mapped.cend() : mapped.constFind(row.Name.toLower());
        found != mapped.cend())
        return *found;
    return row.Keys.isEmpty() ? 0 : TextToShortCut(row.Keys);
}

QString TShortcuts::KeysOf(const TMenuNode& row) { return ShortCutToText(ShortCutOfRow(row)); }

QString TShortcuts::KeysOf(const QString& rowName)
{
    const TMenuTree::TRow row = player.Menus->FindFixed(rowName);
    return row ? KeysOf(*row) : QString();
}

QStringList TShortcuts::RowsOfButton(const QString& button)
{
    Load();
    QStringList rows;
    for (const auto& [row, its] : buttons) {
        if (its == button)
            rows += row;
    }
    return rows;
}

QString TShortcuts::ButtonOf(const TMenuNode& row)
{
    Load();
    const auto found = std::ranges::find_if(
        buttons, [&](const auto& each) { return each.first.compare(row.Name, Qt::CaseInsensitive) == 0; });
    return found == buttons.end() ? QString() : found->second;
}

// ---- key maps -------------------------------------------------------------------------------------

void TShortcuts::Load()
{
    if (std::exchange(isLoaded, true))
        return;
    const TIniFile file(FindShipped("VTLKey.ini"));
    keyMaps.clear();
    for (const QString& section : file.ReadSections()) {
        if (section.size() > 1 && section.startsWith(u'*'))
            keyMaps += section.sliced(1);
    }
    buttons.clear();
    const QString remote = player.Options<TCommandOptions>().RemoteKeySection();
    for (const QString& row : file.ReadSection(remote)) {
        if (const QString button = file.ReadString(remote, row).trimmed(); !row.isEmpty() && !button.isEmpty())
            buttons.emplace_back(row, button);
    }
    mapped.clear();
    const QString section = player.Options<TCommandOptions>().KeySection();
    for (const QString& row : file.ReadSection(section)) {
        const QString text = file.ReadString(section, row).trimmed();
        // A Korean keyboard has its Hanja key where others have the right Ctrl.
        const bool isCtrlAlone = !text.compare(u"Ctrl", Qt::CaseInsensitive);
        if (!row.isEmpty())
            mapped[row.toLower()] = TextToShortCut(isCtrlAlone ? QStringLiteral("Hanja") : text);
    }
}

QStringList TShortcuts::KeyMaps()
{
    Load();
    return keyMaps;
}

QString TShortcuts::KeyMap() const
{
    const TCommandOptions& options = player.Options<TCommandOptions>();
    return options.HasUsualKeys() ? QString() : options.KeySection().sliced(1);
}

void TShortcuts::SelectKeyMap(const QString& name)
{
    player.Options<TCommandOptions>().CurrentKeyName.Set(name.isEmpty() ? QStringLiteral("VTLKey") : u'*' + name);
    ApplyKeyMap();
}

void TShortcuts::ApplyKeyMap()
{
    isLoaded = false;
    if (Changed)
        Changed();
}
