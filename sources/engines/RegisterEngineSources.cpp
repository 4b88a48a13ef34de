#include "sources/OwnSources.h"

void RegisterEngineSources() { }
