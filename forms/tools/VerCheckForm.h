// Asks the maker's server for the newest version, says the answer and offers the home page. It installs nothing.
#pragma once

#include "core/settings/Unlisted.h"
#include "forms/tools/VersionCheck.h"
#include "widgets/Dialog.h"

struct TPlayer;

struct TUpdateOptions : TOptionGroup {
    TOption<bool> AutoUpdate { *this, "AutoUpdate", true };        // once a day, at the start
    TOption<bool> CheckVerWeek { *this, "CheckVerWeek", false };   // once a week
    TRemembered<double> CheckVerDate { *this, "CheckVerDate", 0 }; // of the last check, in days since 1899-12-30
};

class TVerCheckForm : public TDialog {
public:
    static void CheckByHand(TPlayer& player);
    static void CheckIfDue(TPlayer& player); // it only shows itself for a newer version

    // The server's file begins with the newest version, such as "1.2.3". It blocks.
    static TVersionCheck::TAnswer CheckNewVersion(const QString& address, std::stop_token stop);

private:
    explicit TVerCheckForm(QWidget& owner);
    static TVerCheckForm& Start(TPlayer& player);
    void Answer(TVersionCheck::TAnswer answer);

    QLabel& status;
    TVersionCheck thread;
};
