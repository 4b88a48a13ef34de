/*
 * Gives a window's corner and size one way in and out, whatever holds the numbers. Each
 * constructor reduces its store to three functions that take a bare name, and the other methods
 * use only these. Reading passes through a limit, storing does not.
 */
#include "core/settings/StoredPlace.h"

#include <algorithm>

TStoredPlace::TStoredPlace(const TSettingsKey& key, const QString& prefix, const TNames& names)
    : names(names)
    , exists([=](const char* name) { return key.ValueExists(prefix + name); })
    , read([=](const char* name, int standard) { return key.ReadOptionInteger(prefix + name, standard); })
    , write([=](const char* name, int value) { key.WriteInteger(prefix + name, value); })
{
}

TStoredPlace::TStoredPlace(TIniFile& file, const QString& section)
    : names(usual)
    , exists([&file, section](const char* name) { return file.ValueExists(section, QString(name)); })
    , read([&file, section](
               const char* name, int standard) { return file.ReadInteger(section, QString(name), standard); })
    , write([&file, section](const char* name, int value) { file.WriteInteger(section, QString(name), value); })
{
}

int TStoredPlace::Read(const char* name, int standard) const
{
    constexpr int farthest = 32'000;
    // The limit holds for the standard too: 40'000 comes back as 32'000, and a corner plus a size
    // stays far from overflowing an int.
    return std::clamp(read(name, standard), -farthest, farthest);
}

void TStoredPlace::StoreCorner(QPoint corner) const
{
    write(names.Left, corner.x());
    write(names.Top, corner.y());
}

void TStoredPlace::StoreSize(QSize size) const
{
    write(names.Width, size.width());
    write(names.Height, size.height());
}
