// Who decodes a format first. Who chooses another than the player's own means it: that one gives way there.
#pragma once

#include "engine/Player.h"
#include "engine/builder/GraphOptions.h"
#include "prefs/Effects.h"

namespace Rows {

template <auto choice, class Group> void LetOthers(TPlayer& player, TOption<bool> Group::*ownIsFirst)
{
    if (player.Options<TGraphOptions>().*choice != 0)
        (player.Options<Group>().*ownIsFirst).Set(false);
}
template <auto choice, auto ownIsFirst> void Yield(TPlayer& player) { LetOthers<choice>(player, ownIsFirst); }

constexpr TPageRow Decoder(const char* name, const char* label, TChoiceJob (*lister)(TPlayer&), void (*yield)(TPlayer&))
{
    return Choice(name, label, lister).Then(yield).WhenReopened();
}

} // namespace Rows
