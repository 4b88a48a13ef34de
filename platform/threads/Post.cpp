#include "platform/threads/Post.h"

#include <climits>

namespace {

std::mutex waitingLock;
std::set<std::pair<QObject*, int>> waiting; // guarded by waitingLock

} // namespace

bool WaitingPosts::Enter(QObject* to, int key)
{
    std::lock_guard hold(waitingLock);
    if (!waiting.insert({ to, key }).second)
        return false;
    // A receiver that dies takes its posts with it; the next object at its address starts afresh.
    if (waiting.insert({ to, INT_MIN }).second) {
        QObject::connect(
            to, &QObject::destroyed, to,
            [to] {
                std::lock_guard hold(waitingLock);
                waiting.erase(waiting.lower_bound({ to, INT_MIN }), waiting.upper_bound({ to, INT_MAX }));
            },
            Qt::DirectConnection);
    }
    return true;
}

void WaitingPosts::Leave(QObject* to, int key)
{
    std::lock_guard hold(waitingLock);
    waiting.erase({ to, key });
}
