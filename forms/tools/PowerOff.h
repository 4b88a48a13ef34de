#pragma once

#include <functional>

class QWidget;

// Asks first, for who may still be there: after half a minute without an answer it is a yes.
void ShutdownAfterPrompt(QWidget& owner, std::function<void()> then, std::function<void()> ifCancelled);
bool IsShutdownNear();                     // it still asks
void CancelShutdown(const QWidget& owner); // while it does

// Switches the machine off. Tests put something else here.
extern std::function<void()> PowerOffMachine;
