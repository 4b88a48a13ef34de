#include "core/ProcessorUsage.h"

#include <fstream>
#include <sstream>

namespace {

struct TTicks {
    int64_t All = 0, Idle = 0;
};

std::mutex lock;
std::vector<TTicks> previous, current; // guarded by lock

// "cpu0 user nice system idle iowait irq softirq steal", see proc(5). What follows is counted in these already.
std::vector<TTicks> ReadTicks()
{
    std::vector<TTicks> processors;
    std::ifstream file("/proc/stat");
    for (std::string line; std::getline(file, line) && line.starts_with("cpu");) {
        std::istringstream fields(line);
        std::string name;
        if (fields >> name; name == "cpu") // their sum
            continue;
        TTicks& ticks = processors.emplace_back();
        int64_t count = 0;
        for (int field = 0; field < 8 && fields >> count; field++) {
            ticks.All += count;
            ticks.Idle += field == 3 || field == 4 ? count : 0;
        }
    }
    return processors;
}

} // namespace

int GetProcessorCount()
{
    std::lock_guard hold(lock);
    if (current.empty())
        current = ReadTicks();
    return int(current.size());
}

void SampleProcessorTimes()
{
    std::lock_guard hold(lock);
    if (auto ticks = ReadTicks(); !ticks.empty())
        previous = std::exchange(current, std::move(ticks));
}

int GetProcessorUsage(int index)
{
    std::lock_guard hold(lock);
    if (index < 0 || size_t(index) >= std::min(previous.size(), current.size()))
        return 0;
    const TTicks &from = previous[size_t(index)], &to = current[size_t(index)];
    return to.All > from.All ? std::clamp(int(100 - 100 * (to.Idle - from.Idle) / (to.All - from.All)), 0, 100) : 0;
}
