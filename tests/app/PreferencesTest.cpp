/*
 * Runs the whole main window on a fresh settings store and works its preferences form as a user
 * would, with clicks and keys. A test opens a page by name, moves a control on it, then compares
 * the stored value, the live option or another control. The page opened last is remembered, and
 * controls are looked up in it unless another parent is given, so a page has to be opened first.
 * Questions are answered from outside, by finding the visible modal window. Changes that may take
 * effect later are waited for with Until().
 */
#include "prefs/Preferences.h"
#include "app/MainForm.h"
#include "app/start/Profile.h"
#include "core/settings/Unlisted.h"
#include "core/texts/MessageTable.h"
#include "engine/OptionPresets.h"
#include "engine/PlaybackOptions.h"
#include "prefs/BaseConfigForm.h"
#include "prefs/ConfigForm.h"
#include "prefs/PageTree.h"
#include "skin/window/WindowOptions.h"
#include "tests/FreshMachine.h"
#include "tests/Media.h"

#include <QApplication>
#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSlider>
#include <QTimeEdit>
#include <QTreeWidget>

namespace {

// Builds the program in the order it needs: the shipped file, the profile that reads it, then the
// window that uses both. The destructor takes it down in reverse and checks that nothing is still
// opening.
class Preferences : public FreshMachine {
protected:
    Preferences()
    {
        // Has to be there before the profile is made. 33 is the proposed default that later tests
        // expect, and it differs from the 1, 2 and 7 they store themselves, so a restored value
        // can be told from a leftover one.
        Ship("Autorun.inf", "[DefOption]\nPlay2ndSec=33\n");
        profile.emplace().WriteOptions(Settings);
        window.emplace(*profile, Settings, translator);
        window->Start({});
    }
    ~Preferences() override
    {
        translator.ChooseLanguage(TTranslator::BuiltIn); // it is the process's
        // A question that a failed test left open goes before the window does.
        qDeleteAll(Questions());
        window.reset();
        EXPECT_TRUE(TOpening::AllGone(60 * second));
    }

    const TPlayer& Player() const { return window->Player(); }
    TConfigForm& Form() { return Player().Preferences->Show(); }
    // Keeps the page for the The() calls that follow. The pointer is only borrowed; the form is
    // reached through Player().
    TBaseConfigForm& Open(const char* name) { return *(page = &Form().ShowPage(name)); }
    template <class Control> Control& The(const char* name, const QWidget* in = nullptr)
    {
        // Searches all descendants by object name and type. A wrong name throws, which ends this
        // one test with a readable message instead of a null dereference.
        auto* control = (in ? in : page)->findChild<Control*>(name);
        return control ? *control : throw std::runtime_error(std::string("no control is called ") + name);
    }
    // Reads the store and not the option object, so a value that was only changed in memory does
    // not pass. A name without a value gives an invalid QVariant.
    QVariant Stored(const char* name) { return Settings.OpenArea().ReadValue(name); }

    QWidgetList Questions() const
    {
        QWidgetList open = QApplication::topLevelWidgets();
        open.removeIf([](QWidget* each) { return !each->isVisible() || !each->isModal(); });
        return open;
    }
    // With its first button. What it said is the answer.
    QString Agree(const QString& typed = {})
    {
        // value(0) gives null for an empty list. The text returned then fails a later contains()
        // or startsWith() check, while callers that ignore the answer simply go on.
        QWidget* question = Questions().value(0);
        if (!question)
            return "nothing was asked";
        QString said;
        for (const QLabel* label : question->findChildren<QLabel*>())
            said += label->text();
        // The field is overwritten even when nothing was typed, so Agree() without an argument
        // answers with an empty text.
        if (auto* edit = question->findChild<QLineEdit*>())
            edit->setText(typed);
        question->findChild<QPushButton*>()->click();
        // deleteLater() only posts an event. Sending it now destroys a closed question here and
        // not at some later turn of the event loop.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return said;
    }
    // The event goes straight to the control, without focus or the event queue, so its handler has
    // run on return. No release follows.
    static void Press(QWidget& control, int key, Qt::KeyboardModifiers held = {})
    {
        QKeyEvent event(QEvent::KeyPress, key, held);
        QCoreApplication::sendEvent(&control, &event);
    }

