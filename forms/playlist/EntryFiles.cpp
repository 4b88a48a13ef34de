#include "forms/playlist/EntryFiles.h"

#include "core/AppPaths.h"
#include "core/Browser.h"
#include "core/texts/SharedTexts.h"
#include "engine/Bookmarks.h"
#include "engine/EngineHost.h"
#include "engine/History.h"
#include "engine/Opening.h"
#include "forms/playlist/PlayListSide.h"
#include "forms/tools/ChoiceDialogs.h"
#include "forms/tools/FileQuestion.h"
#include "forms/tools/OpenDialog.h"
#include "forms/tools/URLInputForm.h"
#include "platform/disc/DiscTrack.h"
#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "playlist/Albums.h"
#include "playlist/FolderFiles.h"
#include "playlist/MountedShares.h"
#include "playlist/PlayList.h"
#include "video/source/PictureFiles.h"
#include "widgets/MessageForm.h"

#include <QApplication>
#include <QComboBox>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QPushButton>
#include <QSet>

namespace {

constexpr TMessage playListFilter { "PlayListFilter",
    "asx 파일(*.asx)|*.asx|m3u 파일(*.m3u)|*.m3u|pls 파일(*.pls)|*.pls|vpl 파일(*.vpl)|*.vpl" };
constexpr TMessage errorSavePlayListMsg { "ErrorSavePlayListMsg", "위 파일을 저장할 수 없습니다." };
constexpr TMessage addURLFileMsg { "AddURLFileMsg", "파일 이름이나 주소 추가" };
constexpr TMessage modifyUrlFileMsg { "ModifyUrlFileMsg", "파일 이름이나 주소 수정" };
constexpr TMessage renameFileTitle { "ReanmeFileTitle", "파일 이름이나 주소 수정" };
constexpr TMessage renameFilePrompt { "RenameFilePrompt", "파일 이름:" };
constexpr TMessage missingRemoved { "RemoveMissingMsg", "없는 파일을 목록에서 뺍니다." };
constexpr TMessage cannotRename { "CannotRenameFile", "파일 이름을 바꿀 수 없습니다." };
constexpr TMessage badName { "BadFileName", "파일 이름은 비어 있거나 \"/\"를 담을 수 없습니다." };
constexpr TMessage okText { "PlayListOk", "확인" };

// `then` is dropped when another album has come meanwhile.
void ForShownList(TPlayer& player, std::function<void()> work, std::function<void()> then)
{
    player.PlayList->InBackground(std::move(work), [&player, then, album = player.Albums->AlbumName()] {
        if (album == player.Albums->AlbumName())
            then();
    });
}

TURLInputForm& AskForName(TPlayer& player, const QString& caption, const QStringList& offered, bool asksForTitle)
{
    auto* form = new TURLInputForm(offered, player.PlayListSide->Owner(), asksForTitle);
    form->Show();
    form->setWindowTitle(caption);
    form->Button("OkButton").setText(okText);
    return *form;
}

} // namespace

TChosenEntry::TChosenEntry(const TPlayList& list)
    : TChosenEntry(list, list.Focused())
{
}

TChosenEntry::TChosenEntry(const TPlayList& list, int row)
    : Row(row)
    , FileName(list.GetEntryFileName(Row))
{
}

int TChosenEntry::RowIn(const TPlayList& list) const { return list.Entries().Find(FileName, Row); }

bool IsWholeFile(const QString& name)
{
    return name.startsWith(u'/') && !IsDiscTrack(name) && !MatchesMask(name, u"*.IFO");
}

// ---- adding ---------------------------------------------------------------------------------------

