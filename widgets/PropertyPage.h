// The settings that a filter brings along: Query<ISpecifyPropertyPages>(filter), Query<IVTLFilterConfig>(filter).
#pragma once

#include <QWidget>

#include <functional>
#include <memory>
#include <vector>

// A page keeps its filter alive for as long as it needs it.
class TPropertyPage : public QWidget {
public:
    virtual QString Title() const = 0;
    virtual void Apply() = 0; // the filter takes what the page shows

    std::function<void()> OnStatusChange = [] {}; // the page calls it when there is something to apply
};

class ISpecifyPropertyPages {
public:
    virtual ~ISpecifyPropertyPages() = default;
    virtual std::vector<std::unique_ptr<TPropertyPage>> GetPages() = 0; // new ones, on the interface thread
};

// A filter that has a window of its own for them.
class IVTLFilterConfig {
public:
    virtual ~IVTLFilterConfig() = default;
    virtual void ShowConfig() = 0;
};
