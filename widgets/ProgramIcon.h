// widgets/ProgramIcon.h
#pragma once

#include <QIcon>

// The lamp under its line: for windows, task bars and the notification area.
QIcon ProgramIcon();
QImage ProgramPicture(int size); // on any thread
