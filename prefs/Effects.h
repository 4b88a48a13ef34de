// What the tables of pages name: what must follow the change of an option that nobody listens to, what rows need of
// other pages, and the lists of choices that depend on the machine.
#pragma once

#include "engine/builder/CodecCategories.h"
#include "prefs/PageRow.h"

namespace Rows {

void Rewire(TPlayer& player); // renderers and transforms
void Reopen(TPlayer& player); // the item, where it stands
void ChangeSoundDevice(TPlayer& player);
void ChangeSecondDevice(TPlayer& player);
void TellParts(TPlayer& player);  // those that read their options only when all were replaced
void Redress(TPlayer& player);    // the skin
void Rearrange(TPlayer& player);  // its panels
void Recolor(TPlayer& player);    // all its windows
void ApplySound(TPlayer& player); // volume and balance
void ChangeSpeedMode(TPlayer& player);
void StoreHistory(TPlayer& player);
void HoldEndings(TPlayer& player); // what ends the program holds for this run, and for no other
void FitIdleWindow(TPlayer& player);
void FitWindow(TPlayer& player);         // to a film whose size is about to change
void ForgetDisplayMode(TPlayer& player); // its number counts among another monitor's

bool HasVersionServer();
bool IsWayland(); // the desktop; the player itself is an X11 program there too

// What rows need. Empty: they have it. Else it says what is in their way.
QString PictureWork(TPlayer& player);
QString PictureEffects(TPlayer& player);
QString PostProcessing(TPlayer& player);
QString Resizing(TPlayer& player);
QString SoundEffects(TPlayer& player);
QString SoundConversion(TPlayer& player);
QString ChosenBackground(TPlayer& player);

TChoiceJob ButtonActions(TPlayer& player);
TChoiceJob WheelActions(TPlayer& player);
TChoiceJob Monitors(TPlayer& player);
TChoiceJob DisplayModes(TPlayer& player);
TChoiceJob PictureShapes(TPlayer& player);
TChoiceJob VideoRenderers(TPlayer& player);
TChoiceJob SoundOutputs(TPlayer& player);
TChoiceJob SecondOutputs(TPlayer& player);
TChoiceJob SpeechVoices(TPlayer& player);

constexpr int anyContainer = -1; // one that has no category

// The stored number `own` chooses the player's own filter, `machine` the machine's best for that category. The numbers
// behind that one count the person's own codecs for it.
TChoiceJob FiltersOf(TPlayer& player, int category, int own, int machine);
template <int category, int own, int machine> TChoiceJob Filters(TPlayer& player)
{
    return FiltersOf(player, category, own, machine);
}

} // namespace Rows
