#include "skin/LevelKinds.h"

#include "core/texts/MessageTable.h"

namespace {

constexpr TMessage volumeHintStr { "VolumeHintStr", "Volume: %d%%" };
constexpr TMessage balanceHintStr { "BalanceHintStr", "Balance: %d%%" };

struct TRow {
    int First, Last; // kinds
    TLevelRange Range;
    const char16_t* Hint;
    double Add = 0, Divisor = 1; // from the value to the number in the hint
};

constexpr TRow rows[] = {
    { 4, 4, { 0, 2000 }, u"%.1n%%", 0, 10 },         // amplification
    { 5, 14, { -100, 100 }, u"%.1ndB", 0, 10 },      // equaliser bands
    { 15, 15, { 0, 10000 }, u"%.1n%%", 0, 7.5 },     // the renderer's brightness, contrast, hue, colour
    { 16, 16, { 0, 20000 }, u"%.1n%%", 0, 100 },     //
    { 17, 17, { -180, 180 }, u"%.1n%%", 180, 1.8 },  //
    { 18, 18, { 0, 20000 }, u"%.1n%%", 0, 100 },     //
    { 19, 19, { -256, 256 }, u"%.1n%%", 256, 2.56 }, // the player's own
    { 20, 20, { 0, 256 }, u"%.1n%%", 0, 1.28 },      //
    { 21, 21, { -180, 180 }, u"%.1n%%", 180, 1.8 },  //
    { 22, 22, { 0, 128 }, u"%.1n%%", 0, 0.64 },      //
    { 23, 23, { 10, 3000 }, u"%.1n%%", 0, 10 },      // speed
    { 24, 24, { 0, 100 }, u"Volume: %.0f%%" },       // lines of the sound card
    { 25, 25, { 0, 100 }, u"Wave Out: %.0f%%" },     //
    { 26, 26, { 0, 100 }, u"CD In: %.0f%%" },        //
    { 27, 27, { 0, 100 }, u"Aux In: %.0f%%" },       //
    { 28, 28, { 0, 100 }, u"Line In: %.0f%%" },      //
    { 29, 29, { 0, 100 }, u"Mic: %.0f%%" },          //
    { 30, 30, { 0, 100 }, u"Analog: %.0f%%" },       //
    { 31, 31, { 1, 400 }, u"%.1n%%", 0, 1.8 },       // the player's own gamma, then the renderer's
    { 32, 32, { 1, 500 }, u"%.0f" },                 //
};

const TRow* FindRow(int kind)
{
    for (const TRow& row : rows)
        if (row.First <= kind && kind <= row.Last)
            return &row;
    return nullptr;
}

} // namespace

TLevelRange LevelRange(int kind)
{
    const TRow* row = FindRow(kind);
    return row ? row->Range : TLevelRange();
}

QString LevelHint(int kind, int value)
{
    if (kind == VolumeLevel)
        return volumeHintStr.With(value);
    if (kind == BalanceLevel)
        return balanceHintStr.With(50 - value);
    const TRow* row = FindRow(kind);
    return row ? FillPlaceholders(row->Hint, { (value + row->Add) / row->Divisor }) : QString();
}
