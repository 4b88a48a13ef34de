#include "engine/OptionPresets.h"

#include "core/settings/SettingsStore.h"
#include "engine/FileTypes.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "engine/Playback.h"
#include "platform/text/FileName.h"

#include <algorithm>

namespace {

template <class Fits> QString FirstPreset(TSettingsStore& settings, Fits fits)
{
    const TSettingsKey list = settings.OpenIdentity().Open("OptionList");
    for (const QString& name : OptionPresetNames(settings)) {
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

// The options that an open item doesn't follow without being built afresh.
QVariantList OptionsOfGraph(TSettingsStore& settings)
{
    QVariantList values;
    for (const QStringView name : { u"VideoRenderDevice", u"AudioOutDevice_1", u"DoubleSampling" }) {
        const TOptionRow* option = settings.Options().Find(name);
        values += option ? option->Value() : QVariant();
    }
    return values;
}

// The current set becomes a copy of one that all identities share. False: there is none of that name.
bool CopyTemplate(TSettingsStore& settings, const QString& name)
{
    const TSettingsKey templates = settings.OpenRoot().Open("OptionList");
    if (!templates.KeyExists(name))
        return false;
    const QString current = CurrentOptionPreset(settings);
    if (current == BasePreset)
        settings.OpenIdentity().DeleteKey("OptionArea");
    else
        settings.OpenIdentity().Open("OptionList").DeleteKey(current);
    CopyRegistryTree(templates.Open(name), settings.OpenArea());
    return true;
}

} // namespace

QStringList OptionPresetNames(TSettingsStore& settings)
{
    const TSettingsKey list = settings.OpenIdentity().Open("OptionList");
    std::vector<std::pair<int, QString>> ordered;
    for (const QString& name : list.GetKeyNames())
        ordered.emplace_back(list.Open(name).ReadOptionInteger({}, int(ordered.size())), name);
    std::ranges::stable_sort(ordered, {}, &std::pair<int, QString>::first);
    QStringList names;
    for (const auto& [order, name] : ordered)
        names += name;
    return names;
}

QString CurrentOptionPreset(TSettingsStore& settings)
{
    const QString area = settings.OpenArea().Path();
    const QString list = settings.OpenIdentity().Open("OptionList").Path() + '\\';
    return area.startsWith(list) ? area.sliced(list.size()) : QString(BasePreset);
}

QString PresetBeforeOpen(TSettingsStore& settings, const QString& fileName)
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

QString PresetAfterOpen(TSettingsStore& settings, const TNowPlaying& now, bool usesStoredSize)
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

// ---- changing over --------------------------------------------------------------------------------

bool TOpening::SelectOptionPreset(const QString& name, bool reopen)
{
    player.Playback->StoreLevels();
    const QVariantList before = OptionsOfGraph(settings);
    const bool isBase = name.isEmpty() || name == BasePreset;
    const TSettingsKey preset = settings.OpenIdentity().Open("OptionList").Open(name);
    const bool alwaysReopens = !isBase && preset.ReadOptionBool("__ReOpenOptionSelect", false);
    if (isBase || !preset.ReadOptionBool("__CopyThenSelect", false))
        settings.SelectProfile(name);
    else if (!CopyTemplate(settings, name))
        return false;
    profileBefore.clear();
    settings.OpenIdentity().WriteString("SelOptionName", CurrentOptionPreset(settings));
    ReloadSettings();
    player.Playback->ApplySound();
    if (reopen && player.Playback->Graph() && (alwaysReopens || OptionsOfGraph(settings) != before))
        ReopenMedia();
    return true;
}

// The first of several is remembered: what held before it comes back, also after a crash.
void TOpening::SelectPresetOfItem(const QString& name)
{
    const QString current = CurrentOptionPreset(settings);
    const QString first = profileBefore.isEmpty() ? current : profileBefore;
    if (name == current || !SelectOptionPreset(name, false))
        return;
    profileBefore = first;
    if (Presets.RestoreAutoConfig)
        settings.OpenIdentity().WriteString("SelOptionName", first);
}

void TOpening::RestoreOptions()
{
    const QString before = std::exchange(profileBefore, QString());
    if (!before.isEmpty() && Presets.RestoreAutoConfig && before != CurrentOptionPreset(settings))
        SelectOptionPreset(before, false);
}
