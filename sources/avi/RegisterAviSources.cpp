#include "sources/OwnSources.h"

void RegisterAviSources() { }
