// vantorel/filters.h
// What a module of filters is written with. It is a shared library over the player's own graph, so it is compiled
// against the player's source and Qt, and links against nothing:
//
//     c++ -std=c++20 -shared -fPIC -fvisibility=hidden -I PLAYER -I PLAYER/plugins/include
//         `pkg-config --cflags Qt6Widgets` -o filter_invert.so filter_invert.cpp
//
// A person registers it in the window of filters, or names it in the preferences as a filter or codec of his own.
// From the first filter that it makes it stays loaded until the program ends.
#pragma once

#include "audio/visual/WMPEffects.h"     // for one that draws music,
#include "filterbase/pictures/Pixels.h" // and what it draws into
#include "platform/graph/FilterTable.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "platform/graph/TransformFilter.h"
#include "vantorel/plugins.h"
#include "widgets/PropertyPage.h" // for a filter with settings

// Stands once in each module and says which classes it was compiled against. The player refuses others.
#define VTL_FILTER_MODULE                                                                                              \
    extern "C" VTL_EXPORT uint32_t VTLFilterVersion(void) { return filterInterfaceVersion; }

extern "C" {

// Registers all filters of the module in an empty table. It may be called often, and does nothing else.
VTL_EXPORT Result DllRegisterServer(FilterTable& table);

// Takes them out of the table again, and forgets what the module has stored elsewhere. May be missing: the player then
// asks before it forgets them by itself.
VTL_EXPORT Result DllUnregisterServer(FilterTable& table);

// A gen_*.so may serve a file with a filter that has it open and joins the graph. 0: it does. `name` is its title, from
// malloc, or null. It is asked about every file, on any thread.
VTL_EXPORT int32_t GetIBaseFilter(
    const char16_t* file, FilterGraph* graph, std::shared_ptr<Filter>* filter, char16_t** name);
}
