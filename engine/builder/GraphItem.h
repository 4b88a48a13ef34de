// engine/builder/GraphItem.h
#pragma once

#include "filterbase/formats/ContainerFormat.h"

#include <QStringList>

// What the choice of filters goes by.
struct TGraphItem {
    QString FileName;                                   // a file or an address
    TContainerCode Container = TContainerCode::Unknown; // by its first bytes

    // What the server says of an address.
    bool IsRadio = false; // it answers as a station does
    bool IsEndless = false;
    bool IsAsfStream = false;
    bool IsAviStream = false;

    bool IsDVD = false;
    bool IsTelevision = false;        // or another capture device
    bool ForceInternalCodecs = false; // there too
};
