/*
 * Notices when an interface stops answering and prints what the threads are doing then. backtrace
 * sees just the calling thread, so ShowThreads sends the other threads a real-time signal, whose
 * handler prints the stack and posts a semaphore that the sender waits for. Look compares the
 * clock with the last call of Answers and aborts after a long silence. The constructor prepares
 * semaphore and handlers, which ShowThreads relies on.
 */
#include "tests/storm/Watch.h"

#include <QByteArray>

#include <csignal>
#include <cstdio>
#include <dirent.h>
#include <execinfo.h>
#include <fstream>
#include <semaphore.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace std::chrono_literals;

// Weak, so its address is null when no sanitizer is linked in; hence the tests before it is used.
extern "C" void __sanitizer_print_stack_trace() __attribute__((weak));

namespace {

constexpr auto isSlow = 3s; // of a machine with other work: only worth a line
constexpr auto isHanging = 60s;

const int showStack = SIGRTMAX - 1;
sem_t isShown;

void PrintStack()
{
    if (__sanitizer_print_stack_trace) {
        __sanitizer_print_stack_trace();
        return;
    }
    void* calls[64];
    backtrace_symbols_fd(calls, backtrace(calls, std::size(calls)), STDERR_FILENO);
}

std::string NameOf(int thread)
{
    std::string name;
    std::getline(std::ifstream("/proc/self/task/" + std::to_string(thread) + "/comm"), name);
    return name;
}

std::vector<int> OtherThreads()
{
    std::vector<int> threads;
    DIR* folder = opendir("/proc/self/task");
    while (const dirent* entry = readdir(folder)) {
        const int thread = std::atoi(entry->d_name);
        // atoi makes 0 of "." and "..", which are no threads.
        if (thread && thread != gettid())
            threads.push_back(thread);
    }
    closedir(folder);
    return threads;
}

// Until the process has ended: Qt's for the bus, and Mesa's, which let no signal through.
bool IsOfLibrary(int thread)
{
    std::ifstream status("/proc/self/task/" + std::to_string(thread) + "/status");
    for (std::string line; std::getline(status, line);) {
        if (line == "Name:\tQDBusConnection")
            return true;
        // The mask is hexadecimal, and bit n - 1 stands for signal n. Its digits begin at index 8,
        // behind "SigBlk:" and a tab.
        if (line.starts_with("SigBlk:"))
            return std::stoull(line.substr(8), nullptr, 16) >> (showStack - 1) & 1;
    }
    return true; // it has just ended
}

void ShowThread(int thread)
{
    std::fprintf(stderr, "Thread %d \"%s\":\n", thread, NameOf(thread).c_str());
    timespec end;
    clock_gettime(CLOCK_REALTIME, &end);
    end.tv_sec += 3; // it may just have ended, or let no signal through
    if (syscall(SYS_tgkill, getpid(), thread, showStack) == 0)
        sem_timedwait(&isShown, &end);
}

// What the sanitizer does by itself.
void ShowFaults()
{
    if (__sanitizer_print_stack_trace)
        return;
    for (const int signal : { SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT }) {
        std::signal(signal, [](int number) {
            // The default action is back before anything is printed, so that raise ends the
            // process by the same signal instead of coming here again.
            std::signal(number, SIG_DFL);
            std::fprintf(stderr, "A fault: signal %d in \"%s\"\n", number, NameOf(gettid()).c_str());
            PrintStack();
            std::raise(number);
        });
    }
}

} // namespace

TWatch::TWatch()
{
    sem_init(&isShown, 0, 0);
    std::signal(showStack, [](int) {
        PrintStack();
        sem_post(&isShown);
    });
    ShowFaults();
}

void TWatch::Answers() { answered = std::chrono::steady_clock::now(); }

void TWatch::ShowThreads()
{
    for (const int thread : OtherThreads())
        ShowThread(thread);
}

void TWatch::Look(std::stop_token stop)
{
    // `reported` is the last answer whose silence got its line, so that one silence gives one
    // line: after an answer at 10 s it comes soon after 13 s, and not again before a newer answer.
    // It starts with the first value, so a slow start gives no line, but a hanging one still
    // aborts.
    for (auto reported = answered.load(); !stop.stop_requested(); std::this_thread::sleep_for(100ms)) {
        const auto last = answered.load();
        const auto silence = std::chrono::steady_clock::now() - last;
        if (silence > isHanging) {
            std::fprintf(stderr, "A FAULT: the interface hangs\n");
            ShowThreads();
            std::abort();
        }
        if (silence > isSlow && std::exchange(reported, last) != last)
            std::fprintf(stderr, "The interface is slow\n"); // where, can't be asked: that may stop it for ever
    }
}

void TWatch::ExpectNoThreads(std::chrono::seconds atMost)
{
    const auto end = std::chrono::steady_clock::now() + atMost;
    while (!std::ranges::all_of(OtherThreads(), IsOfLibrary)) {
        if (std::chrono::steady_clock::now() < end) {
            std::this_thread::sleep_for(10ms);
            continue;
        }
        std::fprintf(stderr, "A FAULT: threads are left over\n");
        ShowThreads();
        std::abort();
    }
}
