// The functions that plug-ins get from the player. Any thread may call them.
#pragma once

#include <vantorel/plugins.h>

int WinampUncompress(void* to, uint32_t* bytes, const void* from, uint32_t fromBytes);
int WinampHttpRetrieveFile(VTLWindow parent, const char* url, const char* file, const char* title);
const VTLSoundData* WinampGetSAData();
void WinampSetSARequest(int want);

// A visualisation that runs fills it.
VTLSoundData& SharedSoundData();
