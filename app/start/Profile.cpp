#include "app/start/Profile.h"

#include "core/settings/TntRegistry.h"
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

void TProfile::SelectSettingsProfile(TTntRegistry& settings) const
{
    settings.SetIdentity(RegistryKey, IdentfyKey);
    const TSettingsKey identity = settings.OpenIdentity();
    const bool startsBasic = identity.ReadOptionBool("StartBasicConfig", false);
    settings.SelectProfile(startsBasic ? QString() : identity.ReadString("SelOptionName"));
}

void TProfile::WriteOptions(TTntRegistry& settings) const
{
    const TSettingsKey area = settings.OpenArea();
    for (const QStringView section : { QStringView(u"Option"), QStringView(u"DefOption") }) {
        const bool isProposal = section == u"DefOption";
        for (const QString& name : autorun.ReadSection(section)) {
            if (name.isEmpty() || (isProposal && area.ValueExists(name)))
                continue;
            const QString text = autorun.ReadString(section, name);
            if (const auto number = ParseInteger(text))
                area.WriteInteger(name, *number);
            else
                area.WriteString(name, text);
        }
    }
}

void TProfile::LoadAutorunUrls() const { LoadUrlOverrides(autorun); }

// Without an identity of its own this would be everybody's.
void TProfile::ForgetTemporary(TTntRegistry& settings) const
{
    if (isTemporary && !IdentfyKey.isEmpty())
        settings.Open(RegistryKey).DeleteKey(IdentfyKey);
}

bool TProfile::IsSingleInstance(TTntRegistry& settings)
{
    const TSettingsKey area = settings.OpenArea();
    return !area.GetValueNames().isEmpty() && area.ReadOptionBool("SingleInstance", true);
}
