#include "core/UserData.h"

#include "platform/text/Files.h"

#include <QStandardPaths>

QString GetUserDataFolder()
{
    if (IsPortable())
        return ProgramFolder();
    return QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + "/Vantorel/";
}
