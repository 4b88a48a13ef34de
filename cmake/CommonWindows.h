// The same for the rooms that have windows.
#pragma once

#include "Common.h"

#include <QApplication>
#include <QDialog>
#include <QPainter>
#include <QTimer>
#include <QtEvents>
