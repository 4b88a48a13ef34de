#include "forms/tools/VerChkThread.h"

#include "core/texts/MessageTable.h"
#include "platform/text/Files.h"
#include "platform/threads/Post.h"

#include <QCoreApplication>

namespace {

// What earlier downloads left. Folders may be somebody's.
void CleanTemporaryFolder()
{
    for (const FileEntry& entry : ListFolder(UserFolder() + "temp")) {
        if (!entry.IsFolder)
            RemoveFile(entry.Name);
    }
}

} // namespace

QString TVerChkThread::TextOf(TAnswer answer)
{
    return answer == IsNewest ? Texts::CurrentIsNewest : answer == Failed ? Texts::CannotGetUpdateInfoMsg : QString();
}

void TVerChkThread::Start(
    std::function<TAnswer(std::stop_token)> ask, bool byHand, std::function<void(TAnswer)> answered)
{
    if (std::exchange(isRunning, true))
        return;
    worker = std::jthread([this, ask, byHand, answered, alive = std::weak_ptr(alive)](std::stop_token stop) {
        CleanTemporaryFolder();
        const TAnswer answer = ask(stop);
        Post(qApp, [this, byHand, answered, answer, alive] {
            if (alive.expired())
                return;
            isRunning = false;
            if (byHand || answer == HasNewer)
                answered(answer);
        });
    });
}
