#include "codecs/OwnDecoders.h"

void RegisterAudioDecoder() { }