    TTranslator translator { Settings };

private:
    // Optional because it can only be made in the constructor's body, after the file is shipped.
    // It stands before the window, which is given a reference to it.
    std::optional<TProfile> profile;
    std::optional<TMainForm> window;
    TBaseConfigForm* page = nullptr;
};

// Flattens a key and everything below it into lines such as "\Software\X\VolumeLevel=50". A
// changed value makes a different line, so comparing two such lists shows what was added or
// altered, but not what was deleted.
QStringList AllStored(const TSettingsKey& key)
{
    QStringList lines;
    for (const QString& name : key.GetValueNames())
        lines += key.Path() + '\\' + name + '=' + key.ReadValue(name).toString();
    for (const QString& name : key.GetKeyNames())
        lines += AllStored(key.Open(name));
    return lines;
}

} // namespace

TEST_F(Preferences, EveryOptionHasItsPlaceAndLookingStoresNothing)
{
    // These five values are put in behind the program's back, some of them outside what a page
    // offers, and are looked at again at the end of the test.
    Settings.OpenArea().WriteInteger("Play1stSec", 99999);
    Settings.OpenArea().WriteString("DeInterlace", "blend");
    Settings.OpenArea().WriteInteger("TomsMoSearchF", 500);
    Settings.OpenArea().WriteInteger("PostProcessMode", 3);
    Settings.OpenArea().WriteInteger("AudioStreamSelector", 3);
    Player().Opening->ReloadSettings();
    Player().Menus->Root();
    EXPECT_TRUE(Until([&] { return Stored("LeftPos").isValid(); })); // the main window stores its place by itself
    // Taken only after the menus are asked for and the window's place is stored, or those values
    // would be blamed on the pages.
    const QStringList before = AllStored(Settings.OpenRoot());

    QStringList shown, unknown, homeless, inVain;
    for (const TPage& page : PageTree()) {
        shown += Open(page.Name).OptionNames();
        for (const TPageRow& row : page.Rows) {
            // A row can name options in five places: its own, its switch and three conditions.
            // Unused ones are null, and names that begin with "__" need no declaration.
            for (const char* name : { row.HasOption() ? row.Name : nullptr, row.Switch, row.Conditions[0].Option,
                     row.Conditions[1].Option, row.Conditions[2].Option }) {
                if (name && !QString(name).startsWith("__") && !Settings.Options().Find(QString(name)))
                    unknown += name;
            }
        }
        // Lets posted work of the page run, so that a late store still falls before the
        // comparison.
        QCoreApplication::processEvents();
    }
    for (const TOptionGroup* group : Settings.Options().All()) {
        for (const TOptionRow* option : group->Rows()) {
            // Counts 1 for standing on a page and 1 for the mark. The sum must be exactly 1: with
            // 0 nobody can find the option, with 2 the mark is out of date.
            const int places = shown.contains(option->Name) + bool(dynamic_cast<const TUnlisted*>(option));
            if (places != 1)
                (places == 0 ? homeless : inVain) += option->Name;
        }
    }
    EXPECT_EQ(unknown.join(' ').toStdString(), "") << "pages name these, but nobody declares them";
    EXPECT_EQ(homeless.join(' ').toStdString(), "") << "put these on a page, or mark them (core/settings/Unlisted.h)";
    EXPECT_EQ(inVain.join(' ').toStdString(), "") << "these are on a page, and still marked";
    QStringList written = AllStored(Settings.OpenRoot());
    // What remains are new or changed lines. It also proves that a page showing another value than
    // the stored one has not written it back.
    written.removeIf([&](const QString& line) { return before.contains(line); });
    EXPECT_EQ(written.join(' ').toStdString(), "");

    Open("ConfigSeekingForm");
    // The large number is shown whole, whereas 500 below appears as 30, and the text "blend" as
    // the first entry.
    EXPECT_EQ(The<QDoubleSpinBox>("Play1stSec").value(), 99999);
    Open("ConfigDeinterlaceForm");
    EXPECT_EQ(The<QComboBox>("DeInterlace").currentIndex(), 0);
    EXPECT_EQ(The<QDoubleSpinBox>("TomsMoSearchF").value(), 30);
    Open("ConfigPostProcessForm");
    EXPECT_TRUE(The<QCheckBox>("LumDering").isEnabled());
    Open("ConfigTracksForm");
    EXPECT_EQ(The<QComboBox>("AudioStreamSelector").currentIndex(), 0);
}

