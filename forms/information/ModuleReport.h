// The files in which the player's work is done: the program and its libraries. All but the version block.
#pragma once

#include "platform/graph/Guid.h"

#include <QStringList>

QString GetFileVersionText(); // of the program: "1.2.3"

// The program's version, and a line for each of its modules.
QStringList ProgramLines();

struct TModuleReport {
    QString FileName; // empty: the filter is the program's own
    QString Text;
};
TModuleReport BuildModuleReport(const Guid& filterClass);
