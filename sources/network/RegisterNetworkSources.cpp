#include "sources/OwnSources.h"

void RegisterNetworkSources() { }
