#include "sources/archives/ImageFiles.h"

#include "platform/disc/IsoFolder.h"

#include <functional>
#include <set>

namespace {

class TWalk {
public:
    using TVisit = std::function<bool(TImageFile file)>; // true: that was enough

    TWalk(IByteSource& image, const TSectorLayout& layout, TVisit visit)
        : read([&image, layout](int64_t sector, std::span<std::byte> to) {
            return image.ReadAt(layout.Start + sector * layout.FrameSize, to) == to.size();
        })
        , visit(std::move(visit))
    {
    }

    void FromRoot() { Enter(LongNamedRootOfIso(read), "/", 0); }

private:
    bool Enter(const IsoEntry& folder, const QString& path, int depth)
    {
        constexpr int deepest = 16;
        constexpr int mostFolders = 10'000;
        if (depth > deepest || seen.size() > mostFolders)
            return false;
        for (const IsoEntry& entry : EntriesOfIso(read, folder)) {
            if (!entry.IsFolder) {
                if (visit({ path + entry.Name, entry.Sector, entry.Size }))
                    return true;
            } else if (seen.insert(entry.Sector).second) { // a damaged one may lead back up
                if (Enter(entry, path + entry.Name + '/', depth + 1))
                    return true;
            }
        }
        return false;
    }

    const ReadIsoSector read;
    const TVisit visit;
    std::set<int64_t> seen;
};

} // namespace

std::vector<TImageFile> FilesOfImage(IByteSource& image, const TSectorLayout& layout)
{
    constexpr size_t mostFiles = 100'000;
    std::vector<TImageFile> files;
    TWalk(image, layout, [&](TImageFile file) {
        files.push_back(std::move(file));
        return files.size() == mostFiles;
    }).FromRoot();
    return files;
}

std::optional<TImageFile> FindFilmInImage(IByteSource& image, const TSectorLayout& layout)
{
    std::optional<TImageFile> film;
    TWalk(image, layout, [&](const TImageFile& file) {
        if (IsVCDVideoPath(file.Path))
            film = file;
        return film.has_value();
    }).FromRoot();
    return film;
}
