// The calls by which programs reach devices. Those for other files go on to the system.
#include "tests/standins/StandIn.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <thread>

namespace {

std::mutex lock;
// Keyed by the descriptor that Open gave out. The map holds one share of a device and a call in
// progress holds another, so a close on another thread cannot destroy a device in use.
std::map<int, std::shared_ptr<TStandIn>> opened; // guarded by lock

// The toolkit's handler of signals reads and closes files too, perhaps on the thread that holds the lock.
class THold {
public:
    // Signals are blocked before the lock is taken and let in again after it is released. In the
    // other order a handler could run on this thread while it holds the lock, call read or close,
    // and wait for itself for ever, as the mutex is not recursive.
    THold()
    {
        sigset_t all;
        sigfillset(&all);
        pthread_sigmask(SIG_BLOCK, &all, &before);
        lock.lock();
    }
    ~THold()
    {
        lock.unlock();
        pthread_sigmask(SIG_SETMASK, &before, nullptr);
    }

private:
    sigset_t before;
};

// RTLD_NEXT looks past this object, so the result is the system's function and not the one of the
// same name below, which would end up calling itself.
template <class Function> Function* System(const char* name)
{
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

std::shared_ptr<TStandIn> Find(int file)
{
    const THold hold;
    const auto found = opened.find(file);
    return found == opened.end() ? nullptr : found->second;
}

// Turns the kernel's manner of reply into the C library's: -EBUSY becomes -1 with errno set to
// EBUSY, while zero and above pass as they are.
int Answer(long result)
{
    if (result >= 0)
        return int(result);
    errno = int(-result);
    return -1;
}

void Wait() { std::this_thread::sleep_for(std::chrono::milliseconds(2)); }

// Nothing: the name is no device of ours.
std::pair<std::string, std::string> FolderAndPart(const char* path)
{
    const char* const root = std::getenv("STANDIN_DEVICES");
    const std::string name = path ? path : "";
    const std::string device = "/dev/", tuners = "/dev/dvb/";
    if (!root || name.compare(0, device.size(), device) != 0)
        return {};
    const bool isTuner = name.compare(0, tuners.size(), tuners) == 0;
    const std::string rest = name.substr(isTuner ? tuners.size() : device.size());
    if (!isTuner && rest.compare(0, 5, "video") != 0 && rest.compare(0, 3, "vbi") != 0)
        return {};
    const size_t slash = rest.find('/');
    // "/dev/video0" and "/dev/vbi0" both lead to the folder "video0" and differ in the part,
    // "video0" or "vbi0". "/dev/dvb/adapter0/frontend0" gives the folder "adapter0" and the part
    // "frontend0".
    const std::string kind = isTuner ? rest.substr(0, slash) : "video" + rest.substr(rest.find_first_of("0123456789"));
    return { std::string(root) + '/' + kind, isTuner && slash != rest.npos ? rest.substr(slash + 1) : rest };
}

int Open(const char* path, int flags, mode_t mode, const char* call)
{
    const auto [folder, part] = FolderAndPart(path);
    if (folder.empty())
        return System<int(const char*, int, ...)>(call)(path, flags, mode);
    if (!Exists(folder + "/device.txt") || Exists(folder + "/gone"))
        return Answer(-ENOENT);
    if (Exists(folder + "/forbidden"))
        return Answer(-EACCES);
    // An empty memory file gives a real descriptor, so its number clashes with no other open file
    // and fcntl can keep the blocking mode in it.
    const int file = memfd_create("device", flags & O_CLOEXEC ? MFD_CLOEXEC : 0);
    const bool isVideo = part.compare(0, 5, "video") == 0, isCaptions = part.compare(0, 3, "vbi") == 0;
    const auto device = isVideo ? OpenCamera(folder, file)
        : isCaptions            ? OpenCaptions(folder)
                                : OpenTuner(folder, part, (flags & O_ACCMODE) == O_RDONLY);
    if (!device) {
        close(file);
        return Answer(part.compare(0, 8, "frontend") == 0 ? -EBUSY : -ENOENT);
    }
    (void)fcntl(file, F_SETFL, flags & O_NONBLOCK);
    const THold hold;
    opened[file] = device;
    return file;
}

long Read(int file, void* to, size_t size, const std::shared_ptr<TStandIn>& device)
{
    for (;;) {
        const long result = device->Read(to, size);
        // The mode is asked for again on each round, so an fcntl after opening counts. A blocking
        // caller stays here, asking every 2 ms, until the device has something or fails.
        if (result != -EAGAIN || fcntl(file, F_GETFL) & O_NONBLOCK)
            return Answer(result);
        Wait();
    }
}

int Poll(pollfd* files, nfds_t count, int timeout)
{
    static auto* const system = System<int(pollfd*, nfds_t, int)>("poll");
    std::vector<std::shared_ptr<TStandIn>> devices(count);
    bool isOurs = false;
    for (nfds_t i = 0; i < count; i++)
        isOurs |= (devices[i] = Find(files[i].fd)) != nullptr;
    if (!isOurs)
        return system(files, count, timeout);
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(timeout);
    for (;;) {
        std::vector<pollfd> others(files, files + count);
        for (nfds_t i = 0; i < count; i++) {
            // The system's poll passes over negative descriptors and reports 0 for them. Left in,
            // the memory file behind a device would look readable at all times.
            if (devices[i])
                others[i].fd = -1;
        }
        int ready = system(others.data(), count, 0);
        for (nfds_t i = 0; i < count; i++) {
            files[i].revents =
                devices[i] && devices[i]->HasMore() ? short(files[i].events & (POLLIN | POLLPRI)) : others[i].revents;
            ready += devices[i] && files[i].revents;
        }
        // A timeout of 0 looks once. A negative one puts the end in the past, so its sign is
        // tested first and the loop goes on until something is ready.
        if (ready || (timeout >= 0 && std::chrono::steady_clock::now() >= end))
            return ready;
        Wait();
    }
}

} // namespace

extern "C" {

#define OPEN(name)                                                                                                     \
    int name(const char* path, int flags, ...)                                                                         \
    {                                                                                                                  \
        va_list more;                                                                                                  \
        va_start(more, flags);                                                                                         \
        const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? mode_t(va_arg(more, int)) : 0;                             \
        va_end(more);                                                                                                  \
        return Open(path, flags, mode, #name);                                                                         \
    }
OPEN(open)
OPEN(open64)
int __open_2(const char* path, int flags) { return Open(path, flags, 0, "open"); }
int __open64_2(const char* path, int flags) { return Open(path, flags, 0, "open64"); }

int close(int file)
{
    std::shared_ptr<TStandIn> device; // ends without the lock
    {
        // The entry goes before the descriptor does. The other way round, another thread could be
        // given the freed number for a new device and have its entry erased here.
        const THold hold;
        if (const auto found = opened.find(file); found != opened.end()) {
            device = found->second;
            opened.erase(found);
        }
    }
    static auto* const system = System<int(int)>("close");
    return system(file);
}

int ioctl(int file, unsigned long request, ...) noexcept
{
    va_list more;
    va_start(more, request);
    // Fetched as a pointer whatever the request is. Requests that carry a plain number, such as
    // FE_SET_TONE, have it in the pointer's own bits.
    void* const about = va_arg(more, void*);
    va_end(more);
    static auto* const system = System<int(int, unsigned long, ...)>("ioctl");
    const auto device = Find(file);
    if (!device)
        return system(file, request, about);
    for (;;) {
        const int result = device->Command(request, about);
        if (result != -EAGAIN || fcntl(file, F_GETFL) & O_NONBLOCK)
            return Answer(result);
        Wait();
    }
}

ssize_t read(int file, void* to, size_t size)
{
    static auto* const system = System<ssize_t(int, void*, size_t)>("read");
    const auto device = Find(file);
    return device ? Read(file, to, size, device) : system(file, to, size);
}
// Programs built with fortified calls come here in place of read, so this needs an entry of its
// own for them to reach devices.
ssize_t __read_chk(int file, void* to, size_t size, size_t) { return read(file, to, size); }

int poll(pollfd* files, nfds_t count, int timeout) { return Poll(files, count, timeout); }
int __poll_chk(pollfd* files, nfds_t count, int timeout, size_t) { return Poll(files, count, timeout); }

} // extern "C"
