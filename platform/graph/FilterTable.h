// The filters that are registered on this machine: what they are called, what they take, how they are made.
#pragma once

#include "platform/graph/Filter.h"

#include <functional>
#include <memory>
#include <vector>

// What a module of filters is compiled against. It goes up with every change to the headers that vantorel/filters.h
// includes that a compiled module would notice.
constexpr uint32_t filterInterfaceVersion = 1;

struct TypePair {
    Guid major; // GUID_NULL stands for any
    Guid subtype;
    bool operator==(const TypePair&) const = default;
};

struct RegisteredFilter {
    struct PinTypes {
        bool isOutput = false;
        std::vector<TypePair> types;
    };

    Guid classId;
    QString name;
    Guid category;
    uint32_t merit = 0;
    bool isRenderer = false;
    std::vector<PinTypes> pins;
    std::function<std::shared_ptr<Filter>()> create;
    QString fileName;                          // of the module that holds it; empty: the program does
    uint32_t version = filterInterfaceVersion; // that it was compiled against

    std::vector<TypePair> InputTypes() const;
    bool Takes(const std::vector<TypePair>& offered) const;
};

constexpr uint32_t MERIT_PREFERRED = 0x800000;
constexpr uint32_t MERIT_NORMAL = 0x600000;
constexpr uint32_t MERIT_UNLIKELY = 0x400000;
constexpr uint32_t MERIT_DO_NOT_USE = 0x200000; // only those above take part

inline constexpr Guid CLSID_LegacyAmFilterCategory = "{083863F1-70DE-11D0-BD40-00A0C911CE86}"_guid;
inline constexpr Guid CLSID_AudioRendererCategory = "{E0F158E1-CB04-11D0-BD4E-00A0C911CE86}"_guid;
inline constexpr Guid CLSID_VideoCompressorCategory = "{33D9A760-90C8-11D0-BD43-00A0C911CE86}"_guid;
inline constexpr Guid CLSID_AudioCompressorCategory = "{33D9A761-90C8-11D0-BD43-00A0C911CE86}"_guid;

// One for the process; modules are handed others. A row never changes and stays where it is, so a reference to one
// lasts, also when another has taken its place.
class FilterTable {
public:
    static FilterTable& Machine();

    void Register(RegisteredFilter filter);            // replaces the row of that class
    bool Unregister(const Guid& classId);              // false: there is none
    void Alias(const Guid& name, const Guid& classId); // another identifier by which it is asked for

    const RegisteredFilter* Find(const Guid& classId) const;
    std::shared_ptr<Filter> Create(const Guid& classId) const; // null: not registered, or it can't be made now

    // Best merit first; among equals an exact type wins against a wildcard.
    std::vector<const RegisteredFilter*> Matching(
        const std::vector<TypePair>& offered, uint32_t leastMerit = MERIT_DO_NOT_USE + 1) const;
    std::vector<const RegisteredFilter*> All() const; // in the order of their registration
    std::vector<const RegisteredFilter*> InCategory(const Guid& category) const;
    std::vector<Guid> Categories() const;

private:
    mutable std::mutex lock;
    using Rows = std::vector<std::unique_ptr<const RegisteredFilter>>;
    Rows rows;                                  // guarded by lock
    Rows formerRows;                            // guarded by lock
    std::vector<std::pair<Guid, Guid>> aliases; // guarded by lock
};

// The (major, subtype) pairs that a pin offers, each once, in their order.
std::vector<TypePair> PairsOf(const Pin& pin);