TEST_F(Preferences, RowsAreGreyWhileAnotherPageIsInTheirWay)
{
    Open("ConfigProcessingForm");
    // The switch is on one page and the rows it greys are on another. BrightnessAmp stays usable,
    // so the page is not simply disabled as a whole.
    The<QCheckBox>("IgnoreVideoFilter").click();
    Open("ConfigColorsForm");
    EXPECT_TRUE(The<QWidget>("BrightnessAmp").isEnabled());
    EXPECT_FALSE(The<QWidget>("PictureProperty").isEnabled());
    // Changes the option without its check box, while the colours page is open. That page has to
    // notice by itself.
    Settings.Options().Find(u"IgnoreVideoFilter")->Take(0);
    EXPECT_TRUE(Until([&] { return The<QWidget>("PictureProperty").isEnabled(); }));
}

TEST_F(Preferences, TabPassesAPageBeforeTheButtons)
{
    for (const TPage& about : PageTree()) {
        const QWidget& shown = Open(about.Name);
        const QWidget* tree = &The<QWidget>("TreeView4", &Form());
        int late = 0;
        // The focus chain is a ring. Going on from the restore button to the tree covers the
        // stretch after the buttons, and a page control met there would be reached too late.
        // Controls with a focus proxy are left out, as another widget takes the focus for them.
        for (QWidget* next = &Form().Button("RestoreButton"); next != tree; next = next->nextInFocusChain())
            late += shown.isAncestorOf(next) && next->focusPolicy() & Qt::TabFocus && !next->focusProxy();
        EXPECT_EQ(late, 0) << about.Name;
    }
}

TEST_F(Preferences, EndingTheProgramOutlastsAReload)
{
    Open("ConfigPlayingForm");
    auto& choice = The<QComboBox>("VideoPlayNextMode");
    choice.setCurrentIndex(TPlayback::ExitAfterItem);
    // The second round chooses what is already chosen, which must not undo it.
    for (int times = 0; times < 2; times++) {
        // setCurrentIndex() does not emit activated(), which Qt keeps for a choice made by the
        // user, so it is sent by hand.
        Q_EMIT choice.activated(choice.currentIndex());
        Player().Opening->ReloadSettings();
        EXPECT_EQ(Player().Playback->Options.VideoPlayNextMode, TPlayback::ExitAfterItem);
    }
    Open("ConfigGeneralForm");
    The<QCheckBox>("UseOffTimer").click();
    Player().Opening->ReloadSettings();
    EXPECT_TRUE(Player().Options<TWindowOptions>().UseOffTimer);
}

