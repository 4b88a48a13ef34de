// The person's own filters: tried before all others, kept out, ranked, or reading files of some types.
#pragma once

#include "prefs/own/FilterListForm.h"

class QComboBox;
class QLineEdit;

class TConfigUserFilterForm : public TFilterListForm {
public:
    TConfigUserFilterForm(TPlayer& player, TPageRows rows);

private:
    QString About(const TUserFilter& filter) const override;
    std::optional<TUserFilter> Entry(TUserFilter filter) const override;
    void ShowSelected() override;
    void Change(const std::function<void(TUserFilter&)>& how);

    QComboBox* use;
    QLineEdit* merit;
    QLineEdit* extensions;
};
