// The same for tests.
#pragma once

#include "CommonWindows.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>
