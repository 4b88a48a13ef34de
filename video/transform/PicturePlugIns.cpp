/*
 * Swaps the callback of a place under the lock; copies handed out by Current keep a replaced one
 * alive meanwhile.
 */
#include "video/transform/PicturePlugIns.h"

void TPicturePlugIns::Set(TPlace place, TRun run)
{
    std::lock_guard hold(lock);
    if (!run && !current[place])
        return; // nothing is planned anew for it
    current[place] = run ? std::make_shared<const TRun>(std::move(run)) : nullptr;
    revision++;
}

TPicturePlugIns::TChoice TPicturePlugIns::Current() const
{
    std::lock_guard hold(lock);
    return current;
}
