/*
 * Loads the filters of one folder, keeps their settings in the player's store and puts the chain
 * in front of the renderers while it has work. Nearly every change ends in Join, which decides
 * whether the chain is connected and has the picture drawn again. The streaming thread reads the
 * same chain, so its list and the filters' values are changed under its Lock. The folder member
 * remembers what is loaded; when it differs from the option, Filters loads anew.
 */
#include "plugins/pictures/DScalerPlugIns.h"

#include "core/AppPaths.h"
#include "core/settings/IniFile.h"
#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/PlugInModule.h"
#include "platform/threads/Post.h"
#include "video/VideoOptions.h"

#include <set>

namespace {

constexpr int textType = 5;

// Without both names a setting is neither read from the store nor written to it.
bool IsKept(const VTLFilterSetting& setting) { return setting.iniSection && setting.iniEntry; }

// What the filter's maker has put beside it.
QVariant ShippedValue(const QString& folder, const VTLFilterSetting& setting)
{
    const TIniFile file(folder + "/DScaler.ini");
    const QString section = setting.iniSection, entry = setting.iniEntry;
    // An invalid value means that nothing was shipped, which is not the same as an empty text.
    return file.ValueExists(section, entry) ? file.ReadString(section, entry) : QVariant();
}

bool IsAllowed(const VTLFilterSetting& setting, int value)
{
    // A maximum that isn't above the minimum sets no upper limit: with 0 and 0, 7 is allowed and
    // -1 isn't. With 0 and 255, 300 isn't.
    return value >= setting.minimum && (value <= setting.maximum || setting.maximum <= setting.minimum);
}

// A module may stay loaded, and looks at its texts even while it starts anew. So they stay until the program ends.
intptr_t AddressOf(const QString& text)
{
    // A set never moves its elements, so earlier addresses hold while texts are added, and equal
    // texts share one.
    static auto& texts = *new std::set<QByteArray>;
    return reinterpret_cast<intptr_t>(texts.insert(text.toUtf8()).first->constData());
}

} // namespace

TDScalerPlugIns::TDScalerPlugIns(TPlayer& player)
    : player(player)
    , options(player.Options<TVideoOptions>())
    , chain(std::make_shared<TDScalerChain>())
{
    player.Options<TVideoOptions>().OnChange(this, [this](const TOptionRow& row) {
        if (&row == &options.UseDScalerFilter || &row == &options.DScalerFilterPath)
            Join();
    });
    Post(this, [this] { Join(); }); // when the main window stands
}

TDScalerPlugIns::~TDScalerPlugIns()
{
    // Disconnected before the filters go. A thread that still holds the chain then finds it empty
    // and leaves the picture alone.
    player.Renderers->PicturePlugIns->Set(TPicturePlugIns::InChain, {});
    UnloadDScalerPlugins();
}

void TDScalerPlugIns::Join()
{
    // Filters() is called for its effect: it loads the folder, but only if the option is on.
    const bool wasOn = std::exchange(isOn, options.UseDScalerFilter && (Filters(), chain->HasWork()));
    // While the chain was off, pictures passed it by. Those the filters still hold don't precede
    // the next one.
    if (isOn && !wasOn) {
        const std::lock_guard hold(chain->Lock);
        for (const auto& filter : chain->Filters)
            filter->Forget();
    }
    // The function holds its own share of the chain, which therefore outlives this object if a
    // picture is still under way.
    player.Renderers->PicturePlugIns->Set(TPicturePlugIns::InChain,
        isOn ? [chain = chain](TPlanarImage& picture, bool isFirst) { chain->RunDScalerPlugins(picture, isFirst); }
             : TPicturePlugIns::TRun());
    if (TVideoTransform* transform = GetVideoTransform(player))
        transform->RedrawFrame();
}

// ---- the folder -----------------------------------------------------------------------------------

const std::vector<std::unique_ptr<TDScalerFilter>>& TDScalerPlugIns::Filters()
{
    if (const QString wanted = ExpandAppRelativePath(options.DScalerFilterPath); wanted != folder)
        LoadDScalerPlugins(wanted);
    return chain->Filters;
}

void TDScalerPlugIns::LoadAgain()
{
    // Unloading clears the folder name, and that makes the next Filters() load again.
    UnloadDScalerPlugins();
    Join();
}

