#include "forms/tools/FileQuestion.h"

#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "widgets/Look.h"

#include <QFileDialog>

namespace {

constexpr TMessage lookIn { "OpenDlgLookIn", "찾는 위치:" };
constexpr TMessage fileName { "OpenDlgFileName", "파일 이름:" };
constexpr TMessage folderName { "OpenDlgFolderName", "폴더 이름:" };
constexpr TMessage fileType { "OpenDlgFileType", "파일 형식:" };
constexpr TMessage openText { "OpenDlgOpen", "열기" };
constexpr TMessage saveText { "OpenDlgSave", "저장" };
constexpr TMessage cancel { "OpenDlgCancel", "취소" };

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

} // namespace

void PrepareFileDialog(QFileDialog& dialog, const TFileQuestion& question)
{
    constexpr QFileDialog::FileMode modes[] = { QFileDialog::ExistingFile, QFileDialog::ExistingFiles,
        QFileDialog::Directory, QFileDialog::AnyFile };
    const bool saves = question.Kind == TFileQuestion::NewFile, isFolder = question.Kind == TFileQuestion::Folder;
    const QString action = saves ? saveText : openText;
    dialog.setAttribute(Qt::WA_DeleteOnClose);
    dialog.setOption(QFileDialog::DontUseNativeDialog); // it has no room for more buttons, and another language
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
    if (question.Start.startsWith(u'/')) {
        dialog.setDirectory(FolderOfFile(question.Start));
        dialog.selectFile(NameInFolder(question.Start));
    }
}

QFileDialog& AskForFiles(QWidget* owner, const TFileQuestion& question, std::function<void(const QStringList&)> then)
{
    WearLook();
    auto* dialog = new QFileDialog(owner);
    PrepareFileDialog(*dialog, question);
    QObject::connect(dialog, &QFileDialog::filesSelected, dialog, std::move(then));
    dialog->open();
    return *dialog;
}
