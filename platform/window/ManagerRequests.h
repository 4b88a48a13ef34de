// How the files of this folder speak with the window manager.
// https://specifications.freedesktop.org/wm-spec/latest/
#pragma once

#include <vector>

class QWidget;

constexpr long asPager = 2; // a program that asks for itself may be refused

void AskManager(unsigned long window, const char* request, long first, const char* second = nullptr);
void AskManager(const QWidget& window, const char* request, long first, const char* second = nullptr);

bool ManagerKnows(const char* request); // or a state; false without a server

// None: a program without X has the keyboard, or nobody. Nothing: there is no window manager.
std::vector<unsigned long> ActiveWindow();