TEST_F(Preferences, SpeakEnglishToTheLastWord)
{
    QFile english(QCoreApplication::applicationDirPath() + "/data/Language/English.ini");
    ASSERT_TRUE(english.open(QIODevice::ReadOnly));
    // Copies the real language file to where this test's program looks for shipped files.
    Ship("Language/English.ini", english.readAll());
    translator.ChooseLanguage("English.ini");

    QStringList texts;
    for (const TPage& page : PageTree())
        Open(page.Name);
    // This list gets its entries later than the page itself. Without the wait its texts would go
    // unchecked.
    ASSERT_TRUE(Until([&] { return The<QComboBox>("UserDefineMouseKey7", &Form()).count() > 0; }));
    for (const QWidget* control : Form().findChildren<QWidget*>()) {
        // Widgets without a text property give an empty string, which the filter below drops.
        texts += control->property("text").toString();
        // Other widgets have a count property too, so the class is tested before the cast in the
        // body is reached.
        for (int i = 0; i < control->property("count").toInt() && control->inherits("QComboBox"); i++)
            texts += static_cast<const QComboBox*>(control)->itemText(i);
    }
    // Tree items are not widgets, so the loop above misses them.
    for (QTreeWidgetItemIterator item(&The<QTreeWidget>("TreeView4", &Form())); *item; ++item)
        texts += (*item)->text(0);
    EXPECT_EQ(texts.filter(QRegularExpression("\\p{Hangul}")).join('|').toStdString(), "")
        << "these have no English in prefs/english/ or video/English.ini";
    // Looks one past the last number in use, counting from 0: with 40 pages, TreeView4.Item40 must
    // not exist.
    EXPECT_FALSE(
        TTranslator::LanguageFile().ValueExists(u"ConfigForm", QString("TreeView4.Item%1").arg(PageTree().size())));
}

// Each row is tried in both directions: working the control must store Gives, and storing Other
// from elsewhere must make the control show Shows.
TEST_F(Preferences, EachKindOfControlStoresAndFollows)
{
    const auto type = [](QLineEdit& edit) {
        edit.selectAll();
        edit.insert("%title%");
        // Return finishes the entry. The last check of the test sees that it did not close the
        // form as well.
        Press(edit, Qt::Key_Return);
    };
    const auto pickColor = [&] {
        The<QPushButton>("StateMsgColor").click();
        // The click returns while the dialog is still open, so it can be found as a child of the
        // form and accepted here.
        auto& dialog = *Form().findChild<QColorDialog*>();
        // Red is stored in the lowest byte: 3 << 16 | 2 << 8 | 1 is 0x030201. For the same reason
        // 0xFF comes back as #ff0000.
        dialog.setCurrentColor(QColor(1, 2, 3));
        dialog.accept();
    };
    // Stored and shown numbers can differ in scale: an AudioAmp of 150 is stored as 1500, and a
    // stored 700 shows as 70. The control named like the option is the one inspected, even where a
    // slider beside it did the work.
    const struct {
        const char *Page, *Option;
        std::function<void()> Work;
        QVariant Gives, Other;
        const char* Property; // of the control, once another has stored `Other`
        QVariant Shows;
    } kinds[] = {
        { "ConfigSeekingForm", "UseIncSeeking", [&] { The<QCheckBox>("UseIncSeeking").click(); }, 1, 0, "checked",
            false },
        { "ConfigLoudnessForm", "AudioAmp", [&] { The<QDoubleSpinBox>("AudioAmp").setValue(150); }, 1500, 700, "value",
            70 },
        { "ConfigColorsForm", "BrightnessAmp", [&] { The<QSlider>("BrightnessAmpSlider").setValue(96); }, 96, 32,
            "value", 50 },
        { "ConfigPanScanForm", "AutoPanAndScanWidth",
            [&] { The<QDoubleSpinBox>("AutoPanAndScanWidth").setValue(1.85); }, "1.85", "16", "value", 16 },
        { "ConfigTracksForm", "AudioStreamSelector",
            [&] { Press(The<QComboBox>("AudioStreamSelector"), Qt::Key_Down); }, 2, 4, "currentIndex", 2 },
        { "ConfigOpeningForm", "AdvTitleFormat", [&] { type(The<QLineEdit>("AdvTitleFormat")); }, "%title%", "x",
            "text", "x" },
        { "ConfigMessagesForm", "StateMsgColor", pickColor, 0x030201, 0xFF, "toolTip", "#ff0000" },
        { "ConfigGeneralForm", "ShutdownTimerVal",
            [&] {
                // Stored in seconds: 1:30 is 90 * 60 = 5400, and 60 shows as 0:01.
                The<QTimeEdit>("ShutdownTimerVal").setTime({ 1, 30 });
            },
            5400, 60, "time", QTime(0, 1) },
    };
    for (const auto& kind : kinds) {
        SCOPED_TRACE(kind.Option);
        Open(kind.Page);
        kind.Work();
        EXPECT_EQ(Stored(kind.Option), kind.Gives);
        Settings.Options().Find(QString(kind.Option))->Take(kind.Other);
        EXPECT_TRUE(Until([&] { return The<QWidget>(kind.Option).property(kind.Property) == kind.Shows; }));
    }
    EXPECT_TRUE(Form().isVisible()) << "Enter ends what is typed, not the window";
}

