// Read before every source file, and precompiled: the headers that nearly all of them need.
#pragma once

#include <QCoreApplication>
#include <QHash>
#include <QImage>
#include <QPointer>
#include <QStringList>
#include <QThread>
#include <QVariant>

#include <algorithm>
#include <cmath>
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <thread>
#include <vector>
