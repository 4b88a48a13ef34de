#pragma once

#include <QString>

// A control whose only text is its hint, and which decides by itself when that is shown.
class IHinted {
public:
    virtual ~IHinted() = default;
    virtual void TakeHint(const QString& text) = 0;
};
