// Where a window stands, as numbers among the settings or in a file of its own.
#pragma once

#include "core/settings/IniFile.h"
#include "core/settings/SettingsStore.h"

#include <QRect>

class TStoredPlace {
public:
    struct TNames {
        const char *Left, *Top, *Width, *Height;
    };
    static constexpr TNames usual { "Left", "Top", "Width", "Height" },
        ofTheSkin { "LeftPos", "TopPos", "WidthLen", "HeightLen" };

    explicit TStoredPlace(const TSettingsKey& key, const QString& prefix = {}, const TNames& names = usual);
    TStoredPlace(TIniFile& file, const QString& section); // which must outlive it

    // Without a stored value the standard's. However the numbers came there, no screen reaches farther.
    bool HasCorner() const { return exists(names.Left); }
    bool HasSize() const { return exists(names.Width); }
    QPoint Corner(QPoint standard = {}) const
    {
        return { Read(names.Left, standard.x()), Read(names.Top, standard.y()) };
    }
    QSize Size(QSize standard = {}) const
    {
        return { Read(names.Width, standard.width()), Read(names.Height, standard.height()) };
    }

    void StoreCorner(QPoint corner) const;
    void StoreSize(QSize size) const;

private:
    int Read(const char* name, int standard) const;

    const TNames names;
    std::function<bool(const char* name)> exists;
    std::function<int(const char* name, int standard)> read;
    std::function<void(const char* name, int value)> write;
};
