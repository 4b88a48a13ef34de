// The layouts of pixels that a renderer is offered. It says so when the choice is overruled.
#pragma once

#include "prefs/BaseConfigForm.h"

#include <algorithm>

class TConfigOutCSPForm : public TBaseConfigForm {
public:
    TConfigOutCSPForm(TPlayer& player, TPageRows rows)
        : TBaseConfigForm(player, rows)
    {
        static constexpr TPageRow note[] = { Rows::Note(
            "AlwaysRgb", "하나도 고르지 않아도 YUY2와 RGB32는 제공됩니다.") };
        AddRows(note);
    }

    void Refresh() override
    {
        TBaseConfigForm::Refresh();
        const auto isOn = [this](const QString& name) { return ValueOf(name).toBool(); };
        findChild<QWidget*>("AlwaysRgb")->setVisible(std::ranges::none_of(OptionNames().filter("OutputRGB"), isOn));
    }
};
