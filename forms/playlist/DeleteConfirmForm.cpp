#include "forms/playlist/DeleteConfirmForm.h"

#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/JoinedParts.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "forms/playlist/EntryFiles.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/Trash.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"
#include "playlist/PlayListOptions.h"
#include "widgets/Dialog.h"
#include "widgets/MessageForm.h"

#include <QCheckBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>

namespace {

constexpr TMessage cannotDelete { "CannotDeleteFile", "파일을 지울 수 없습니다." };
constexpr TMessage noTrash { "NoTrashThere", "그 디스크에는 휴지통이 없거나 남은 공간이 없습니다." };
constexpr TMessage movedToTrash { "MovedToTrashMsg", "휴지통으로 보냈습니다.\n%s" };

QStringList NamesOnly(QStringList files)
{
    for (QString& name : files)
        name = NameInFolder(name);
    return files;
}

class TDeleteConfirmForm : public TDialog {
public:
    TDeleteConfirmForm(TPlayListOptions& options, const QStringList& fileNames, bool hasTrash, QWidget* owner)
        : TDialog("DeleteConfirmForm", "경고", owner)
    {
        if (!hasTrash)
            Label("NoTrash", noTrash).setProperty("IsData", true);
        Label("Question", "선택한 파일을 지울까요?");
        QLabel& names = Label("FileName", ReadableNames(FirstOf(NamesOnly(fileNames))));
        names.setTextFormat(Qt::PlainText);
        names.setProperty("IsData", true);
        Switch("TntCheckBox1", "자막 파일도 함께 지웁니다.", options.DeleteWithSubtitle);
        if (hasTrash)
            Switch("TntCheckBox2", "지우는 대신 휴지통으로 보냅니다.", options.DeleteRecycleBin);
        Switch("TntCheckBox3", "재생 중인 파일을 지우면 다음 파일을 재생합니다.", options.AutoPlayDeleteFile);
        Buttons({ { "OkButton", "확인(&O)", Accept }, { "CancelButton", "취소(&C)", Cancel } });
        const auto makeDefault = [this](bool comesBack) {
            QPushButton& answer = Button(comesBack ? "OkButton" : "CancelButton");
            answer.setDefault(true);
            return &answer;
        };
        makeDefault(hasTrash && options.DeleteRecycleBin)->setFocus(); // else space switches the first box
        if (hasTrash)
            connect(findChild<QCheckBox*>("TntCheckBox2"), &QCheckBox::toggled, this, makeDefault);
    }

private:
    void Switch(const char* name, const QString& text, TOption<bool>& option) // holds however the question is answered
    {
        connect(
            &Check(name, text, bool(option)), &QCheckBox::toggled, this, [&option](bool isOn) { option.Set(isOn); });
    }
};

// The worker's.
struct TDeletion {
    QStringList Names;
    QStringList SubtitleExtensions;
    bool ToTrash;

    QStringList Gone = {};
    QStringList Deleted = {};                         // of these, the files
    std::vector<std::pair<QString, int>> Failed = {}; // with errno

    void Run()
    {
        for (const QString& name : std::as_const(Names)) {
            const bool isFile = IsWholeFile(name) && FileExists(name);
            if (!Discard(name))
                continue;
            Gone += name;
            if (isFile)
                Deleted += name;
            for (const QString& extension : isFile ? SubtitleExtensions : QStringList()) {
                Discard(WithExtension(name, extension));
                Discard(WithExtension(name, extension.toUpper())); // as cameras write it
            }
        }
    }

