#include "prefs/own/ExtCodecForm.h"

#include "engine/Player.h"
#include "engine/builder/CodecCategories.h"

namespace {

// The order is that of TCodecCategory.
constexpr std::array<const char*, codecCategoryCount> categoryNames { "MPEG-1", "MPEG-2", "MP3", "MP1, MP2",
    "MPEG-2 Audio", "AC-3", "DTS", "MPEG-2 PS", "MPEG-1 System", "WAVE, MP4", "AAC", "Vorbis", "Xvid", "DivX 3",
    "MPEG-4", "DivX 5", "MPEG-2 TS", "Ogg", "LPCM", "MP3 Stream", "H.264", "VC-1", "AVC1" };

} // namespace

TExtCodecForm::TExtCodecForm(TPlayer& player, TPageRows rows)
    : TFilterListForm(player, rows, ExtCodecList(*player.Settings))
{
}

QString TExtCodecForm::About(const TUserFilter& filter) const
{
    QStringList names;
    for (int category = 0; category < codecCategoryCount; category++) {
        if (filter.Merit & 1 << category)
            names += categoryNames[size_t(category)];
    }
    return names.join(", ");
}

std::optional<TUserFilter> TExtCodecForm::Entry(TUserFilter filter) const
{
    filter.Merit = int(CodecCategoriesOf(filter.MediaTypes));
    return filter.Merit ? std::optional(filter) : std::nullopt;
}
