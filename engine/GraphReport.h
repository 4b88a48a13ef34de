// Why an item, or a part of it, doesn't play: for a person, and as a text that can be passed on.
#pragma once

#include "engine/GraphSetup.h"

struct TOpenJob;

struct TGraphReport {
    QString FileName;
    QString Container; // what the file is by its first bytes; empty: unknown
    QString Sentence;  // what is wrong
    QString ErrorText; // what the graph said, with its number
    std::vector<TUnrenderedPin> Unrendered;

    QString Text() const; // all of it
};

TGraphReport ReportOf(const TOpenJob& job);
