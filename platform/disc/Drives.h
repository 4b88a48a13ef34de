// platform/disc/Drives.h
// The machine's disc drives. Each call may wait for a drive.
#pragma once

#include <QString>
#include <QStringList>

QStringList DiscDrives();                    // their devices, "/dev/sr0"
QString MountOfDrive(const QString& device); // the folder in which its disc is seen; empty: in none
