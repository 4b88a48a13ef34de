#include "platform/disc/Drives.h"

#include "platform/text/FileName.h"

#include <cdio/cdio.h>

#include <array>
#include <memory>
#include <mntent.h>

QStringList DiscDrives()
{
    const std::unique_ptr<char*, void (*)(char**)> devices(cdio_get_devices(DRIVER_DEVICE), cdio_free_device_list);
    QStringList names;
    for (char** device = devices.get(); device && *device; device++)
        names += NameFromNative(*device);
    return names;
}

QString MountOfDrive(const QString& device)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent("/proc/self/mounts", "re"), endmntent);
    std::array<char, 8192> line;
    for (mntent mount; table && getmntent_r(table.get(), &mount, line.data(), int(line.size()));) {
        if (NameFromNative(mount.mnt_fsname) == device)
            return NameFromNative(mount.mnt_dir);
    }
    return {};
}
