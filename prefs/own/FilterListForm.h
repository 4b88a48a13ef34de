// Pages with a list of filters that a person has named. A change is stored at once and holds for the next item.
#pragma once

#include "engine/builder/UserFilters.h"
#include "prefs/BaseConfigForm.h"

class QTreeWidget;

class TFilterListForm : public TBaseConfigForm {
public:
    void Refresh() override;
    void RestoreDefaults() override; // nobody has named any

protected:
    TFilterListForm(TPlayer& player, TPageRows rows, const TSettingsKey& key);

    virtual QString About(const TUserFilter& filter) const = 0;             // in the second column
    virtual std::optional<TUserFilter> Entry(TUserFilter filter) const = 0; // nothing: it has no place in this list
    virtual void ShowSelected() { }

    TUserFilter* Selected();
    void StoreList();

private:
    void AddButtons(QBoxLayout& side);
    void AddFromFile(const QString& path);
    void AddRegistered();
    void Add(const std::vector<TUserFilter>& fresh);
    TUserFilter* Find(const TUserFilter& filter); // the entry for the same class
    void Replace(const TUserFilter& filter);
    void Move(int by);
    void Remove();
    void ShowSettings();
    void FillList(int marked);

    const TSettingsKey key;
    std::vector<TUserFilter> filters;
    QTreeWidget* list;
};
