#pragma once

#include <QWidget>

std::unique_ptr<QWidget> ShowSmallControls(); // each of those that ordinary windows use, at work
