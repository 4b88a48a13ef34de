// Read before every source file, and precompiled: the headers that nearly all of them need.
#pragma once

#include <QHash>
#include <QImage>
#include <QStringList>

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <vector>
