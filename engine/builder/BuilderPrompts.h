// What a person is asked while filters are being connected. Windows put something here for as long as they live; while
// it is empty there is nobody to ask. Each runs on the interface thread and answers later; the builder waits.
#pragma once

#include "platform/graph/Guid.h"

#include <functional>

// A filter that is about to be made, or has just been connected.
struct TFilterLink {
    QString Name;
    Guid ClassID;
    QString ModuleFile; // empty: the program holds it
    bool IsConnected = false;
};

struct TBuilderPrompts {
    enum TGoOn { ShowNext, HideInThisGraph, NeverAgain }; // until the program ends
    static inline std::function<void(const TFilterLink&, std::function<void(TGoOn)> then)> ShowFilterLinkInfo;
    static inline std::function<void()> HideFilterLinkInfo; // nobody waits any more

    // Whether a filter that fails is to be left out from now on.
    static inline std::function<void(const QString& question, std::function<void(bool)> then)> KeepOut;
};
