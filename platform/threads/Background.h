// platform/threads/Background.h
// Work that may hang with a file system or a network, on a thread of its own. Nobody waits for it: a thread that is
// stuck in a system call is left alone with what it holds.
#pragma once

#include <chrono>
#include <functional>

void RunInBackground(std::function<void()> work);

// Work, and then `then` on the interface thread; `then` is dropped when the program ends before.
void RunInBackground(std::function<void()> work, std::function<void()> then);

bool BackgroundEnded(std::chrono::nanoseconds atMost); // before the program ends; false: end it without them
