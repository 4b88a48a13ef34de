// The machine's disc drives. Each call may wait for a drive, but for those that say otherwise.
#pragma once

#include <QString>
#include <QStringList>

#include <vector>

QStringList DiscDrives(); // their devices, "/dev/sr0"

// These look at the machine's own tables alone.
bool IsDrive(const QString& name); // a device that may hold a disc, whatever is in it
bool IsPipe(const QString& name);  // who looks for a disc or an archive there waits for its writer, maybe for ever
struct MountedDisc {
    QString Device, Folder;
};
std::vector<MountedDisc> MountedDiscs();
std::vector<MountedDisc> MountedDisks(); // everything that this machine itself holds, so no server that may be gone
