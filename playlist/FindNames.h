#pragma once

#include <QStringList>

// What names stand for: patterns become the names that fit, and a name that isn't there stays only where no other one
// is. It looks at files, so a worker calls it.
QStringList FindNames(const QStringList& names);

bool IsOwnPipe(const QString& name); // which only this process can read, and only once: "/dev/stdin"
