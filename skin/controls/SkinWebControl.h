// skin/controls/SkinWebControl.h
// A page that a skin brings. No scripts run in it, and its pictures come from the skin alone; a web address opens in
// the user's browser.
#pragma once

#include "skin/layout/Align.h"

#include <QTextBrowser>

class TSkinPackage;

class TSkinWebControl : public QTextBrowser, public TAligned {
public:
    TSkinWebControl(QWidget& parent, const TSkinPackage& package);

    void Open(const QString& address); // a file of the skin; a web address becomes a link

    std::function<void(const QString&)> OnMediaLink; // what follows "vtl:"

private:
    QVariant loadResource(int type, const QUrl& name) override;
    void doSetSource(const QUrl& name, QTextDocument::ResourceType type) override;

    const TSkinPackage& package;
};
