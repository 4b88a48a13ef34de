#pragma once

#include "platform/graph/Result.h"

#include <dvdread/dvd_reader.h>

constexpr Result VFW_E_COPYPROT_FAILED = Code(0x8004027D); // as published

// Whether a title set's films are encrypted, and nothing on this machine decrypts them. It reads a few sectors.
bool IsEncrypted(dvd_reader_t* disc, int titleSet);
