// Which types of files the desktop opens with the player. It keeps that itself, so the page has no options.
#pragma once

#include "core/desktop/FileAssociations.h"
#include "prefs/BaseConfigForm.h"

class QTreeWidget;

class TConfigAssociateForm : public TBaseConfigForm {
public:
    TConfigAssociateForm(TPlayer& player, TPageRows rows);
    ~TConfigAssociateForm() override;

    void RestoreDefaults() override; // a fresh player has taken nothing

private:
    struct TGroup {
        QString Caption;
        QStringList Extensions;
        std::vector<TAssociation> Rows = {};
    };
    void showEvent(QShowEvent* event) override;
    void Exchange();
    void Show(const std::vector<TGroup>& groups);

    QTreeWidget* tree;
    QMap<QString, bool> wishes; // by type; no worker has them yet
    bool isBusy = false;
    bool isShowing = false;
};

// Makes the player known to the desktop, with its own two types and no others. For a worker; answers the error.
QString JoinDesktop();
