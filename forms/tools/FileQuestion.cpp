#include "forms/tools/FileQuestion.h"

#include "core/texts/MessageTable.h"
#include "forms/tools/FileDialog.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "widgets/MessageForm.h"

#include <QApplication>
#include <QPointer>
#include <QRegularExpression>
#include <QTimer>

#include <climits>

static constexpr TMessage replaceFile { "ReplaceFileMsg", "%s\n파일이 이미 있습니다. 바꿀까요?" };

TPlaceFinder FirstPlaceOf(const QStringList& names)
{
    return [names]() -> std::optional<FileEntry> {
        for (const QString& name : names) {
            const bool isFolder = name.startsWith(u'/') && FolderExists(name);
            if (isFolder || (name.startsWith(u'/') && FolderExists(FolderOfFile(name))))
                return FileEntry { name, isFolder };
        }
        return {};
    };
}

static QList<QWidget*> ShownDialogs()
{
    QList<QWidget*> shown = QApplication::topLevelWidgets();
    shown.removeIf([](const QWidget* each) { return !each->isVisible() || each->windowType() != Qt::Dialog; });
    return shown;
}

// Who doesn't wait for the dialog may open another window. That one gets the keys first: where two come up at one time,
// the toolkit takes the window behind them for the one that has the keys, and neither hears any.
static void ShowAfterOthers(TFileDialog& dialog, const QList<QWidget*>& before, int patience = 10)
{
    constexpr int aMoment = 50; // ms
    const auto comesUp = [&](const QWidget* each) { return !before.contains(each) && !each->isActiveWindow(); };
    if (patience > 0 && std::ranges::any_of(ShownDialogs(), comesUp))
        QTimer::singleShot(
            aMoment, &dialog, [&dialog, before, patience] { ShowAfterOthers(dialog, before, patience - 1); });
    else if (dialog.isHidden())
        dialog.Show();
}

void ShowWhenFound(TFileDialog& dialog, TPlaceFinder find)
{
    constexpr int patience = 500; // ms
    const auto isOver = std::make_shared<bool>();
    const auto show = [isOver, shown = QPointer(&dialog), before = ShownDialogs()](
                          const std::optional<FileEntry>& place) {
        if (!shown || std::exchange(*isOver, true))
            return;
        if (place)
            place->IsFolder ? shown->GoTo(place->Name) : shown->Propose(place->Name);
        if (shown->isHidden())
            ShowAfterOthers(*shown, before);
    };
    const auto found = std::make_shared<std::optional<FileEntry>>();
    RunInBackground([found, find] { *found = find(); }, [found, show] { show(*found); });
    QTimer::singleShot(patience, &dialog, [show] { show({}); });
}

// "film (2).srt" would be another film's.
QString FreeName(const QString& wanted)
{
    static const QRegularExpression isCopy("^Copy (\\(\\d+\\) )?of ");
    constexpr qsizetype longestExtension = 16;
    const QString folder = FolderOfFile(wanted), original = NameInFolder(wanted).remove(isCopy);
    const QString extension = ExtensionOfFile(original).size() > longestExtension ? "" : ExtensionOfFile(original);
    QString name = NameInFolder(wanted);
    for (int number = 2; !name.isEmpty() && LookAt(folder + name); number++) {
        QString stem = "Copy (" + QString::number(number) + ") of " + original.chopped(extension.size());
        while (NativeName(stem + extension).size() > NAME_MAX)
            stem.chop(stem.back().isLowSurrogate() ? 2 : 1);
        name = stem + extension;
    }
    return folder + name;
}

TFileDialog& AskForFiles(QWidget* owner, const TFileQuestion& question, std::function<void(const QStringList&)> then)
{
    auto* dialog = new TFileDialog("FileDialog", question, owner);
    dialog->OnChosen = std::move(then);
    if (question.Kind == TFileQuestion::NewFile) // its folder may be gone, or not answer
        dialog->Propose(dialog->Folder() + NameInFolder(question.Start));
    ShowWhenFound(*dialog, [question] {
        if (question.MakesFolder)
            MakeFolders(FolderOfFile(question.Start));
        return FirstPlaceOf({ question.ProposesFree ? FreeName(question.Start) : question.Start })();
    });
    return *dialog;
}

void AskToReplace(QObject* receiver, const QString& fileName, std::function<void()> then, std::function<void()> ifKept)
{
    WideAsk(receiver, replaceFile.With(ReadableNames(fileName)), std::move(then), NoButton, std::move(ifKept));
}
