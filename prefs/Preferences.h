// Opens the window of preferences, of which there is one at most.
#pragma once

#include "engine/Listeners.h"

#include <QPointer>
#include <QVariantHash>

#include <functional>

class TConfigForm;
struct TPlayer;

class TPreferences : TPlayerListener {
public:
    explicit TPreferences(TPlayer& player);
    ~TPreferences() override;

    TConfigForm& Show(const QString& page = {}); // by its name; empty: the one that was shown last
    bool IsShown() const;

    // What a fresh profile has in place of the options' standards, by their names.
    std::function<QVariantHash()> FreshValues = [] { return QVariantHash(); };

private:
    void SettingsReplaced() override;
    void LanguageChanged() override;

    TPlayer& player;
    QPointer<TConfigForm> form;
    QString lastPage;
};
