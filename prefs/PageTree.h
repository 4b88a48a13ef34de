// All pages of the preferences, in the order of the tree. Language files count them in this order ("TreeView4.Item3"),
// and have a section for each, under its name.
#pragma once

#include "prefs/PageRow.h"

class TBaseConfigForm;

struct TPage {
    bool IsBranch; // the pages that follow stand below it
    const char* Name;
    const char* Caption;
    TPageRows Rows;
    TBaseConfigForm* (*Make)(TPlayer&, TPageRows); // who calls owns it
};

std::span<const TPage> PageTree();