TEST_F(Preferences, APageGoesBackToAFreshProfileAndSlotsKeepApart)
{
    Open("ConfigSeekingForm");
    The<QDoubleSpinBox>("Play1stSec").setValue(7);
    The<QDoubleSpinBox>("Play2ndSec").setValue(7);
    Form().Button("RestoreButton").click();
    // The click only asks. Nothing may change before the question is answered.
    EXPECT_EQ(Stored("Play1stSec"), 7);
    Agree();
    EXPECT_EQ(Stored("Play1stSec"), 5);
    // 5 is the option's own default, but here the shipped file proposes 33, and restoring has to
    // respect that.
    EXPECT_EQ(Stored("Play2ndSec"), 33);

    Open("ConfigTypeForm");
    The<QDoubleSpinBox>("CaptionLineNum").setValue(20);
    Press(The<QComboBox>("Slot"), Qt::Key_Down);
    // The second slot follows the first until LikeFirst is switched off, so its own value cannot
    // be set before that click.
    EXPECT_FALSE(The<QWidget>("CaptionLineNum").isEnabled());
    The<QCheckBox>("LikeFirst").click();
    The<QDoubleSpinBox>("CaptionLineNum").setValue(30);
    EXPECT_EQ(Stored("CaptionLineNum_1"), 30);
    // Called directly, so no question comes. Only the slot on show is reset: the second returns to
    // 45 and the first keeps its 20.
    Open("ConfigTypeForm").RestoreDefaults();
    EXPECT_EQ(Stored("CaptionLineNum_1"), 45);
    EXPECT_EQ(Stored("CaptionLineNum"), 20);
}

TEST_F(Preferences, TheWindowFollowsAFilmThatIsTurned)
{
    const QString film = Media("turned.mkv", "-f lavfi -i color=s=640x360:r=5:d=60 -c:v mpeg4");
    Player().Queue->Open({ { film } });
    // Waits for the window to take the film's size, or the height noted next would be that of the
    // empty window.
    ASSERT_TRUE(Until([&] { return Player().Now.IsRunning && Player().Window->width() >= 640; }));
    const int height = Player().Window->height();
    Open("ConfigPictureEffectsForm");
    Press(The<QComboBox>("RotateImage"), Qt::Key_Down);
    // On its side the picture is 640 high and no longer 360, which is 280 more. Asking for 200
    // leaves some room.
    EXPECT_TRUE(Until([&] { return Player().Window->height() > height + 200; }));
}

TEST_F(Preferences, ProfilesKeepTheirOwnValues)
{
    TOption<int>& step = Player().Playback->Options.Play2ndSec;
    // Also fits buttons that ask nothing, because Agree() does nothing without a question.
    const auto work = [&](const char* button, const QString& typed = {}) {
        The<QPushButton>(button).click();
        Agree(typed);
    };
    step.Set(1);
    Open("ConfigProfilesForm");
    work("CopyButton", "Copy");
    work("ChooseButton");
    EXPECT_EQ(step, 1);
    // From here the basic set holds 1 and the copy holds 2, which tells them apart below.
    step.Set(2);
    The<QCheckBox>("__BeforeOptionRestore").click();
    work("NewButton", "New");
    work("ChooseButton");
    // A new profile starts from the shipped defaults and not from the one in use, which would give
    // 2.
    EXPECT_EQ(step, 33);

    // Differs from "Copy" only in case and is refused all the same. The first answer gives the
    // name, the next closes the complaint.
    work("RenameButton", "copy");
    EXPECT_TRUE(Agree().contains("같은 이름의 설정이 이미 있습니다."));
    The<QListWidget>("Profiles").setCurrentRow(1);
    work("ChooseButton");
    work("RenameButton", "Mine");
    EXPECT_EQ(OptionPresetNames(Settings), QStringList({ "Mine", "New" }));
    // Renaming the profile in use must move the choice along with it, and the value 2 as well.
    EXPECT_EQ(CurrentOptionPreset(Settings), "Mine");
    EXPECT_EQ(step, 2);
    EXPECT_TRUE(The<QCheckBox>("__BeforeOptionRestore").isChecked());

    work("DeleteButton");
    EXPECT_EQ(OptionPresetNames(Settings), QStringList("New"));
    // Deleting the profile in use falls back to the basic set, where 1 was stored at the start.
    EXPECT_EQ(step, 1);
}

