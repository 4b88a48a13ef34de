// Registers what this room decodes and shows (filterbase/BuiltInFilters.h).
#pragma once

void RegisterVideoDecoder();
void RegisterAudioDecoder();
void RegisterCaptionRenderer();
