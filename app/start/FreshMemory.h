// app/start/FreshMemory.h
#pragma once

// A start touches some thousand pages for the first time, and the system prepares each of them when that happens. That
// takes a good part of the start, most of all in a virtual machine. From now on the heap has large pages.
void TakeLargePages();
