#include "codecs/OwnDecoders.h"

void RegisterVideoDecoder() { }
