/*
 * Fires rows and commands of the main menu in a test player and demands a visible result, such as
 * a hidden window, an opened dialog or a saved file. The row for N10 is the longest path: edits
 * prepares a changed subtitle file, staysAndThenSaves answers the dialogs, and hasSaved looks at
 * the file on disk.
 */
#include "skin/layout/SkinLayout.h"
#include "subtitles/LineEditing.h"
#include "tests/app/actions/Steps.h"

static const TActions actions("MainMenu", [] {
    const auto showsTwoRows = [](TTrial& t) { return t.Shown("Mine") && t.Shown("Mine")->actions().size() == 2; };
    const QString subtitles = Folder() + "/edited.srt";
    const auto edits = [subtitles](TTrial& t) {
        WriteFile(subtitles, "1\n00:00:01,000 --> 00:00:02,000\nold\n");
        t.Player.Subtitles->LoadSubtitleFile(subtitles);
        // Change works on set.Current(), so the loaded set must be there first.
        EXPECT_TRUE(Until([&] { return t.Player.Subtitles->HasSubtitles(); }));
        t.Player.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "new", true); });
    };
    const auto staysAndThenSaves = [](TTrial& t) {
        ASSERT_TRUE(Until([] { return QApplication::activeModalWidget(); }));
        // Turning down the first question must leave window and graph alone; only then does N23
        // start the closing that Agree answers.
        static_cast<QDialog*>(QApplication::activeModalWidget())->reject();
        EXPECT_TRUE(t.Window.isVisible() && t.Player.Playback->Graph());
        t.Fire("N23");
        Agree(t);
    };
    const auto hasSaved = [subtitles](TTrial& t) {
        return !t.Window.isVisible() && ReadFile(subtitles).value_or("").contains("new");
    };
    return TActions::TTable {
        { "RestoreMenu", Idle, Becomes([](TTrial& t) { return t.Window.isVisible(); }),
            [](TTrial& t) { t.Window.hide(); } },
        { "N233", Idle, OpensWindow("OpenDialog") },
        { "N23", Film, Becomes([](TTrial& t) { return !t.Window.isVisible() && !t.Player.Playback->Graph(); }) },
        { "N10", Film, Then(staysAndThenSaves, Becomes(hasSaved)), edits },
        { "URLOpenCmd=https://skins.test/a", Idle, CallsOutside("https://skins.test/a") },
        { "PopupUserMenu=Mine", Idle, Becomes(showsTwoRows),
            [](TTrial& t) {
                // Three names go in and showsTwoRows wants two, so NoSuchRow must be dropped and
                // n233 found despite its small letter.
                t.Player.Skin->Layout().UserMenus["Mine"] = { "n233", "NoSuchRow", "N23" };
            } },
    };
});
