#pragma once

#include "platform/graph/MediaType.h"

#include <QStringList>

#include <vector>

// An output that no filter could take.
struct TUnrenderedPin {
    int Stream = 0;
    Guid FilterClass;
    QString FilterName, PinName;
    std::vector<MediaType> Types;
    QStringList Chain; // the filters that led to it
};
