#include "forms/capture/TargetField.h"
#include "forms/tools/DirectGoForm.h"
#include "tests/FreshMachine.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QUrl>

using Drops = FreshMachine;

TEST_F(Drops, AFolderReplacesThatOfAFieldAndBecomesAPlace)
{
    const QString folder = QDir::tempPath();
    QMimeData files, words;
    files.setUrls({ QUrl::fromLocalFile(folder) });
    words.setText("My ");
    const auto drop = [](const QMimeData& data, QWidget& on) {
        QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&on, &enter);
        QApplication::sendEvent(&on, &drop);
    };

    TDialog dialog("Form", "Form", nullptr);
    QLineEdit& field = AddTargetField(dialog, "Target", "File", {});
    field.setText("/old/film.avi");
    drop(files, field);
    EXPECT_TRUE(Until([&] { return field.text() == folder + "/film.avi"; }, 10'000)) << field.text().toStdString();
    drop(words, field);
    EXPECT_EQ(field.text().toStdString(), "My " + folder.toStdString() + "/film.avi");

    const TSettingsKey stored = Settings.OpenIdentity().Open("OpenList");
    auto* form = new TDirectGoForm(stored, nullptr);
    form->Show();
    drop(files, *form);
    form->findChild<QPushButton*>("OkButton")->click();
    EXPECT_EQ(stored.GetValueNames(), QStringList(folder));
}
