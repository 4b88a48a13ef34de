/*
 * Copies categories and filters out of the machine's table into lists that can be shown, and
 * converts merits to and from hexadecimal text. Because the fields are copied, a list stays as it
 * was when the table changes later.
 */
#include "engine/builder/registered/FilterEnum.h"

#include "audio/visual/WMPEffects.h"
#include "core/texts/MessageTable.h"
#include "engine/builder/UserFilters.h"

#include <QCoreApplication>

namespace {

constexpr struct {
    Guid Category;
    TMessage Name;
} categoryNames[] = {
    { CLSID_LegacyAmFilterCategory, { "FilterCategoryMsg", "필터" } },
    { CLSID_AudioRendererCategory, { "AudioRendererCategoryMsg", "소리 렌더러" } },
    { CLSID_VideoCompressorCategory, { "VideoCompressorCategoryMsg", "영상 압축" } },
    { CLSID_AudioCompressorCategory, { "AudioCompressorCategoryMsg", "소리 압축" } },
    { CLSID_VisualEffectCategory, { "VisualEffectCategoryMsg", "시각화 효과" } },
};

QString NameOf(const Guid& category)
{
    for (const auto& known : categoryNames) {
        if (known.Category == category)
            return known.Name;
    }
    // A category that is not in the table above still gets a readable entry, its Guid as text.
    return GuidText(category);
}

} // namespace

TCategoriesEnum::TCategoriesEnum()
{
    for (const Guid& category : FilterTable::Machine().Categories()) {
        // Rows without a category would otherwise show up under a zero Guid.
        if (category != Guid {})
            items.push_back({ NameOf(category), category });
    }
}

TFilterEnum::TFilterEnum(const TCategoryItem& category)
{
    for (const RegisteredFilter* row : FilterTable::Machine().InCategory(category.CLSID)) {
        const bool isBuiltIn = row->fileName.isEmpty();
        items.push_back(
            { DisplayNameOf(*row), row->name, isBuiltIn ? QCoreApplication::applicationFilePath() : row->fileName,
                row->classId, row->merit, row->version, isBuiltIn });
    }
}

QString MeritToHex(uint32_t merit) { return QStringLiteral("%1").arg(merit, 8, 16, QChar('0')).toUpper(); }

uint32_t HexToInt(QStringView text)
{
    uint32_t number = 0;
    // Each digit moves the earlier ones up by four bits: "1G2" gives 1, 16, then 258. Beyond eight
    // digits the first ones drop out of the 32 bits.
    for (const QChar& digit : text)
        number = number * 16 + QStringView(&digit, 1).toUInt(nullptr, 16);
    return number;
}
