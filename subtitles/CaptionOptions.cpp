/*
 * Turns the stored caption options into what the drawing code needs. Slots 1 and 2 can borrow the
 * option set of slot 0, and StyleSetOfSlot decides that for both the look and the place. A
 * borrowed set brings everything but its position, so that the tracks don't land on each other.
 */
#include "subtitles/CaptionOptions.h"

#include "core/texts/CharacterSets.h"
#include "subtitles/SubtitleTrack.h"

// The character sets in the order in which a person chooses among them.
constexpr int characterSets[] = { 129, 0, 1, 2, 128, 134, 136, 255, 130, 177, 178, 161, 162, 163, 222, 238, 204, 77,
    186 };

QByteArray TCaptionSlotOptions::CodePage() const
{
    // Charset holds a place in the table above, not a character set: 0 stands for 129. Places
    // outside 0 to 18 count as no choice, and so does 2.
    const int chosen = Charset;
    const bool isNone = chosen == SystemLanguage || chosen < 0 || chosen >= std::ssize(characterSets);
    return isNone ? QByteArray() : CharsetToCodePage(characterSets[chosen]);
}

bool TCaptionOptions::IsScriptName(const QString& fileName) const
{
    return UseExternalExt && IsSubtitleExtension(ExternalExtStr, fileName);
}

TCaptionSlotOptions& SlotOptions(TSettingsStore& settings, int slot)
{
    // Slot 0 has no suffix and slot 1 has "_1", so each slot's options are stored under names of
    // their own.
    return settings.Options().Get<TCaptionSlotOptions>(slot == 0 ? QString() : u'_' + QString::number(slot));
}

int StyleSetOfSlot(TSettingsStore& settings, int slot)
{
    const auto& all = settings.Options().Get<TCaptionOptions>();
    // Slot 3 isn't named here, so messages keep their own set.
    return (slot == 1 && all.SecDefault) || (slot == 2 && all.ThrDefault) ? 0 : slot;
}

int GetSubtitleSlotPosition(TSettingsStore& settings, int slot)
{
    if (StyleSetOfSlot(settings, slot) == slot)
        return SlotOptions(settings, slot).Pos;
    // Only slots 1 and 2 with a borrowed set get here.
    return slot == 1 ? TCaptionLook::Top : TCaptionLook::Middle;
}

TCaptionLook LookOfSlot(TSettingsStore& settings, int slot)
{
    const auto& all = settings.Options().Get<TCaptionOptions>();
    const TCaptionSlotOptions& set = SlotOptions(settings, StyleSetOfSlot(settings, slot));
    // This size is used as it is when LineNum is above 0. With 0, the size for messages is read,
    // and this is its default.
    const int standardSize = TCaptionLook().FontSize;
    // Stored colours are signed; the mask keeps the low 24 bits, so -1 becomes 0xFFFFFF.
    const auto color = [](int stored) { return uint32_t(stored) & 0xFFFFFF; };
    // Oversampling is 1 without Blur, 2 with it, and 3 if MoreBlur is on as well. Position is
    // asked for by slot rather than taken from the set, which may be that of slot 0.
    return {
        .FontName = set.FontNameMain,
        .SubFontName = set.FontNameSub,
        .LineNum = set.LineNum,
        .FontSize =
            set.LineNum > 0 ? standardSize : settings.OpenArea().ReadOptionInteger("MessageFontSize", standardSize),
        .Bold = set.Bold,
        .Italic = set.Italian,
        .Underline = set.Underline,
        .ScaleX = set.ScaleX,
        .ScaleY = set.ScaleY,
        .ChWidth = set.ChWidth,
        .ChHeight = set.ChHeight,
        .UseStyles = set.HTML,
        .PrimColor = color(set.PrimColor),
        .OutlineColor = color(set.OutlineColor),
        .ShadowColor = color(set.ShadowColor),
        .BakColor = color(set.BakColor),
        .PrimTrans = set.PrimTrans,
        .OutlineTrans = set.OutlineTrans,
        .ShadowTrans = set.ShadowTrans,
        .BakTrans = set.BakTrans,
        .Outline = set.Outline,
        .Shadow = set.Shadow,
        .Bkgnd = set.Bkgnd,
        .OutlineDepth = set.OutlineDepth,
        .ShadowDepth = set.ShadowDepth,
        .Rotate = set.Rotate,
        .UseRasterizer = all.RenderMode == 1,
        .Oversampling = all.Blur ? 2 + all.MoreBlur : 1,
        .BoldOutline = set.BoldOutline,
        .AdvOutline = set.AdvOutline,
        .Align = set.Align,
        .Vertical = set.Vert,
        .TagIgnore = set.TagIgnore,
        .BreakWord = set.BreakWord,
        .ParaAlign = set.ParaAlign,
        .AutoParaAlign = set.AutoParaAlign,
        .OneTwoLine = set.OneTwoLine,
        .Position = GetSubtitleSlotPosition(settings, slot),
        .ScreenPos = set.ScreenPos,
        .Percent = set.Percent,
        .TBPixel = set.TBPixel,
        .LRPercent = set.LRPercent,
        .LRPixel = set.LRPixel,
        .LimitFrame = set.LimitFrame,
        .IdxSubPos = set.IdxSubPos || slot > 0, // or they would cover those of slot 0
    };
}
