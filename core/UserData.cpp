#include "core/UserData.h"

#include "platform/text/DesktopFolders.h"
#include "platform/text/Files.h"

QString GetUserDataFolder() { return IsPortable() ? ProgramFolder() : DocumentsHome() + "Vantorel/"; }
