// Where the chunks of an AVI file are.
#pragma once

#include "demux/avi/AviHeaders.h"

// Fills in the streams' Entries. Throws EHandOver where no index covers the whole film.
void AviReadIndex(TByteReader& file, TAviHeaders& headers);

// The same as far as the indexes go, be it nowhere. False: there may be chunks that they don't list.
bool AviReadPartOfIndex(TByteReader& file, TAviHeaders& headers);