void TDScalerPlugIns::LoadDScalerPlugins(const QString& newFolder)
{
    UnloadDScalerPlugins();
    // Set before loading, since ReadSetting looks for the shipped values in this folder while Load
    // runs.
    folder = newFolder;
    // Gathered without the lock, so pictures needn't wait while modules load and start.
    std::vector<std::unique_ptr<TDScalerFilter>> found;
    for (const bool isDeinterlacer : { false, true }) {
        for (const QString& fileName : FindPlugIns(folder, isDeinterlacer ? u"DI_" : u"FLT_")) {
            auto filter = TDScalerFilter::Load(
                fileName, isDeinterlacer, [this](VTLFilterSetting& setting) { ReadSetting(setting); });
            if (!filter)
                continue;
            // Stored under the filter's name, so two filters of one name share the entry.
            filter->Enabled = Key().ReadBool(filter->Name);
            found.push_back(std::move(filter));
        }
    }
    const std::lock_guard hold(chain->Lock);
    chain->Filters = std::move(found);
}

void TDScalerPlugIns::UnloadDScalerPlugins()
{
    std::vector<std::unique_ptr<TDScalerFilter>> ended;
    {
        const std::lock_guard hold(chain->Lock);
        // Only the exchange needs the lock. The filters end after it, last loaded first, and
        // references to them or their settings are invalid from then on.
        ended.swap(chain->Filters);
    }
    while (!ended.empty())
        ended.pop_back();
    folder.clear();
}

TSettingsKey TDScalerPlugIns::Key() const { return player.Settings->OpenIdentity().Open("DScaler"); }

void TDScalerPlugIns::Enable(TDScalerFilter& filter, bool enable)
{
    {
        const std::lock_guard hold(chain->Lock);
        filter.Enabled = enable;
        // In the same hold as the switch, so the first picture after it starts a new series.
        filter.Forget();
    }
    Key().WriteBool(filter.Name, enable);
    Join();
}

// ---- settings -------------------------------------------------------------------------------------

void TDScalerPlugIns::ReadSetting(VTLFilterSetting& setting)
{
    if (!setting.value || !IsKept(setting))
        return;
    const QVariant stored =
        Key().Open(setting.iniSection).ReadOptionValue(setting.iniEntry, ShippedValue(folder, setting));
    bool isNumber = false;
    const int number = stored.toInt(&isNumber);
    // A text setting holds the address of its text as a number. Otherwise, something that is no
    // number or lies out of range gives way to the default: 50 does where 0 to 10 is allowed.
    if (setting.type == textType)
        *setting.value = stored.isValid() ? AddressOf(stored.toString()) : setting.defaultValue;
    else
        *setting.value = isNumber && IsAllowed(setting, number) ? number : setting.defaultValue;
    setting.lastSavedValue = *setting.value;
}

void TDScalerPlugIns::Set(VTLFilterSetting& setting, intptr_t value)
{
    {
        const std::lock_guard hold(chain->Lock);
        // Called before the value is written, so the filter can still see the old one. The lock
        // keeps pictures out meanwhile.
        if (setting.changed)
            CallPlugIn([&] { setting.changed(value); });
        if (setting.value)
            *setting.value = value;
    }
    Join(); // a picture that stands still is filtered again
}

void TDScalerPlugIns::Change(VTLFilterSetting& setting, int value)
{
    Set(setting, value);
    if (IsKept(setting))
        Key().Open(setting.iniSection).WriteInteger(setting.iniEntry, value);
}

void TDScalerPlugIns::Change(VTLFilterSetting& setting, const QString& text)
{
    // AddressOf keeps its own copy, so the caller's text may go.
    Set(setting, AddressOf(text));
    if (IsKept(setting))
        Key().Open(setting.iniSection).WriteString(setting.iniEntry, text);
}

void TDScalerPlugIns::ChangeToDefault(VTLFilterSetting& setting)
{
    // The default of a text is an address too. Either kind goes through Change, so the default is
    // stored like a chosen value instead of the entry being erased.
    if (setting.type == textType)
        Change(setting, QString::fromUtf8(reinterpret_cast<const char*>(setting.defaultValue)));
    else
        Change(setting, int(setting.defaultValue));
}
