#include "app/start/Profile.h"

#include "core/settings/SettingsStore.h"
#include "core/texts/MessageTable.h"
#include "core/texts/TextRoutines.h"
#include "platform/text/Files.h"

constexpr QStringView product = u"Vantorel";

TProfile::TProfile()
    : autorun(FindShipped("Autorun.inf"), true)
{
    RegistryKey = autorun.ReadString(product, u"RegistryKey", RegistryKey);
    IdentfyKey = autorun.ReadString(product, u"IdentfyKey", IdentfyKey);
    InsertNextMsg = autorun.ReadString(product, u"InsertNextMsg");
    isTemporary = autorun.ReadBool(product, u"TempRegistry", false);
}

void TProfile::SelectSettingsProfile(TSettingsStore& settings) const
{
    settings.SetIdentity(RegistryKey, IdentfyKey);
    const TSettingsKey identity = settings.OpenIdentity();
    const bool startsBasic = identity.ReadOptionBool("StartBasicConfig", false);
    settings.SelectProfile(startsBasic ? QString() : identity.ReadString("SelOptionName"));
}

static QVariantHash ValuesOf(const TIniFile& file, QStringView section)
{
    QVariantHash values;
    for (const QString& name : file.ReadSection(section)) {
        const QString text = file.ReadString(section, name);
        if (const auto number = ParseInteger(text); !name.isEmpty())
            values[name] = number ? QVariant(*number) : QVariant(text);
    }
    return values;
}

void TProfile::WriteOptions(TSettingsStore& settings) const
{
    const TSettingsKey area = settings.OpenArea();
    const QVariantHash forced = ValuesOf(autorun, u"Option"), all = Proposals();
    for (auto value = all.begin(); value != all.end(); ++value) {
        if (forced.contains(value.key()) || !area.ValueExists(value.key()))
            area.WriteValue(value.key(), *value);
    }
}

QVariantHash TProfile::Proposals() const
{
    QVariantHash values = ValuesOf(autorun, u"DefOption");
    values.insert(ValuesOf(autorun, u"Option"));
    return values;
}

void TProfile::LoadAutorunUrls() const { LoadUrlOverrides(autorun); }

// Without an identity of its own this would be everybody's.
void TProfile::ForgetTemporary(TSettingsStore& settings) const
{
    if (isTemporary && !IdentfyKey.isEmpty())
        settings.Open(RegistryKey).DeleteKey(IdentfyKey);
}

bool TProfile::IsSingleInstance(TSettingsStore& settings)
{
    const TSettingsKey area = settings.OpenArea();
    return !area.GetValueNames().isEmpty() && area.ReadOptionBool("SingleInstance", true);
}
