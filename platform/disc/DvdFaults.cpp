// Without <cassert>, which says that this function never throws.
#include "platform/disc/DvdFaults.h"

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <ctime>

#include <dlfcn.h>
#include <ucontext.h>
#include <unistd.h>

namespace {

thread_local int guards = 0;  // of this thread, as the next
thread_local int seconds = 0; // of processor time since the last guard

#ifdef __x86_64__

// Between two instructions of libdvdnav. Other libraries may hold a lock.
void Tick(int, siginfo_t*, void* context)
{
    constexpr int most = 2; // for what takes milliseconds
    const auto* const at = reinterpret_cast<void*>(static_cast<ucontext_t*>(context)->uc_mcontext.gregs[REG_RIP]);
    Dl_info module {};
    if (guards > 0 && ++seconds > most && dladdr(at, &module) && std::strstr(module.dli_fname, "libdvdnav"))
        throw DvdFault();
}

// After each second of the thread's processor time.
class Ticker {
public:
    Ticker()
    {
        const int signal = SIGRTMIN + 4;
        struct sigaction action { };
        action.sa_sigaction = Tick;
        action.sa_flags = SA_SIGINFO | SA_NODEFER | SA_RESTART; // it may never return
        sigaction(signal, &action, nullptr);
        sigevent event {};
        event.sigev_notify = SIGEV_THREAD_ID;
        event.sigev_signo = signal;
        event._sigev_un._tid = gettid();
        hasTimer = timer_create(CLOCK_THREAD_CPUTIME_ID, &event, &timer) == 0;
        const itimerspec each { { 1, 0 }, { 1, 0 } };
        if (hasTimer)
            timer_settime(timer, 0, &each, nullptr);
    }
    ~Ticker()
    {
        if (hasTimer)
            timer_delete(timer);
    }

private:
    timer_t timer {};
    bool hasTimer = false;
};

#else
struct Ticker { };
#endif

} // namespace

DvdGuard::DvdGuard()
{
    [[maybe_unused]] static thread_local const Ticker ticker;
    guards++;
    seconds = 0;
}
DvdGuard::~DvdGuard() { guards--; }

// Takes the place of the C library's function in all libraries. By its name, compilers think that it never throws.
extern "C" [[noreturn]] void FailAssertion(const char*, const char*, unsigned, const char*) __asm__("__assert_fail");
void FailAssertion(const char* what, const char* file, unsigned line, const char* function)
{
    if (guards > 0)
        throw DvdFault();
    using Function = void (*)(const char*, const char*, unsigned, const char*);
    if (const auto real = reinterpret_cast<Function>(dlsym(RTLD_NEXT, "__assert_fail")))
        real(what, file, line, function);
    std::abort();
}
