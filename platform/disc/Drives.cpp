#include "platform/disc/Drives.h"

#include "platform/text/FileName.h"

#include <cdio/cdio.h>

#include <array>
#include <memory>
#include <mutex>

#include <mntent.h>
#include <sys/stat.h>

QStringList DiscDrives()
{
    static std::mutex oneAtATime; // the library reads the mounts into memory that all threads share
    const std::lock_guard hold(oneAtATime);
    const std::unique_ptr<char*, void (*)(char**)> devices(cdio_get_devices(DRIVER_DEVICE), cdio_free_device_list);
    QStringList names;
    for (char** device = devices.get(); device && *device; device++)
        names += NameFromNative(*device);
    return names;
}

bool IsDrive(const QString& name)
{
    struct stat about { };
    return name.startsWith(u"/dev/") && ::stat(NativeName(name), &about) == 0 && S_ISBLK(about.st_mode);
}

bool IsPipe(const QString& name)
{
    struct stat about { };
    return ::stat(NativeName(name), &about) == 0 && S_ISFIFO(about.st_mode);
}

static std::vector<MountedDisc> MountsWhere(bool (*isWanted)(const mntent&))
{
    std::vector<MountedDisc> mounts;
    const std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent("/proc/self/mounts", "re"), endmntent);
    std::array<char, 8192> line;
    for (mntent mount; table && getmntent_r(table.get(), &mount, line.data(), int(line.size()));) {
        if (isWanted(mount))
            mounts.push_back({ NameFromNative(mount.mnt_fsname), NameFromNative(mount.mnt_dir) });
    }
    return mounts;
}

std::vector<MountedDisc> MountedDiscs()
{
    return MountsWhere([](const mntent& mount) {
        const std::string_view type = mount.mnt_type;
        return type == "iso9660" || type == "udf";
    });
}

std::vector<MountedDisc> MountedDisks()
{
    return MountsWhere([](const mntent& mount) { return std::string_view(mount.mnt_fsname).starts_with("/dev/"); });
}
