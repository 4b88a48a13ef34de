// https://docs.kernel.org/userspace-api/landlock.html
#include "tests/storm/Fence.h"

#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

// The headers of Debian 12 end with the second version.
enum TVersion { WithMoves = 2, WithTruncation = 3, WithPorts = 4, WithSignals = 6 };
// connectToPort and sendSignals are both 2 but don't clash, since they go into different fields of
// TRules.
constexpr uint64_t truncation = 1 << 14, bindPort = 1, connectToPort = 2, sendSignals = 2;
constexpr auto portRule = landlock_rule_type(2);

struct TRules {
    uint64_t Files, Ports, Scope;
};
struct TPortRule {
    uint64_t Allowed, Port;
};

// If the place can't be opened, the descriptor is -1, the kernel refuses the rule and the result
// is false.
bool AllowWriting(int rules, const char* place, uint64_t what)
{
    const int descriptor = open(place, O_PATH | O_CLOEXEC);
    const landlock_path_beneath_attr rule { what, descriptor };
    const bool isAdded = syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0) == 0;
    close(descriptor);
    return isAdded;
}

} // namespace

bool StayInside(const char* folder, uint16_t port)
{
    const long version = syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION);
    if (version < 1)
        return false;
    const uint64_t change = LANDLOCK_ACCESS_FS_WRITE_FILE | (version >= WithTruncation ? truncation : 0);
    uint64_t everything = change;
    // The rights to remove and to make things are neighbouring bits, so doubling walks through
    // them all.
    for (uint64_t right = LANDLOCK_ACCESS_FS_REMOVE_DIR; right <= LANDLOCK_ACCESS_FS_MAKE_SYM; right <<= 1)
        everything |= right;
    if (version >= WithMoves)
        everything |= LANDLOCK_ACCESS_FS_REFER;

    TRules rules { everything, bindPort | connectToPort, sendSignals };
    // A kernel refuses set fields that it doesn't know, so it gets only its own part: version 3
    // takes 8 bytes, version 5 takes 16, version 6 all 24.
    const size_t size = version >= WithSignals ? sizeof rules : version >= WithPorts ? 16 : 8;
    const int fence = int(syscall(SYS_landlock_create_ruleset, &rules, size, 0));
    // A rule for a file can't carry rights that concern folders, so /dev/null gets only `change`.
    if (fence < 0 || !AllowWriting(fence, folder, everything) || !AllowWriting(fence, "/dev/null", change))
        return false;
    AllowWriting(fence, "/dev/shm", everything); // sound and pictures go through it
    const TPortRule open { connectToPort, port };
    if (version >= WithPorts && port && syscall(SYS_landlock_add_rule, fence, portRule, &open, 0) != 0)
        return false;
    // Without privileges the kernel accepts the fence only after no_new_privs is set, so prctl
    // comes first.
    const bool isClosed =
        prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && syscall(SYS_landlock_restrict_self, fence, 0) == 0;
    close(fence);
    return isClosed;
}
