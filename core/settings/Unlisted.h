// Options that stand on no page of the preferences. Every other one must.
#pragma once

#include "core/settings/Option.h"

struct TUnlisted {
    virtual ~TUnlisted() = default;
};

// The player only remembers it: where a person left a window, a level, or a choice in a tool of its own.
template <class T> struct TRemembered : TOption<T>, TUnlisted {
    using TOption<T>::TOption;
};

// Stored settings may have it, but what it chose has no counterpart here.
template <class T> struct TWithoutEffect : TOption<T>, TUnlisted {
    using TOption<T>::TOption;
};
