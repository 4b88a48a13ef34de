#pragma once

#include <QCursor>

#include <optional>

class TSkinPackage;

// A cursor file (.cur) of the skin. None: it is missing or damaged.
std::optional<QCursor> LoadSkinCursor(const TSkinPackage& package, const QString& fileName);
