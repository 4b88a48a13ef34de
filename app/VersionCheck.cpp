#include "app/VersionCheck.h"

#include "app/MessageForm.h"
#include "core/MessageTable.h"
#include "platform/text/Files.h"
#include "platform/threads/Post.h"

#include <QCoreApplication>

// What earlier downloads left in the user's own folder.
static void CleanTemporaryFolder()
{
    for (const FileEntry& entry : ListFolder(UserFolder() + "temp")) {
        if (!entry.IsFolder)
            RemoveFile(entry.Name);
    }
}

TVersionCheck::TVersionCheck(std::function<TAnswer(std::stop_token)> ask, std::function<void()> showNewer)
    : ask(std::move(ask))
    , showNewer(std::move(showNewer))
{
}

void TVersionCheck::Start(bool saysAll)
{
    if (std::exchange(isRunning, true))
        return;
    worker = std::jthread([this, saysAll, alive = std::weak_ptr(alive)](std::stop_token stop) {
        CleanTemporaryFolder();
        const TAnswer answer = ask(stop);
        Post(qApp, [this, saysAll, answer, alive] {
            if (alive.expired())
                return;
            isRunning = false;
            if (answer == HasNewer)
                showNewer();
            else if (saysAll)
                WideMessageDlg(answer == IsNewest ? Texts::CurrentIsNewest : Texts::CannotGetUpdateInfoMsg,
                    answer == IsNewest ? InformationMessage : WarningMessage);
        });
    });
}
