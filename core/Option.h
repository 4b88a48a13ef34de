// core/Option.h
// One setting, kept in memory. The member that holds it is also its row in a table of settings:
// loading, saving and the preference pages walk the rows.
#pragma once

#include <QString>
#include <QVariant>

#include <vector>

class TOptionRow;

// The rows that live under one key of the store. The same struct can be held several times, each
// with its own suffix: the subtitle options exist for every slot.
class TOptionGroup {
public:
    explicit TOptionGroup(QString key, QString suffix = {});
    void Load(); // the defaults, where nothing is stored
    const std::vector<TOptionRow*>& Rows() const;
};

class TOptionRow {
public:
    const char* const Name;

    virtual void Take(const QVariant& stored) = 0; // an invalid one restores the default
    virtual QVariant Value() const = 0;
};

// struct TSubtitleOptions : TOptionGroup {
//     TOption<bool> Bold { *this, "CaptionBold", false };
//     TOption<int> LineNumber { *this, "CaptionLineNum", 45, 10, 100 };
// };
template <class T> class TOption : public TOptionRow {
public:
    TOption(TOptionGroup& group, const char* name, T standard);
    TOption(TOptionGroup& group, const char* name, T standard, T least, T most);

    operator T() const; // on any thread; a text is handed out as a snapshot
    void Set(T value);  // and store it
    void Use(T value);  // for now only
};
