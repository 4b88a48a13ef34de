#pragma once

// Chooses the priority of all threads, from 0, "only when nothing else runs", to 5, "real time"; 2 is the normal one.
// Only an administrator may raise it. Other numbers do nothing.
void ChoosePriority(int priorityClass);
