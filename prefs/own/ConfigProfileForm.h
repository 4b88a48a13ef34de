// Whole sets of options: made, copied, renamed, chosen and deleted, and the rules by which a file chooses one.
#pragma once

#include "prefs/BaseConfigForm.h"

class QListWidget;
class TOptionGroup;

class TConfigProfileForm : public TBaseConfigForm {
public:
    TConfigProfileForm(TPlayer& player, TPageRows rows);
    ~TConfigProfileForm() override;

    void Refresh() override;

protected:
    std::vector<TOptionRow*> OptionsNamed(const QString& name) const override;
    bool IsInUse(const TPageRow& row) const override;

private:
    QString Marked() const; // empty: the base profile
    void Mark(const QString& name);
    void AskForName(const QString& proposal, std::function<void(const QString&)> then);
    void Choose();
    void Make(const QString& name);
    void Copy(const QString& from, const QString& name);
    void Rename(const QString& from, const QString& name);
    void Delete(const QString& name);
    void MoveUp();
    void StoreOrder(const QStringList& names, const QString& marked);

    QListWidget* list;
    std::vector<QPushButton*> notForBase;
    std::unique_ptr<TOptionGroup> rules; // of the marked profile
};
