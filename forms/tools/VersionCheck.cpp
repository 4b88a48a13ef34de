#include "forms/tools/VersionCheck.h"

#include "core/texts/MessageTable.h"
#include "platform/text/Files.h"
#include "platform/threads/Post.h"

#include <QCoreApplication>

namespace {

constexpr TMessage currentIsNewest { "CurrentIsNewest", "최신 버전을 사용하고 있습니다." };
constexpr TMessage cannotGetUpdateInfoMsg { "CannotGetUpdateInfoMsg", "업데이트 정보를 가져올 수 없습니다." };

// What earlier downloads left. Folders may be somebody's.
void CleanTemporaryFolder()
{
    for (const FileEntry& entry : ListFolder(UserFolder() + "temp")) {
        if (!entry.IsFolder)
            RemoveFile(entry.Name);
    }
}

} // namespace

QString TVersionCheck::TextOf(TAnswer answer)
{
    return answer == IsNewest ? currentIsNewest : answer == Failed ? cannotGetUpdateInfoMsg : QString();
}

void TVersionCheck::Start(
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
