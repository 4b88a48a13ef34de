#include "forms/controlbox/ControlBoxForm.h"
#include "forms/controlbox/ControlBoxOptions.h"
#include "forms/controlbox/ControlBoxSide.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinSlider.h"
#include "tests/app/actions/Steps.h"

#include <QApplication>
#include <QKeyEvent>

namespace {

TControlBoxForm& Form(TTrial& t) { return *t.Player.ControlBox->Form(); }

template <class Control> Control& The(TTrial& t, const char* name)
{
    return dynamic_cast<Control&>(ControlOf<QWidget>(t, name));
}

// It has a layout for the control box, but not the usual one.
void WearsForeignSkin(TTrial& t)
{
    const QString folder = UserFolder() + "Skins/Foreign/";
    MakeFolders(folder);
    WriteFile(folder + "Small.ini", "[INFO]\nType=INFO\nSkinWidth=300\nSkinHeight=50\n[P]\nType=PANEL\n");
    t.Fire("ControlBoxMenu");
    t.Player.Skin->SelectSkin("*Foreign");
    EXPECT_EQ(Form(t).size(), QSize(422, 209));
}

void WearsPages(TTrial& t)
{
    const QString folder = UserFolder() + "Skins/Paged/";
    MakeFolders(folder);
    WriteFile(folder + "ControlBox.ini",
        "[INFO]\nType=INFO\nSkinWidth=300\nSkinHeight=50\n[Top]\nType=PANEL\nAlign=TOP\nHeight=20\n"
        "[One]\nType=PANEL\nGroupID=1\n[Two]\nType=PANEL\nGroupID=1\n"
        "[ToOne]\nType=BUTTON\nParent=Top\nCommand=PanelChangeCmd\nGroupPanel=One\nGroupDefaut=1\n"
        "[ToTwo]\nType=BUTTON\nParent=Top\nCommand=PanelChangeCmd\nGroupPanel=Two\n");
    t.Player.Skin->SelectSkin("*Paged");
}

TPreparation ClicksHighOn(const char* slider)
{
    return [slider](TTrial& t) {
        auto& control = The<TSkinSlider>(t, slider);
        const QPoint place(control.width() / 2, 2);
        for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease }) {
            QMouseEvent mouse(type, place, control.mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, {});
            QApplication::sendEvent(&control, &mouse);
        }
    };
}

TPreparation Presses(QKeyCombination key)
{
    return [key](TTrial& t) {
        QKeyEvent press(QEvent::KeyPress, key.key(), key.keyboardModifiers());
        QApplication::sendEvent(&Form(t), &press);
    };
}

} // namespace

static const TActions actions("ControlBox", [] {
    const auto opacity = [](TTrial& t) { return Form(t).windowOpacity(); };
    const auto isPale = [](TTrial& t) {
        t.Player.Options<TControlBoxOptions>().CBAlphaValue.Set(99);
        t.Fire("ControlBoxMenu");
    };
    const auto isClosed = [](TTrial& t) {
        return t.Player.ControlBox->Form() && !t.Shown("ControlBoxForm")
            && !t.Player.Settings->OpenArea().ReadBool("ViewControlBox");
    };
    const auto showsNextPage = [](TTrial& t) {
        return t.Player.ControlBox->Form() && Form(t).findChild<QWidget*>("Two")->isVisible();
    };
    const auto isSmall = [](TTrial& t) {
        return Form(t).size() == QSize(300, 50) && !Form(t).findChild<QWidget*>("TrackBarEQ1")->isVisible();
    };
    const auto raisedBand = [](TTrial& t) {
        WearsForeignSkin(t);
        ClicksHighOn("TrackBarEQ3")(t);
        EXPECT_GT(t.Player.Commands->Level(The<TSkinSlider>(t, "TrackBarEQ3").Tag), 50);
    };
    return TActions::TTable {
        { "ControlBoxMenu", Idle, Both(OpensWindow("ControlBoxForm"), Stores("ViewControlBox")) },
        { "ControlBoxMenu ControlBoxCloseButtonCmd", Idle, Becomes(isClosed), After("ControlBoxMenu") },
        { "ControlBoxMenu", Idle, Then(Presses(Qt::Key_Escape), Becomes(isClosed)) },
        { "ControlBoxMenu", Idle, Then(Presses(Qt::CTRL | Qt::Key_Tab), Becomes(showsNextPage)), WearsPages },
        { "ControlBoxMenuButtonCmd", Idle,
            Becomes([](TTrial&) { return QApplication::activePopupWidget() != nullptr; }), After("ControlBoxMenu") },
        { "ControlBoxSkinChangeCmd=Small.ini", Idle, Becomes(isSmall), WearsForeignSkin },
        { "_Alpha3Menu_1 _Alpha3Menu_2 _Alpha3Menu_3 _Alpha3Menu_4 _Alpha3Menu_5 _Alpha3Menu_6 _Alpha3Menu_7 "
          "_Alpha3Menu_8 _Alpha3Menu_9",
            Idle, Falls(opacity), After("ControlBoxMenu") },
        { "_Alpha3Menu_10", Idle, Rises(opacity), isPale },

        // The plain equaliser follows the menu.
        { "N142", Idle, Changes([](TTrial& t) { return The<TSkinButton>(t, "Power").IsDown(); }), WearsForeignSkin },
        { "Audio0dBCmd", Idle, Falls([](TTrial& t) { return The<TSkinSlider>(t, "TrackBarEQ3").Position(); }),
            raisedBand },
    };
});
