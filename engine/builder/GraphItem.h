#pragma once

#include "filterbase/formats/ContainerFormat.h"

#include <QStringList>

#include <functional>

// What the choice of filters goes by.
struct TGraphItem {
    QString FileName;                                   // a file or an address
    TContainerCode Container = TContainerCode::Unknown; // by its first bytes

    // What the server says of an address.
    bool IsRadio = false; // it answers as a station does
    bool IsEndless = false;
    bool IsAsfStream = false;
    bool IsAviStream = false;

    // Numbered parts may play as one film.
    QStringList JoinedParts = {};  // as a person has asked for, this file first; alone: with those beside it
    QStringList LaterEntries = {}; // of the playlist
    std::function<bool()> PromptSeamless = {}; // waits for the person's answer; empty: no

    bool IsDVD = false;
    bool IsTelevision = false;        // or another capture device
    bool ForceInternalCodecs = false; // there too
};
