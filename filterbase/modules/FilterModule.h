// Files with filters that others have written. vantorel/filters.h, with the plug-ins, tells how.
//
// What fails is noted for the preferences (PlugInProblems). A module that has made a filter stays loaded until the
// program ends: nobody can know how long something of it lives.
#pragma once

#include "filterbase/PlugInModule.h"
#include "platform/graph/FilterTable.h"

// Whether a module was compiled against the classes that this program has. Nothing else of it may be called before.
bool HasFilterInterface(const TCodecModule& module, const QString& fileName);

// What the module says that it holds. The rows outlast it; they load it again to make a filter.
Result ReadFilterModule(const QString& fileName, std::vector<RegisteredFilter>& filters);

// Lets the module take its filters out of `filters` again.
Result ClearFilterModule(const QString& fileName, std::vector<RegisteredFilter>& filters);

// Null: it doesn't hold that class, or can't make it now. The module is loaded where it isn't yet.
std::shared_ptr<Filter> CreateFromDll(const QString& fileName, const Guid& classId);

QString FindFilterModulePath(const Guid& classId); // empty: the program holds it
