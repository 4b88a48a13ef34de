#include "sources/OwnSources.h"

void RegisterArchiveReaders() { }
