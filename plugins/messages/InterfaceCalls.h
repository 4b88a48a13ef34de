// A plug-in's thread has something done on the interface's thread, and waits for it.
#pragma once

#include <functional>
#include <stop_token>

// False: the interface didn't come to it within two seconds, and won't do it any more. It may have been waiting for
// that very thread.
bool DoOnInterface(std::function<void()> work);

// Once the player ends, nobody comes to such work any more, and who asks goes on without it at once.
void AnswerInterfaceCalls(bool on);

// For who must wait on the interface's thread until one of a plug-in has ended: what that asks meanwhile is done.
void ServeUntil(std::stop_token over);
