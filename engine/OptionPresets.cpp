#include "engine/OptionPresets.h"

#include "core/settings/TntRegistry.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "platform/text/FileName.h"

#include <algorithm>

namespace {

template <class Fits> QString FirstPreset(TTntRegistry& settings, Fits fits)
{
    const TSettingsKey list = settings.OpenIdentity().Open("OptionList");
    QStringList names = list.GetKeyNames();
    std::vector<std::pair<int, QString>> ordered;
    for (int i = 0; i < names.size(); i++)
        ordered.emplace_back(list.Open(names[i]).ReadOptionInteger({}, i), names[i]);
    std::stable_sort(ordered.begin(), ordered.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [order, name] : ordered) {
        const TSettingsKey preset = list.Open(name);
        if (preset.ReadOptionBool("__ConfigListSelected", true) && fits(preset))
            return name;
    }
    return {};
}

bool SizeFits(const TSettingsKey& preset, QSize size)
{
    const int width = preset.ReadOptionInteger("__AfterOptionWidth", 320);
    const int height = preset.ReadOptionInteger("__AfterOptionHeight", 240);
    const bool needsBoth = preset.ReadOptionInteger("__AfterOptionLogic", 0) == 1;
    const bool isSmaller = preset.ReadOptionInteger("__AfterOptionCondi", 0) == 1;
    const bool wide = (size.width() <= width) == isSmaller;
    const bool high = (size.height() <= height) == isSmaller;
    return needsBoth ? wide && high : wide || high;
}

} // namespace

QString PresetBeforeOpen(TTntRegistry& settings, const QString& fileName)
{
    const QString extension = ExtensionOfFile(fileName);
    return FirstPreset(settings, [&](const TSettingsKey& preset) {
        if (!preset.ReadOptionBool("__BeforeOptionRestore", false))
            return false;
        const QStringList patterns = SplitNames(preset.ReadOptionString("__BeforeOptionString", {}));
        return std::any_of(patterns.begin(), patterns.end(), [&](const QString& pattern) {
            return pattern.startsWith(u'.') ? pattern.compare(extension, Qt::CaseInsensitive) == 0
                                            : fileName.contains(pattern, Qt::CaseInsensitive);
        });
    });
}

QString PresetAfterOpen(TTntRegistry& settings, const TNowPlaying& now, bool usesStoredSize)
{
    return FirstPreset(settings, [&](const TSettingsKey& preset) {
        if (preset.ReadOptionBool("__AfterOptionRestore", false)
            && SizeFits(preset, usesStoredSize ? now.PictureSize : now.ShownSize))
            return true;
        if (preset.ReadOptionBool("__AfterOptionUseFCC", false)) {
            const QStringList codecs = SplitNames(preset.ReadOptionString("__AfterOptionFCCStr", {}));
            if (std::any_of(codecs.begin(), codecs.end(),
                    [&](const QString& codec) { return now.VideoFourCC.contains(codec, Qt::CaseInsensitive); }))
                return true;
        }
        return preset.ReadOptionBool("__AfterOptionUseFPS", false)
            && now.FrameRate >= preset.ReadOptionInteger("__AfterOptionFPSStr", 40);
    });
}
