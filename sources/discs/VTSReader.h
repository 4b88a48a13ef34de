// sources/discs/VTSReader.h
// Plays a DVD's title set by its table, "VTS_01_0.IFO", without the disc's menus.
#pragma once

#include "demux/splitter/JoinedFilms.h"
#include "sources/readers/ByteSourceReader.h"

class TVTSReader : public TByteSourceReader, public IJoinedFilms {
public:
    Guid ClassId() const override;
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;
    std::vector<int64_t> FilmStarts() const override { return films; }

private:
    std::shared_ptr<IByteSource> Open(const QString& name) override;

    std::vector<int64_t> films; // fixed once it is open
};
