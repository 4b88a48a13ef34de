// One file inside a disc image.
#pragma once

#include "sources/archives/FileSection.h"

#include <QString>

// How the sectors of a disc lie in the image: plain ones of 2,048 bytes, or raw ones with headers around them.
struct TSectorLayout {
    int64_t Start = 0; // of the first sector's data
    int FrameSize = 2048;
};
std::optional<TSectorLayout> FindSectors(IByteSource& image); // none: it holds no file system of discs

class TISOStream : public IByteSource {
public:
    TISOStream(std::shared_ptr<IByteSource> image, const TSectorLayout& layout, int64_t firstSector, int64_t size);

    int64_t Size() override { return size; }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override;
    TSupply Supply() override { return TSupply::OnDisk; }
    void Interrupt(bool interrupted) override { image->Interrupt(interrupted); }

private:
    const std::shared_ptr<IByteSource> image;
    const TSectorLayout layout;
    const int64_t firstSector, size;
};

// A film by its place or its name: "/MPEGAV/AVSEQ01.DAT", "/holiday.avi".
bool IsVCDVideoPath(const QString& path);