void AddNames(TPlayer& player, QStringList names, int position, TAdding how)
{
    struct TFound {
        std::vector<TPlayListEntry> Placed, Appended;
    };
    const auto found = std::make_shared<TFound>();
    if (how == TAdding::Chosen)
        std::ranges::sort(
            names, [](const QString& one, const QString& other) { return CompareNatural(one, other) < 0; });
    TPlayList& list = *player.PlayList;
    const auto find = [found, names, how, lists = list.Settings()] {
        std::vector<TPlayListEntry> photos;
        for (const QString& name : NamesOnMountedShares(names)) {
            if (auto several = EntriesOfName(name, lists))
                std::ranges::move(*several, std::back_inserter(found->Placed));
            else if (how == TAdding::Chosen)
                found->Appended.push_back({ name });
            else if (names.size() > 1 && !IsWebAddress(name) && MatchesMask(name, u"*.RAR;*.ZIP"))
                continue; // it holds papers or photos. One by itself is still tried, and says what it lacks.
            else if (IsWebAddress(name) || IsMediaFile(name, lists.MediaFileMask))
                found->Placed.push_back({ name });
            else if (IsPhoto(name))
                photos.push_back({ name });
        }
        LeaveOutFilesOf(found->Placed, found->Appended);
        if (names.size() > 1) // a list by itself may have a part and the whole
            LeaveOutFilesOf(found->Placed, found->Placed);
        if (found->Placed.empty()) // photos count where nothing else does, as in a folder
            found->Placed = std::move(photos);
    };
    ForShownList(player, find, [&list, found, position, how] {
        const TPlayList::TUpdate update(list);
        const std::vector<int> rows = list.AddEntries(std::move(found->Placed), position);
        if (how == TAdding::Dropped && position >= 0 && !rows.empty())
            list.SelectRow(rows.front());
        list.AddEntries(std::move(found->Appended));
    });
}

void AskForFilesToAdd(TPlayer& player)
{
    const TPlayList& list = *player.PlayList;
    const QString last = FileOfEntry(list.GetEntryFileName(list.Count() - 1)); // more often comes from the same folder
    TWideOpenDialog& dialog = ShowOpenDialog(player, FolderOfFile(last), player.PlayListSide->Owner());
    dialog.OnlyAdds = true;
    dialog.OnChosen = [&player](const QStringList& names) {
        AddNames(player, names, player.PlayList->Focused(), TAdding::Chosen);
    };
}

void AskForFolderToAdd(TPlayer& player)
{
    const TPlayList& list = *player.PlayList;
    const QString last = list.Count() > 0 ? list.GetEntryFileName(list.Count() - 1) : player.Now.FileName;
    TBrowseFolderDialog { Texts::SelectFolderStr, FolderOfFile(last) }.Execute(player.PlayListSide->Owner(),
        [&player](const QString& folder) { AddNames(player, { folder }, -1, TAdding::Chosen); });
}

void AskForNameToAdd(TPlayer& player)
{
    TURLInputForm& form = AskForName(player, addURLFileMsg, player.Opening->Addresses.List(), true);
    form.OnChosen = [&player, &form](const QString& name) { player.PlayList->AddEntry({ name, form.Title() }); };
    form.OnBrowse = [&player] { AskForFilesToAdd(player); };
}

// ---- changing -------------------------------------------------------------------------------------

void AskForOtherFile(TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    const TChosenEntry entry(list);
    AskForFiles(player.PlayListSide->Owner(),
        { .Filter = player.Opening->FileTypes.OpenDialogFilter(), .Start = entry.FileName },
        [&list, entry](const QStringList& names) {
            const int row = entry.RowIn(list);
            if (row < 0)
                return;
            if (list.At(row).Title == DisplayNameOfPath(entry.FileName)) // it only repeats the old name
                list.RetitleEntry(row, DisplayNameOfPath(names.first()));
            list.SetEntryFileName(row, names.first());
        });
}

void AskForOtherName(TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    const TChosenEntry entry(list);
    TURLInputForm& form = AskForName(player, modifyUrlFileMsg, { entry.FileName }, false);
    form.OnChosen = [&list, entry](const QString& name) {
        const int row = entry.RowIn(list);
        if (row < 0)
            return;
        if (list.GetEntryTitle(row) == DisplayNameOfPath(entry.FileName))
            list.RetitleEntry(row, DisplayNameOfPath(name));
        list.SetEntryFileName(row, name);
    };
    form.OnBrowse = [&player] { AskForOtherFile(player); };
}

void AskToRenameFile(TPlayer& player)
{
    const QString from = TChosenEntry(*player.PlayList).FileName;
    const auto rename = [&player, from](const QString& name) {
        const QString to = FolderOfFile(from) + name;
        if (name.isEmpty() || name.contains(u'/')) {
            player.Host->ShowProblem(badName);
            return;
        }
        if (to == from)
            return;
        const auto error = std::make_shared<int>();
        player.PlayList->InBackground([error, from, to] { *error = RenameFile(from, to) ? 0 : errno; },
            [&player, error, from, to] {
                if (*error) {
                    player.Host->ShowLoss(to + '\n' + cannotRename + '\n' + qt_error_string(*error));
                    return;
                }
                player.Opening->FileWasRenamed(from, to);
                player.Bookmarks->FileWasRenamed(from, to);
                player.History->Store();
            });
    };
    const QString name = NameInFolder(from);
    InputQueryWide(player.PlayListSide->Owner(), renameFileTitle, renameFilePrompt, name, rename,
        name.size() - ExtensionOfFile(name).size());
}

