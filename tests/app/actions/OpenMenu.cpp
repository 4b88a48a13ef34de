/*
 * Checks the ways of opening something: dialogs, addresses, discs, histories and folder shortcuts.
 * Preparations build small media files, a served folder or a history; the demands then look for
 * the file that plays or count the rows a menu lists. Places where discs are looked for are shared
 * by the whole process, so Mounts puts them back when the window goes.
 */
#include "core/texts/SharedTexts.h"
#include "engine/OpeningOptions.h"
#include "engine/discs/DiscDrives.h"
#include "filterbase/graph/GraphTools.h"
#include "tests/app/actions/Steps.h"

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QKeyEvent>
#include <QListWidget>
#include <QMenu>

namespace {

// Makes one file in the folder and one in its sub-folder, and returns the folder: the 8 characters
// chopped off are "/one.wav".
QString Album()
{
    Beep("album/disc 2/two.wav");
    return Beep("album/one.wav").chopped(8);
}

void TypesAddress(TTrial& t)
{
    // The blanks at both ends are deliberate: one.wav plays only if they are trimmed. The file
    // itself comes from CopiesPage, the preparation of the same row.
    ControlOf<QComboBox>(t, "ComboBox1").setEditText(' ' + Texts::AutoUpdateHomeUrl.Text() + "album/one.wav ");
    Press(t, "OkButton");
}

void CopiesPage(TTrial& t)
{
    // Called for the files it makes; the path is not needed.
    Album();
    // The address stands between a bracket and a full stop. The IEOpenMenu row merely presses
    // OkButton, so the address has to be picked out of this text.
    QApplication::clipboard()->setText("Listen (" + Serve(t) + "album/one.wav).");
}

// Down into the sub-folder, up again, and down.
void BrowsesByKeys(TTrial& t)
{
    auto& list = ControlOf<QListWidget>(t, "List");
    for (const Qt::Key key : { Qt::Key_Return, Qt::Key_Left, Qt::Key_Right, Qt::Key_Return }) {
        // Each key acts on the rows of the folder entered by the key before, so the list must be
        // filled again first. The last Return is the one that opens two.wav.
        ASSERT_TRUE(Until([&] { return list.count() > 0; }));
        QKeyEvent press(QEvent::KeyPress, key, {});
        QApplication::sendEvent(&list, &press);
    }
}

TPreparation Mounts(const QString& track)
{
    return [track](TTrial& t) {
        Media("disc/" + track, "-f lavfi -i testsrc=s=176x144:d=20 -f mpeg");
        // Offers two places, the album first, so VCDOpenMenu must pass over a folder without
        // MPEGAV to reach the disc. The real function is kept for the handler below.
        const auto real = std::exchange(DiscPlaces, [] { return QStringList { Album(), Folder() + "/disc" }; });
        // DiscPlaces outlives the trial; without this, later trials would still see the made-up
        // places.
        QObject::connect(&t.Window, &QObject::destroyed, [real] { DiscPlaces = real; });
    };
}

// Two files and their subtitles were played; the first of each is gone by now.
void HasHistory(TTrial& t)
{
    // Rows below demand that these names leave their lists empty, so the counts that follow start
    // from nothing.
    t.Fire("N351 N459");
    const QString gone = Folder() + "/gone.wav", subtitle = Folder() + "/words.srt";
    WriteFile(subtitle, "1\n00:00:00,000 --> 00:00:50,000\nHello\n");
    t.Player.PlayList->RememberPlayedFile(gone);
    t.Player.History->AddSubtitleHistory(gone + ".srt", gone);
    // Ties words.srt to heard.wav, which is why choosing the subtitle in HistoryCaptionMenu must
    // play heard.wav.
    t.Player.History->AddSubtitleHistory(subtitle, Beep("heard.wav"));
    // Really playing the file puts it into the history next to gone.wav. N462 must then leave 1
    // row of the two, the file that still exists.
    t.Open(Beep("heard.wav"));
    t.Fire("CloseMenu");
}

// Adds up only the rows that a List function supplies; fixed rows of the menu count as 0, so the
// number wanted is that of the entries alone.
TDemand Lists(const char* menu, int rows)
{
    return Becomes([menu, rows](TTrial& t) {
        int count = 0;
        for (const TMenuNode& row : t.Player.Menus->FindFixed(menu)->Items)
            count += row.List ? int(row.List().size()) : 0;
        return count == rows;
    });
}

// A folder is listed only when its menu is really shown, so this goes down through the open menus.
TDemand PlaysFromFolderMenu()
{
    return [](TTrial& t) -> TCheck {
        return [&t, plays = Plays("two.wav")(t), asked = 0, isChosen = false]() mutable {
            // The check is called again and again. The first call only looks, the second opens the
            // menu, and later calls work on whatever popup is open by then.
            if (asked++ == 1)
                t.Player.Menus->Click("DirectGoMenu");
            // The active popup is the innermost open menu, so each call can get one level deeper:
            // from the album to disc 2, then to two.wav.
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            for (QAction* row : menu ? menu->actions() : QList<QAction*>()) {
                if (row->menu())
                    row->menu()->popup({});
                else if (row->text() == "two.wav" && !std::exchange(isChosen, true))
                    row->trigger();
            }
            return plays();
        };
    };
}

} // namespace

