#include "engine/builder/OwnFilters.h"

#include "engine/builder/NullTextRenderer.h"
#include "filterbase/BuiltInFilters.h"

void RegisterOwnFilters() { RegisterBuiltInFilter<TNullTextRenderer>(CLSID_NullTextRenderer); }
