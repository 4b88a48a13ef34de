#include "codecs/OwnDecoders.h"

void RegisterCaptionRenderer() { }
