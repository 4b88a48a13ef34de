#pragma once

#include <sys/resource.h>
#include <unistd.h>

// For a thread whose delay is heard: it goes before others, where the machine allows that.
inline void MakeThreadUrgent()
{
    constexpr int urgent = -10;
    setpriority(PRIO_PROCESS, id_t(gettid()), urgent);
}

// For one that must not take the processor from what is seen and heard. The threads that it starts are the same.
inline void MakeThreadPatient()
{
    constexpr int behind = 5;
    setpriority(PRIO_PROCESS, id_t(gettid()), getpriority(PRIO_PROCESS, id_t(gettid())) + behind);
}
