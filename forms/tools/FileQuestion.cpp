#include "forms/tools/FileQuestion.h"

#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "widgets/DialogPlaces.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"

#include <QApplication>
#include <QCompleter>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QLineEdit>
#include <QListView>
#include <QMessageBox>
#include <QPointer>
#include <QTimer>
#include <QTreeView>

namespace {

constexpr TMessage lookIn { "OpenDlgLookIn", "찾는 위치:" };
constexpr TMessage fileName { "OpenDlgFileName", "파일 이름:" };
constexpr TMessage folderName { "OpenDlgFolderName", "폴더 이름:" };
constexpr TMessage fileType { "OpenDlgFileType", "파일 형식:" };
constexpr TMessage openText { "OpenDlgOpen", "열기" };
constexpr TMessage saveText { "OpenDlgSave", "저장" };
constexpr TMessage cancel { "OpenDlgCancel", "취소" };
constexpr TMessage replaceFile { "ReplaceFileMsg", "%s\n파일이 이미 있습니다. 바꿀까요?" };

// "label|*.avi;*.mkv|..." as the dialog wants it: "label (*.avi *.mkv)".
QStringList NameFilters(const QString& filter)
{
    QStringList filters;
    const QStringList parts = filter.split(u'|');
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2)
        filters +=
            parts[i] + " (" + (parts[i + 1] == u"*.*" ? QString("*") : QString(parts[i + 1]).replace(u';', u' ')) + ')';
    return filters;
}

// The toolkit asks from inside the dialog whether a file may be replaced. If the dialog is closed meanwhile, as at the
// end of the program, it must outlive that question.
class TStaysWhileItAsks : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* dialog, QEvent* event) override
    {
        auto* question = event->type() == QEvent::DeferredDelete ? dialog->findChild<QMessageBox*>() : nullptr;
        if (!question)
            return false;
        connect(question, &QObject::destroyed, qApp,
            [dialog = QPointer(dialog)] { Post(qApp, [dialog] { delete dialog; }); });
        question->reject();
        return true;
    }
};

// The toolkit's list of files waits for its thread when it goes, and that may hang in a dead mount. So the list
// outlives the dialog until its thread has looked into a folder that can't hang.
void LeaveListBehind(QFileDialog& dialog)
{
    static auto* const icons = new QFileIconProvider; // the dialog's own go with it
    dialog.setIconProvider(icons);
    auto* list = dialog.findChild<QFileSystemModel*>();
    if (!list)
        return;
    QObject::connect(&dialog, &QObject::destroyed, list, [list] {
        list->setParent(nullptr);
        Post(list, [list] {
            const QString folder = "/proc/self/task";
            QObject::connect(list, &QFileSystemModel::directoryLoaded, list, [list, folder](const QString& loaded) {
                if (loaded == folder)
                    list->deleteLater();
            });
            list->setRootPath(folder);
        });
    });
}

} // namespace

void PrepareFileDialog(QFileDialog& dialog, const TFileQuestion& question)
{
    constexpr QFileDialog::FileMode modes[] = { QFileDialog::ExistingFile, QFileDialog::ExistingFiles,
        QFileDialog::Directory, QFileDialog::AnyFile };
    const bool saves = question.Kind == TFileQuestion::NewFile, isFolder = question.Kind == TFileQuestion::Folder;
    const QString action = saves ? saveText : openText;
    dialog.setAttribute(Qt::WA_DeleteOnClose);
    dialog.installEventFilter(new TStaysWhileItAsks(&dialog));
    dialog.setOption(QFileDialog::DontUseNativeDialog); // it has no room for more buttons, and another language
    LeaveListBehind(dialog);
    dialog.setOption(QFileDialog::HideNameFilterDetails);
    dialog.setFileMode(modes[question.Kind]);
    dialog.setOption(QFileDialog::ShowDirsOnly, isFolder);
    dialog.setAcceptMode(saves ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    if (!question.Filter.isEmpty())
        dialog.setNameFilters(NameFilters(question.Filter));
    dialog.setLabelText(QFileDialog::LookIn, lookIn);
    dialog.setLabelText(QFileDialog::FileName, isFolder ? folderName : fileName);
    dialog.setLabelText(QFileDialog::FileType, fileType);
    dialog.setLabelText(QFileDialog::Accept, action);
    dialog.setLabelText(QFileDialog::Reject, cancel);
    dialog.setWindowTitle(question.Caption.isEmpty() ? action : question.Caption);

    // Its columns are too narrow for what stands in them.
    if (const auto* list = dialog.findChild<QTreeView*>("treeView")) {
        list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    }
    // After a folder's name the suggestions would stay, and take the next click.
    const auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    const auto* folders = dialog.findChild<QFileSystemModel*>();
    if (name && name->completer() && folders)
        QObject::connect(folders, &QFileSystemModel::rootPathChanged, name->completer()->popup(), &QWidget::hide,
            Qt::QueuedConnection);
    if (auto* places = dialog.findChild<QListView*>("sidebar"))
        places->setMinimumWidth(places->sizeHintForColumn(0) + 2 * places->frameWidth());
    dialog.resize(GrownWithText(dialog, { 820, 520 })); // names of films are long
    RememberPlace(dialog);
}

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

void ShowWhenFound(QFileDialog& dialog, TPlaceFinder find)
{
    constexpr int patience = 500; // ms
    const auto isOver = std::make_shared<bool>();
    const auto show = [isOver, shown = QPointer(&dialog)](const std::optional<FileEntry>& place) {
        if (!shown || std::exchange(*isOver, true))
            return;
        if (place) {
            shown->setDirectory(place->IsFolder ? place->Name : FolderOfFile(place->Name));
            if (!place->IsFolder)
                shown->selectFile(NameInFolder(place->Name));
        }
        Q_EMIT shown->directoryEntered(shown->directory().absolutePath());
        if (shown->isHidden())
            shown->open();
    };
    const auto found = std::make_shared<std::optional<FileEntry>>();
    RunInBackground([found, find] { *found = find(); }, [found, show] { show(*found); });
    QTimer::singleShot(patience, &dialog, [show] { show({}); });
}

QFileDialog& AskForFiles(QWidget* owner, const TFileQuestion& question, std::function<void(const QStringList&)> then)
{
    WearLook();
    auto* dialog = new QFileDialog(owner, {}, QDir::homePath());
    PrepareFileDialog(*dialog, question);
    const auto chosen = std::make_shared<QStringList>();
    QObject::connect(
        dialog, &QFileDialog::filesSelected, dialog, [chosen](const QStringList& names) { *chosen = names; });
    // Not before the dialog has closed: a message would belong to it, and vanish with it.
    QObject::connect(dialog, &QDialog::finished, dialog, [chosen, then = std::move(then)] {
        if (!chosen->isEmpty())
            then(*chosen);
    });
    ShowWhenFound(*dialog, FirstPlaceOf({ question.Start }));
    return *dialog;
}

void AskToReplace(QObject* receiver, const QString& fileName, std::function<void()> then)
{
    WideAsk(receiver, replaceFile.With(ReadableNames(fileName)), std::move(then));
}
