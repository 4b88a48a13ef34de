#pragma once

#include "platform/graph/Time.h"

#include <QStringList>

// A source that plays several files as one. Both are answered at once, from any thread.
class ISeamlessControl {
public:
    virtual ~ISeamlessControl() = default;
    virtual QStringList GetFileList() const = 0;        // empty: it is one file
    virtual Time GetFileStartTime(int index) const = 0; // of an index that is none: the end of the last
};
