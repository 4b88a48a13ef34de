// The addresses that were opened last.
#pragma once

#include <QStringList>

class TSettingsStore;

class TUrlHistory {
public:
    explicit TUrlHistory(TSettingsStore& settings)
        : settings(settings)
    {
    }

    QStringList List() const;                // the newest first
    void AddUrlHistory(const QString& name); // files are left out, and so are passwords

private:
    TSettingsStore& settings;
};

// "http://me:secret@host/" becomes "http://me@host/". Whatever stores an address stores it so.
QString AddressWithoutPassword(const QString& address);
