#include "forms/playlist/DeleteConfirmForm.h"

#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"

#include <QLabel>
#include <QStandardPaths>

namespace {

constexpr TMessage cannotDelete { "CannotDeleteFile", "파일을 지울 수 없습니다." };

// The toolkit would take a name that isn't UTF-8 for another file's. And where the folder that holds the trash isn't
// there yet, it would put the file into the working folder.
bool Discard(const QString& name, bool toTrash)
{
    if (!toTrash)
        return RemoveFile(name);
    MakeFolders(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
    return name.isValidUtf16() && QFile::moveToTrash(name);
}

void ForgetEntries(TPlayer& player, const QString& fileName, bool playsOn)
{
    TPlayList& list = *player.PlayList;
    const std::vector<int> rows = list.Entries().FindAll(fileName);
    if (rows.empty())
        return;
    list.RemoveEntries(rows);
    if (list.Count() == 0)
        return;
    list.SelectRow(std::min(rows.front(), list.Count() - 1));
    if (playsOn && player.Now.FileName.isEmpty())
        list.PlaySelected();
}

} // namespace

TDeleteConfirmForm::TDeleteConfirmForm(TPlayer& player, const QString& fileName, QWidget* owner)
    : TDialog("DeleteConfirmForm", "경고", owner)
{
    auto& options = player.Options<TPlayListOptions>();
    Label("Question", "선택한 파일을 지울까요?");
    QLabel& name = Label("FileName", ReadableNames(NameInFolder(fileName)));
    name.setTextFormat(Qt::PlainText);
    name.setProperty("IsData", true);
    Check("TntCheckBox1", "자막 파일도 같이 지움니다.", options.DeleteWithSubtitle);
    Check("TntCheckBox2", "삭제 대신 휴지통으로 보냅니다.", options.DeleteRecycleBin);
    Check("TntCheckBox3", "재생중인 파일 삭제시 다음 파일 자동 재생", options.AutoPlayDeleteFile);
    Buttons({ { "OkButton", "확인(&O)", Accept }, { "CancelButton", "취소(&C)", Cancel } });
}

void DeleteListedFile(TPlayer& player, const QString& fileName)
{
    const auto& options = player.Options<TPlayListOptions>();
    const bool wasPlaying = fileName == player.Now.FileName;
    if (wasPlaying)
        player.Opening->EnterIdleState();
    const QStringList extensions =
        options.DeleteWithSubtitle ? player.Opening->FileTypes.SubtitleExtensions() : QStringList();
    const auto isGone = std::make_shared<bool>();
    player.PlayList->InBackground(
        [isGone, fileName, extensions, toTrash = bool(options.DeleteRecycleBin)] {
            *isGone = !FileExists(fileName) || Discard(fileName, toTrash);
            for (const QString& extension : *isGone ? extensions : QStringList()) {
                if (const QString subtitle = WithExtension(fileName, extension); FileExists(subtitle))
                    Discard(subtitle, toTrash);
            }
        },
        [&player, isGone, fileName, playsOn = wasPlaying && options.AutoPlayDeleteFile] {
            if (*isGone)
                ForgetEntries(player, fileName, playsOn);
            else
                player.Host->ShowProblem(fileName + '\n' + cannotDelete);
        });
}
