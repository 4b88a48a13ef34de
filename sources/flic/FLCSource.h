// FLI and FLC animations as pictures of 32 bits.
#pragma once

#include "sources/FilePin.h"

class TFLCSource : public TFilePinSource {
public:
    TFLCSource();
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;
};
