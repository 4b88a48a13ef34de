// platform/threads/Urgency.h
#pragma once

#include <sys/resource.h>
#include <unistd.h>

// For a thread whose delay is heard: it goes before others, where the machine allows that.
inline void MakeThreadUrgent()
{
    constexpr int urgent = -10;
    setpriority(PRIO_PROCESS, id_t(gettid()), urgent);
}
