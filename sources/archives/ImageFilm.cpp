#include "sources/archives/ImageFilm.h"

#include "platform/disc/IsoFolder.h"

#include <set>

namespace {

class TDirectory {
public:
    explicit TDirectory(ReadIsoSector read)
        : read(std::move(read))
    {
    }

    std::optional<TImageFilm> FindFilm() { return FindIn(RootOfIso(read), "/", 0); }

private:
    // In the order of the folders.
    std::optional<TImageFilm> FindIn(const IsoEntry& folder, const QString& path, int depth)
    {
        constexpr int deepest = 16;
        constexpr int mostFolders = 10'000;
        if (depth > deepest || seen.size() > mostFolders)
            return {};
        for (const IsoEntry& entry : EntriesOfIso(read, folder)) {
            if (!entry.IsFolder) {
                if (IsVCDVideoPath(path + entry.Name))
                    return TImageFilm { entry.Sector, entry.Size };
            } else if (seen.insert(entry.Sector).second) { // a damaged one may lead back up
                if (const auto found = FindIn(entry, path + entry.Name + '/', depth + 1))
                    return found;
            }
        }
        return {};
    }

    const ReadIsoSector read;
    std::set<int64_t> seen;
};

} // namespace

std::optional<TImageFilm> FindFilmInImage(IByteSource& image, const TSectorLayout& layout)
{
    return TDirectory([&](int64_t sector, std::span<std::byte> to) {
        return image.ReadAt(layout.Start + sector * layout.FrameSize, to) == to.size();
    }).FindFilm();
}
