// Chooses the logo and how it is drawn, and adds to and deletes from the person's own. Every change shows at once.
#pragma once

#include "widgets/Dialog.h"

class QListWidget;
class TLogos;
struct TPlayer;
struct TSkinOptions;

class TLogoMagForm : public TDialog {
public:
    explicit TLogoMagForm(TPlayer& player);

private:
    void AddOptions(TSkinOptions& options);
    void Fill();
    void Add(const QString& fileName);
    void Delete();
    void Change(std::function<QString()> work, const QString& thenLoad); // `work` answers with what went wrong
    QString Chosen() const;

    TLogos& logos;
    QListWidget* list;
};