    bool Discard(const QString& name) // true also for what is no file of its own
    {
        if (!IsWholeFile(name))
            return true;
        const auto file = LookAt(name);
        if (file ? file->IsFolder || (ToTrash ? SendToRecycleBin(name) : RemoveFile(name)) : errno == ENOENT)
            return true;
        const int error = errno;
        Failed.emplace_back(name, error);
        return false;
    }
};

void ForgetEntries(TPlayer& player, const QStringList& fileNames, bool playsOn)
{
    TPlayList& list = *player.PlayList;
    std::vector<int> rows;
    for (const QString& name : fileNames) {
        for (const QString& entry : { name, "<0,0>" + name }) // a CUE sheet may have a file for each song
            std::ranges::copy(list.Entries().FindAll(entry), std::back_inserter(rows));
    }
    if (rows.empty())
        return;
    list.RemoveEntries(rows);
    const int behind = std::ranges::min(rows), next = std::min(behind, list.Count() - 1);
    list.Focus(next); // nobody has chosen it
    list.Select({ next });
    if (!playsOn || !player.Now.FileName.isEmpty())
        return;
    const auto playNext = [&list] {
        if (list.Count() > 0)
            list.PlaySelected();
    };
    if (behind >= list.Count() && player.Opening->Options.FindPrevNextFile)
        list.AddFolderNeighbour(FileOfEntry(list.LastPlayedFile()), false, playNext); // not back to what was kept
    else
        playNext();
}

void Delete(TPlayer& player, const QStringList& fileNames, bool toTrash)
{
    const auto& options = player.Options<TPlayListOptions>();
    const QString part = PlayingFile(player), playing = fileNames.contains(part) ? part : player.Now.FileName;
    const auto deletion = std::make_shared<TDeletion>(TDeletion { fileNames,
        options.DeleteWithSubtitle ? player.Opening->FileTypes.SubtitleExtensions() : QStringList(), toTrash });
    if (deletion->Names.contains(playing))
        player.Opening->EnterIdleState(options.AutoPlayDeleteFile); // else the next one leaves full screen
    player.PlayList->InBackground([deletion] { deletion->Run(); },
        [&player, &options, deletion, playing] {
            ForgetEntries(player, deletion->Gone, deletion->Gone.contains(playing) && options.AutoPlayDeleteFile);
            if (deletion->ToTrash && !deletion->Deleted.isEmpty())
                player.Host->ShowMessage(movedToTrash.With(ReadableNames(FirstOf(NamesOnly(deletion->Deleted)))));
            QStringList reasons;
            for (const auto& [name, error] : deletion->Failed)
                reasons += name + '\n' + (error == ENOTSUP ? noTrash.Text() : qt_error_string(error));
            if (!reasons.isEmpty())
                player.Host->ShowProblem(cannotDelete.Text() + '\n' + FirstOf(reasons));
        });
}

void Ask(TPlayer& player, const QStringList& fileNames, bool hasTrash, QWidget* owner)
{
    auto& options = player.Options<TPlayListOptions>();
    auto* form = new TDeleteConfirmForm(options, fileNames, hasTrash, owner);
    QObject::connect(form, &QDialog::accepted, form, [&player, &options, fileNames, hasTrash, owner] {
        if (hasTrash && options.DeleteRecycleBin)
            MoveToTrash(player, fileNames, owner);
        else
            Delete(player, fileNames, false);
    });
    form->Show();
}

} // namespace

void AskToDelete(TPlayer& player, const QStringList& fileNames, QWidget* owner) { Ask(player, fileNames, true, owner); }

void MoveToTrash(TPlayer& player, const QStringList& fileNames, QWidget* owner)
{
    const auto stuck = std::make_shared<QStringList>(fileNames);
    player.PlayList->InBackground(
        [stuck] {
            stuck->removeIf(
                [](const QString& name) { return !name.startsWith(u'/') || !FileExists(name) || HasRecycleBin(name); });
        },
        [&player, fileNames, stuck, owner = QPointer(owner)] {
            QStringList others = fileNames;
            others.removeIf([&](const QString& name) { return stuck->contains(name); });
            if (!others.isEmpty())
                Delete(player, others, true);
            if (!stuck->isEmpty())
                Ask(player, *stuck, false, owner ? owner.data() : player.Window);
        });
}
