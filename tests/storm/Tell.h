#pragma once

#include <QString>

#include <cstdio>

// Before the step: it may be the last one.
inline void Tell(const char* what, const QString& about = {})
{
    std::fprintf(stderr, "%s %s\n", what, qPrintable(about));
}
