// What is registered on this machine, for a person to read.
#pragma once

#include "platform/graph/FilterTable.h"

struct TCategoryItem {
    QString FriendlyName;
    Guid CLSID;
};

struct TFilterItem {
    QString DisplayName;
    QString FriendlyName;
    QString FilePath; // of its module, or of the program
    Guid CLSID;
    uint32_t Merit = 0;
    uint32_t Version = 0; // of the interface that it was made for
    bool IsBuiltIn = false;
};

// As they are when it is made.
class TCategoriesEnum {
public:
    TCategoriesEnum();
    int Count() const { return int(items.size()); }
    const TCategoryItem& GetCategory(int index) const { return items.at(size_t(index)); }

private:
    std::vector<TCategoryItem> items;
};

class TFilterEnum {
public:
    explicit TFilterEnum(const TCategoryItem& category);
    int Count() const { return int(items.size()); }
    const TFilterItem& GetFilter(int index) const { return items.at(size_t(index)); }

private:
    std::vector<TFilterItem> items;
};

QString MeritToHex(uint32_t merit);
uint32_t HexToInt(QStringView text); // any other character counts as 0
