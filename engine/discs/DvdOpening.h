// Opens DVDs with their menus, as a part of the job that opens any item.
#pragma once

#include "engine/Player.h"

#include <memory>

class DvdNavigator;
struct TOpenJob;

// False: the job's item is no DVD, and others may open it. It waits for files and drives.
bool OpenDvd(TOpenJob& job);

constexpr QLatin1StringView AnyDvd("//VTL-DVD"); // the disc of the first drive that has one

// For what is no file: the name above; "dvd://D:3", a title of it; and a drive's own device, whatever is in it. Else
// null.
std::shared_ptr<TOpenJob> MakeDvdJob(const QString& name);

bool MayBeDvd(const QString& name); // by its name alone, at once

std::shared_ptr<DvdNavigator> FindDvd(const TPlayer& player); // of the open item; null: it is none
int PlayingTitle(const TPlayer& player);                      // of that, from 1; 0: a menu shows, or it is none
