#include "forms/tools/DirectGoForm.h"
#include "tests/FreshMachine.h"

#include <QPushButton>
#include <QTreeWidget>

using DirectGoForm = FreshMachine;

TEST_F(DirectGoForm, ChangesHoldOnlyWhenTheyAreAccepted)
{
    const TSettingsKey stored = Settings.OpenIdentity().Open("OpenList");
    for (const char* path : { "/films", "/music/old", "/music/new", "http://radio/live" })
        stored.WriteInteger(path, 0);
    const auto editAndPress = [&](const char* button) {
        auto* form = new TDirectGoForm(stored, nullptr);
        form->Show();
        auto* list = form->findChild<QTreeWidget*>();
        list->topLevelItem(0)->setText(0, "Cinema");
        list->setCurrentItem(list->topLevelItem(1));
        form->findChild<QPushButton*>("RemoveButton")->click();
        form->findChild<QPushButton*>(button)->click();
        QStringList captions;
        for (const QString& path : stored.GetValueNames())
            captions += DirectGoCaption(stored, path);
        return captions.join(' ');
    };
    EXPECT_EQ(editAndPress("CancelButton"), "films old new http://radio/live");
    EXPECT_EQ(editAndPress("OkButton"), "Cinema new http://radio/live");
}
