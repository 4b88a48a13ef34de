/*
 * Wraps the questions for a folder, an icon and a colour. Each opens its dialog and hands the
 * answer to a callback; an icon's file is first read by a worker.
 */
#include "forms/tools/ChoiceDialogs.h"

#include "core/Colors.h"
#include "forms/tools/FileQuestion.h"
#include "platform/threads/Background.h"
#include "skin/logos/Logos.h"

#include <QColorDialog>

void TBrowseFolderDialog::Execute(QWidget* owner, std::function<void(const QString&)> then) const
{
    // An empty name stays empty, since a slash added to it would mean the root folder.
    const QString start = FolderName.isEmpty() || FolderName.endsWith(u'/') ? FolderName : FolderName + '/';
    AskForFiles(owner, { .Kind = TFileQuestion::Folder, .Caption = Title, .Start = start },
        [then](const QStringList& names) { then(names.first()); });
}

void TIconDialog::Execute(QWidget* owner, std::function<void(const QString&, const QIcon&)> then) const
{
    const TFileQuestion question { .Filter = "PNG, ICO, BMP|*.png;*.ico;*.bmp",
        .Start = FileName.isEmpty() ? "/usr/share/icons/" : FileName };
    AskForFiles(
        owner, question, [then, owner = QPointer(owner), hasOwner = owner != nullptr](const QStringList& names) {
            // The worker and the closing step share this picture. It is a QImage because a QPixmap
            // belongs to the GUI thread.
            const auto picture = std::make_shared<QImage>();
            RunInBackground([=] { *picture = ReadPictureFile(names.first()); },
                [=] {
                    // A guarded pointer is null both for an owner that died and for none at all,
                    // so the flag tells them apart. Only a dead owner silences the answer.
                    if (owner || !hasOwner)
                        then(names.first(), QPixmap::fromImage(*picture));
                });
        });
}

void AskForColor(QWidget& owner, QColor shown, std::function<void(int)> then, const QString& caption)
{
    auto* dialog = new QColorDialog(&owner);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    // On XFCE, the main window gets the keys after GTK's. This forgets a colour that was set before.
    dialog->setOption(QColorDialog::DontUseNativeDialog);
    dialog->setCurrentColor(shown);
    if (!caption.isEmpty()) // it has one of its own
        dialog->setWindowTitle(caption);
    // This signal comes only when a colour is accepted, so cancelling calls nothing.
    QObject::connect(
        dialog, &QColorDialog::colorSelected, &owner, [then](const QColor& chosen) { then(SettingOfColor(chosen)); });
    dialog->open();
}