TEST_F(Preferences, AKeyIsGivenByPressingItAndItsOwnerIsNamed)
{
    const auto give = [&](const QString& row, int key, Qt::KeyboardModifiers held = Qt::ControlModifier) {
        auto& tree = The<QTreeWidget>("Actions");
        tree.setCurrentItem(tree.findItems(Player().Menus->Caption(row), Qt::MatchRecursive).value(0));
        The<QPushButton>("PressButton").click();
        // On a real keyboard Ctrl arrives first, as a key press of its own. It must not be taken
        // for the whole shortcut.
        Press(tree, Qt::Key_Control, Qt::ControlModifier);
        Press(tree, key, held);
    };
    TShortcuts& keys = *Player().Shortcuts;
    Open("ConfigKeyForm");
    The<QPushButton>("NewButton").click();
    Agree("Mine");
    give("HelpMenu", Qt::Key_Q);
    // The key belongs to another action, so nothing moves until the question is agreed to.
    EXPECT_EQ(keys.KeysOf("HelpMenu"), "F1");
    EXPECT_TRUE(Agree().contains(Player().Menus->Caption("N23")));
    EXPECT_EQ(keys.KeysOf("HelpMenu"), "Ctrl+Q");
    EXPECT_EQ(keys.KeysOf("N23"), "");
    // The empty name selects the built-in keys. N23 still has Ctrl+Q there, so the change stayed
    // within "Mine".
    keys.SelectKeyMap({});
    EXPECT_EQ(keys.KeysOf("N23"), "Ctrl+Q");

    Open("ConfigHotKeyForm");
    give("N23", Qt::Key_J);
    EXPECT_EQ(Settings.OpenArea().Open("GlobalHotkeyList").ReadInteger("N23"), TextToShortCut(u"Ctrl+J"));
    give("N23", Qt::Key_K, {}); // "bakery" would be "baery" in other programs
    EXPECT_TRUE(Agree().startsWith("K "));
    // The refused key leaves the earlier one in place.
    EXPECT_EQ(Settings.OpenArea().Open("GlobalHotkeyList").ReadInteger("N23"), TextToShortCut(u"Ctrl+J"));
}

TEST_F(Preferences, LargeLettersAreNeitherCutNorOnEachOther)
{
    // Set before the form is first shown, so the form is laid out at twice the size.
    Player().Options<TWindowOptions>().FormScaleValue.Set(200);
    Open("ConfigProfilesForm");
    const auto& tree = The<QTreeWidget>("TreeView4", &Form());
    const QTreeWidgetItem& longest = *tree.topLevelItem(0)->child(5);
    const QFontMetrics letters = tree.fontMetrics();
    // Two pixels are allowed for rounding.
    EXPECT_GE(letters.height(), 2 * QFontMetrics(QApplication::font()).height() - 2);
    // The row must have grown with its letters, in height and in width, or texts would overlap or
    // be cut.
    EXPECT_GE(tree.visualItemRect(&longest).height(), letters.height());
    EXPECT_GE(tree.visualItemRect(&longest).width(), letters.horizontalAdvance(longest.text(0)));
}
