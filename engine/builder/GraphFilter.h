// What the graph builder may try: filters that are described before any of them is made.
#pragma once

#include "filterbase/FilterContext.h"
#include "platform/graph/FilterTable.h"

// The merits of a candidate go beyond those of registered filters, and tell apart what shares one of these.
constexpr int64_t MeritToInt64(uint32_t merit) { return int64_t(merit) << 16; }
constexpr int64_t MeritTop(int order) { return (int64_t(1) << 48) + order; } // above all that is registered
constexpr int64_t MeritNormal = MeritToInt64(MERIT_NORMAL);
constexpr int64_t MeritLow = MeritToInt64(MERIT_DO_NOT_USE + 1); // the least that takes part
constexpr int64_t MeritUnlikely =
    MeritToInt64(MERIT_DO_NOT_USE); // a veto: keeps the registered filter of its class out

class TBaseGraphFilter {
public:
    virtual ~TBaseGraphFilter() = default;
    virtual std::shared_ptr<Filter> CreateFilter(
        const TFilterContext&) const = 0; // null: it isn't there, or can't be made now
    virtual bool IsRegistered() const { return false; }
    virtual QString ModuleFile() const { return {}; } // of a filter that others have written

    // Four-character codes match in any case, and GUID_NULL stands for any type.
    bool AcceptsTypes(const std::vector<TypePair>& offered) const;
    bool MatchesTypesExactly(const std::vector<TypePair>& offered) const;

    const Guid ClassID;
    const int64_t Merit;
    const QString Name;
    const std::vector<TypePair> MediaTypes;

protected:
    TBaseGraphFilter(const Guid& classId, int64_t merit, QString name, std::vector<TypePair> types);
};

// One that the machine has. An unknown class takes no type.
class TRegisteredGraphFilter : public TBaseGraphFilter {
public:
    explicit TRegisteredGraphFilter(const RegisteredFilter& row);
    TRegisteredGraphFilter(const Guid& classId, int64_t merit);
    TRegisteredGraphFilter(const Guid& classId, int64_t merit, std::vector<TypePair> types); // instead of its own

    std::shared_ptr<Filter> CreateFilter(const TFilterContext&) const override;
    bool IsRegistered() const override { return true; }
    QString ModuleFile() const override { return row ? row->fileName : QString(); }

private:
    TRegisteredGraphFilter(
        const RegisteredFilter* row, const Guid& classId, int64_t merit, std::vector<TypePair> types);

    const RegisteredFilter* row; // null: unknown
};

// One in a module that needs no registration. Without a path it is one of another platform ("MpaSplitter.ax"), which
// nobody has here; it keeps its place among the others.
class TModuleGraphFilter : public TBaseGraphFilter {
public:
    TModuleGraphFilter(const Guid& classId, int64_t merit, QString name, std::vector<TypePair> types);
    TModuleGraphFilter(const Guid& classId, int64_t merit, QString path, QString name, std::vector<TypePair> types);
    std::shared_ptr<Filter> CreateFilter(const TFilterContext&) const override;
    QString ModuleFile() const override { return path; }

private:
    const QString path;
};

// One of the player's own.
class TBuiltInGraphFilter : public TBaseGraphFilter {
public:
    TBuiltInGraphFilter(const Guid& classId, int64_t merit, QString name, std::vector<TypePair> types);
    std::shared_ptr<Filter> CreateFilter(const TFilterContext&) const override;
};
