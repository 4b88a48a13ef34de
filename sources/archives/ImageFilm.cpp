#include "sources/archives/ImageFilm.h"

#include "platform/text/FileName.h"
#include "sources/archives/ISOStream.h"

#include <cdio/iso9660.h>
#include <cdio/logging.h>

#include <memory>
#include <set>

namespace {

constexpr int deepest = 16;
constexpr int mostFolders = 10'000;

class TDirectory {
public:
    explicit TDirectory(const QByteArray& image)
    {
        cdio_log_set_handler([](cdio_log_level_t, const char*) {}); // it would write to the terminal
        uint16_t farthest = 20;
        iso.reset(iso9660_open_ext(image, ISO_EXTENSION_ALL));
        if (!iso)
            iso.reset(iso9660_open_fuzzy_ext(image, ISO_EXTENSION_ALL, farthest));
    }

    // In the order of the folders.
    std::optional<TImageFilm> FindFilm(const QByteArray& folder = "/", int depth = 0)
    {
        if (!iso || depth > deepest || seen.size() > mostFolders)
            return {};
        const std::unique_ptr<CdioISO9660FileList_t, decltype(&iso9660_filelist_free)> files(
            iso9660_ifs_readdir(iso.get(), folder), iso9660_filelist_free);
        if (!files)
            return {};
        for (auto* node = _cdio_list_begin(files.get()); node; node = _cdio_list_node_next(node)) {
            const auto& file = *static_cast<const iso9660_stat_t*>(_cdio_list_node_data(node));
            const QByteArray name = file.filename;
            if (name == "." || name == "..")
                continue;
            if (file.type == iso9660_stat_s::_STAT_FILE) {
                if (IsVCDVideoPath(NameFromNative(folder + name)))
                    return TImageFilm { file.lsn, SizeOf(file) };
            } else if (seen.insert(file.lsn).second) { // a damaged one may lead back up
                if (const auto found = FindFilm(folder + name + '/', depth + 1))
                    return found;
            }
        }
        return {};
    }

private:
    // The library counts bytes in 32 bits, and sectors beyond.
    static int64_t SizeOf(const iso9660_stat_t& file)
    {
        const int64_t room = int64_t(file.secsize) * ISO_BLOCKSIZE;
        return room - int64_t(uint32_t(room - file.size));
    }

    std::unique_ptr<iso9660_t, decltype(&iso9660_close)> iso { nullptr, iso9660_close };
    std::set<lsn_t> seen;
};

} // namespace

std::optional<TImageFilm> FindFilmInImage(const QString& image) { return TDirectory(NativeName(image)).FindFilm(); }
