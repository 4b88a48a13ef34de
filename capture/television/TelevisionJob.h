// Opens devices, which are no files: "//VTL-WDM" and its kin.
#pragma once

#include <QString>

#include <memory>

class FilterGraph;
class OutputPin;
struct TOpenJob;

namespace Devices {
constexpr QLatin1StringView Chosen("//VTL-WDM"); // in the set-up form, just before
constexpr QLatin1StringView Last("//VTL-BaseWDM");
constexpr QLatin1StringView Analog("//VTL-AnalogWDM");
constexpr QLatin1StringView Digital("//VTL-HDTVWDM");

inline bool IsDevice(const QString& name)
{
    return name == Chosen || name == Last || name == Analog || name == Digital;
}
} // namespace Devices

std::shared_ptr<TOpenJob> MakeTelevisionJob(const QString& name); // null: it names no device

std::shared_ptr<TOpenJob> MakeClientJob(std::shared_ptr<FilterGraph> graph, const std::vector<OutputPin*>& pins);