static const TActions opening("OpenMenu", [] {
    const auto hasTwoSources = [](TTrial& t) {
        // There may be no graph yet while the file opens. The film brings one source and the added
        // sound file the second.
        const auto& graph = t.Player.Playback->Graph();
        return graph && ListFiltersByInterface<IFileSourceFilter>(*graph).size() == 2;
    };
    const auto presses = [](TTrial& t) { Press(t, "OkButton"); };
    // RecentOpenMenu must resume rather than start over: a position above 15 can't be reached at
    // once from the beginning.
    return TActions::TTable {
        { "FileOpenMenu", Idle, Then(ChoosesFile([] { return Beep("heard.wav"); }), Plays("heard.wav")) },
        { "URLOpenMenu", Idle, Then(TypesAddress, Plays("one.wav")), CopiesPage },
        { "FolderOpenMenu", Idle, Then(ChoosesFile(Album), Plays(".wav")) },
        { "TVOutOpenMenu", Idle, Then(BrowsesByKeys, Plays("two.wav")),
            [](TTrial& t) { t.Player.Opening->Options.InitFolder.Set(Album()); } },
        { "IEOpenMenu", Idle, Then(presses, Plays("one.wav")), CopiesPage },
        { "RecentOpenMenu", Film, Both(Plays("b.mkv"), Becomes([](TTrial& t) { return Position(t) > 15; })),
            After("CloseMenu") },
        { "ReOpenMenu", Film, Changes([](TTrial& t) { return t.Player.Playback->Graph(); }) },
        { "ExternalAudioMenu", Film, Then(ChoosesFile([] { return Beep("heard.wav"); }), Becomes(hasTwoSources)) },
        { "VCDOpenMenu", Idle, Plays("AVSEQ01.DAT"), Mounts("MPEGAV/AVSEQ01.DAT") },
        { "OpenMenu/album", Idle, Plays(".wav"), Mounts("MPEGAV/AVSEQ01.DAT") },
        { "CloseMenu", Film, Becomes([](TTrial& t) { return t.Player.Now.FileName.isEmpty(); }) },

        { "N351 N353", Idle, Lists("HistroyOpenMenu", 0), HasHistory },
        { "N462", Idle, Lists("HistroyOpenMenu", 1), HasHistory },
        { "HistroyOpenMenu/heard", Idle, Plays("heard.wav"), HasHistory },
        { "N459 N298", Idle, Lists("HistoryCaptionMenu", 0), HasHistory },
        { "N460", Idle, Lists("HistoryCaptionMenu", 1), HasHistory },
        { "HistoryCaptionMenu/words", Idle, Plays("heard.wav"), HasHistory },
    };
});

// Stored places are tested from both sides: N267 and N313 must each leave one listed row, and a
// row stored by N267 must bring tones.wav back after CloseMenu.
static const TActions shortcuts("DirectGoMenu", [] {
    return TActions::TTable {
        { "N267 N313", Music, Lists("DirectGoMenu", 1) },
        { "N313", Idle, PlaysFromFolderMenu(), [](TTrial& t) { t.Open(Album() + "/one.wav"); } },
        { "N314", Idle, OpensWindow("DirectGoForm") },
        { "DirectGoMenu/tones", Music, Plays("tones.wav"), After("N267 CloseMenu") },
    };
});
