#pragma once

#include <QStringList>

// File managers name what lies on a share by its address, "sftp://cellar/films/a.mkv", though the desktop has a folder
// for it. Only there a film's neighbours are found. KDE gives that folder a new name in each session, so names of an
// earlier one become today's. Others are returned as they are. It may wait for the share, so a worker calls it.
QString NameOnMountedShare(const QString& name);
QStringList NamesOnMountedShares(const QStringList& names); // much quicker than one by one

QString LastingName(QString name); // the same in each session: for what is remembered of a file
