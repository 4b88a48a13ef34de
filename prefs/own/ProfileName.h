#pragma once

#include <QStringList>

// For a name that will be a key of the store or a section of a file. False: it can't be, or it is taken, and the
// person has been told.
bool AcceptNewName(const QString& name, const QStringList& taken);
