// Lists the addresses in what a person has copied from a browser, and asks which of them to play.
#pragma once

#include "widgets/Dialog.h"

class QListWidget;
class QMimeData;

QStringList AddressesIn(const QMimeData& copied); // of links and of plain text, each once

class TCopiedAddressesForm : public TDialog {
public:
    explicit TCopiedAddressesForm(QWidget* owner);

    std::function<void(const QStringList& addresses)> OnChosen; // never none

private:
    void Fill();
    QStringList Ticked() const;

    QListWidget* list;
};
