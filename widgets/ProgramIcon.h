#pragma once

#include <QIcon>

inline constexpr auto ProgramName = "The Vantorel";

// The lamp under its line: for windows, task bars and the notification area.
QIcon ProgramIcon();
QImage ProgramPicture(int size); // on any thread
