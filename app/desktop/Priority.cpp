#include "app/desktop/Priority.h"

#include <sys/resource.h>

#include <filesystem>

// Each thread has its own here, and hands it down to those that it starts.
void ChoosePriority(int priorityClass)
{
    constexpr int niceness[] = { 19, 10, 0, -5, -10, -20 };
    if (priorityClass < 0 || priorityClass >= int(std::size(niceness)))
        return;
    std::error_code ignored;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task", ignored))
        (void)setpriority(PRIO_PROCESS, id_t(std::atoi(thread.path().filename().c_str())), niceness[priorityClass]);
}