void RemoveMissingEntries(TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    const auto missing = std::make_shared<QSet<QString>>();
    const auto look = [missing, entries = list.Entries().Copy()] {
        TMissingFiles files;
        for (const TPlayListEntry& entry : entries) {
            if (files.Has(entry.FileName))
                missing->insert(entry.FileName);
        }
    };
    ForShownList(player, look, [&player, &list, missing] {
        std::vector<int> rows;
        for (int i = 0; i < list.Count(); i++) {
            if (missing->contains(list.GetEntryFileName(i)))
                rows.push_back(i);
        }
        list.RemoveEntries(rows);
        player.Host->ShowMessage(missingRemoved);
    });
}

// https://www.freedesktop.org/wiki/Specifications/file-manager-interface/
void ShowInFolder(const QString& fileName)
{
    RunInBackground([fileName] {
        constexpr int patience = 5000; // ms; the file manager may have to start
        const QString service = "org.freedesktop.FileManager1";
        QDBusMessage call =
            QDBusMessage::createMethodCall(service, "/org/freedesktop/FileManager1", service, "ShowItems");
        const QString file = FileThatHolds(fileName);
        call << QStringList(AddressOfFile(file)) << QString();
        if (QDBusConnection::sessionBus().call(call, QDBus::Block, patience).type() != QDBusMessage::ReplyMessage)
            OpenOnDesktop(FolderOfFile(file));
    });
}

// ---- saving ---------------------------------------------------------------------------------------

void ShowSaveError(const QString& error) { WideShowMessage(ReadableNames(error) + '\n' + errorSavePlayListMsg); }

void UnlessKept(
    TPlayer& player, const QString& fileName, std::function<void(const QString&)> write, std::function<void()> ifKept)
{
    const auto existing = std::make_shared<QString>();
    player.PlayList->InBackground([existing, fileName] { *existing = FindIgnoringCase(fileName); },
        [existing, fileName, write, ifKept] {
            if (existing->isEmpty())
                write(fileName);
            else
                AskToReplace(
                    qApp, *existing, [existing, write] { write(*existing); }, ifKept);
        });
}

static void SavePlayListAs(TPlayer& player, bool onlySelected, const QString& wanted)
{
    const auto entries = std::make_shared<std::vector<TPlayListEntry>>(player.PlayList->Entries().Copy(onlySelected));
    const auto write = [&player, entries](const QString& name) {
        const auto error = std::make_shared<QString>();
        player.PlayList->InBackground(
            [entries, error, name = name]() mutable {
                WriteListFile(TListFormat::ByExtension, name, *entries, RowThatWasFocused(*entries), error.get());
            },
            [&player, error] {
                error->isEmpty() ? player.Albums->RefreshAlbumList() : ShowSaveError(*error); // it may be a stored list
            });
    };
    const TFileQuestion question {
        .Kind = TFileQuestion::NewFile, .Filter = playListFilter, .Start = wanted, .ProposesFree = true
    };
    TFileDialog& dialog = AskForFiles(player.PlayListSide->Owner(), question, {});
    dialog.Types().setCurrentIndex(int(TListFormat::Pls) - 1);
    dialog.OnChosen = [&player, &dialog, write, onlySelected](const QStringList& names) {
        const QString typed = names.first();
        if (ListFileName(TListFormat::ByExtension, typed) == typed) { // the name says which format is meant
            write(typed);
            return;
        }
        const int filter = dialog.Types().currentIndex();
        const QString name = ListFileName(TListFormat(std::min(filter + 1, int(TListFormat::Own))), typed);
        // The dialog has asked about another name.
        UnlessKept(player, name, write, [=, &player] { SavePlayListAs(player, onlySelected, name); });
    };
}

void SavePlayList(TPlayer& player, bool onlySelected) { SavePlayListAs(player, onlySelected, PlayListFolder()); }
