// engine/builder/PlugInSources.h
// Sources that other people's modules bring along. The room of the plug-ins registers them as built-in filters
// (filterbase/BuiltInFilters.h), which answer null while there is no such module.
#pragma once

#include "engine/builder/Sources.h"

inline constexpr Guid CLSID_WinampInSource = "{6C0A1D2E-93B7-4F0B-9A41-5D7E20C3B8F6}"_guid; // decodes by itself
inline constexpr Guid CLSID_PlugInReader = "{E1B54C08-2F6D-4C1E-8B7A-0D93A6F4C215}"_guid;   // serves a file's bytes

// The title that a module gives to what it serves.
class IPlugInReader {
public:
    virtual ~IPlugInReader() = default;
    virtual QString Title() const = 0; // empty: none
};

// A module plays by itself, and hands over what is to be heard and seen.
class IPlugInPlayer {
public:
    virtual ~IPlugInPlayer() = default;
    virtual QString PlugInName() const = 0;
    virtual QString Title() const = 0;                   // of the item; empty: it doesn't say
    virtual std::shared_ptr<Filter> PictureSource() = 0; // null: it has drawn nothing yet
};

// An item that a module plays. After its end it begins anew when it is opened again, not by a seek.
bool IsPlayedByPlugIn(const FilterGraph& graph);

// The first module that serves the file. It joins the graph under the title that the module gives it.
TSource TryPlugInReader(FilterGraph& graph, TCustomGraphBuilder& builder, const QString& fileName);
