// Sources that other people's modules bring along. The room of the plug-ins fills in what stands here.
#pragma once

#include "engine/builder/Sources.h"

// A module plays by itself, and hands over what is to be heard and seen. It is a built-in filter
// (filterbase/BuiltInFilters.h), which isn't there while no module is.
inline constexpr Guid CLSID_PlugInSoundSource = "{6C0A1D2E-93B7-4F0B-9A41-5D7E20C3B8F6}"_guid;
class IPlugInPlayer {
public:
    virtual ~IPlugInPlayer() = default;
    virtual QString PlugInName() const = 0;
    virtual QString Title() const = 0;                   // of the item; empty: it doesn't say
    virtual std::shared_ptr<Filter> PictureSource() = 0; // null: it has drawn nothing yet
};

// An item that a module plays. After its end it begins anew when it is opened again, not by a seek.
bool IsPlayedByPlugIn(const FilterGraph& graph);

// A module has a file open, and lets others read it.
struct TServedFile {
    std::shared_ptr<Filter> Source; // null: none does
    QString Title;                  // empty: it doesn't say
};
using TServeFile =
    std::function<TServedFile(const QString& fileName, FilterGraph& graph, const TFilterContext& context)>;
extern std::atomic<std::shared_ptr<const TServeFile>> ServeFile; // for jobs; null: there is nobody to ask

// The file's source joins the graph under the title that the module gives it.
TSource TryServedFile(FilterGraph& graph, TCustomGraphBuilder& builder, const QString& fileName);
