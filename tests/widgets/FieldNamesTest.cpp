#include "widgets/FieldNames.h"
#include "widgets/Dialog.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QSlider>
#include <QSpinBox>

#include <gtest/gtest.h>

// Qt leaves the slider without a name, and whatever stands in a widget of its own.
TEST(FieldNames, AllPartsOfAFieldAreCalledLikeItsLabel)
{
    TDialog dialog("Dialog", "Dialog", nullptr);
    QSpinBox& speed = dialog.Slider("Speed", "Speed", 1, 0, 9);
    QWidget holder;
    QHBoxLayout line(&holder);
    QSpinBox number;
    QPushButton dots("..."), browse("Browse");
    for (QWidget* part : std::initializer_list<QWidget*> { &number, &dots, &browse })
        line.addWidget(part);
    dialog.AddField("Folder", "Folder", holder);
    NameFields(dialog);
    EXPECT_EQ(dialog.findChild<QSlider*>("SpeedSlider")->accessibleName(), "Speed");
    EXPECT_EQ(speed.accessibleName(), "Speed");
    EXPECT_EQ(number.accessibleName(), "Folder");
    EXPECT_EQ(dots.accessibleName(), "Folder");
    EXPECT_EQ(browse.accessibleName(), "");
}
