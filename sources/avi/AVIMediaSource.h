// AVI files in any state: without an index, cut short, damaged, still being written, or several that make one film.
// The parser does all that (demux/avi/AviParser.h); this joins the files.
#pragma once

#include "demux/splitter/MultiSplitter.h"

class TAVIMediaSource : public TMultiSplitter {
public:
    explicit TAVIMediaSource(const TFilterContext& context);
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;

private:
    const QStringList joinedParts;
};
