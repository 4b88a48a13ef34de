// Splitters and decoders that others have written. The pages of splitters and decoders offer them for what they take.
#pragma once

#include "prefs/own/FilterListForm.h"

class TExtCodecForm : public TFilterListForm {
public:
    TExtCodecForm(TPlayer& player, TPageRows rows);

private:
    QString About(const TUserFilter& filter) const override;
    std::optional<TUserFilter> Entry(TUserFilter filter) const override;
};
