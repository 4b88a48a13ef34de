// Copies an item into a file, and shows how far it is. Closing it gives the copy up.
#pragma once

#include "widgets/Dialog.h"

#include <stop_token>

struct TPlayer;

class TSaveAsForm : public TDialog {
public:
    explicit TSaveAsForm(TPlayer& player);
    ~TSaveAsForm() override;

    void SaveSourceToFile(const QString& source, const QString& target); // once; it closes by itself

private:
    TPlayer& player;
    std::stop_source stop;
};
