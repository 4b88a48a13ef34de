// The explorer and its editor, the dialogs for timing, typed subtitles and the search on a site.
#include "engine/PlaybackOptions.h"
#include "engine/subtitles/SubtitleSite.h"
#include "forms/subtitles/CaptionList.h"
#include "tests/app/actions/Steps.h"

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QTabBar>

namespace {

// The film stands at 20 s. The rows of the combined list: one, uno, two, dos, three.
void Subtitled(TTrial& t)
{
    t.Player.Playback->SeekTo(20 * second, { true, false });
    t.Player.Subtitles->Change([](TSubtitleSet& set) {
        set.Current().LoadFromText("<SAMI>\n<SYNC Start=10000 End=12000><P Class=KRCC>one<P Class=ENCC>uno\n"
                                   "<SYNC Start=22300 End=24000><P Class=KRCC>two\n"
                                   "<SYNC Start=22400><P Class=ENCC>dos\n<SYNC Start=40000><P Class=KRCC>three\n",
            "/nowhere/lines.smi");
        set.Current().Classes[1].Offset = 300;
    });
}

void Styled(TTrial& t)
{
    t.Player.Subtitles->Change([](TSubtitleSet& set) {
        TSubtitleTrack& track = set.Current();
        track.LoadByExternalDllFromMemory("[Script Info]\nScriptType: v4.00+\n", "eng");
        track.Classes[0].Lines = { { .Text = "one", .Start = 1000 }, { .Text = "two", .Start = 2000 } };
    });
}

void Pictures(TTrial& t)
{
    t.Player.Subtitles->Change([](TSubtitleSet& set) { set.Current().InitPictureTrack("eng"); });
}

// The first shows below and the second above, and that one the explorer is to list.
void TwoFiles(TTrial& t)
{
    for (const char* name : { "/first.srt", "/second.srt" }) {
        WriteFile(Folder() + name, "1\n00:00:01,000 --> 00:00:02,000\nread\n");
        t.Player.Subtitles->LoadSubtitleFile(Folder() + name, TCurrentSubtitles::AddTrack);
        EXPECT_TRUE(Until([&] { return t.Player.Subtitles->Set().Tracks.back()->FileName == Folder() + name; }));
    }
    t.Player.Subtitles->Change([](TSubtitleSet& set) {
        set.Slots[0].Source = int(set.Tracks.size()) - 2;
        set.Slots[1].Source = int(set.Tracks.size()) - 1;
    });
}

TCaptionList& List(TTrial& t) { return static_cast<TCaptionList&>(ControlOf<QTableView>(t, "ListBox1")); }

// The explorer opens, these lines are selected, and the step is taken.
TDemand With(TLinePlaces places, TPreparation step, std::function<bool(TTrial&)> holds)
{
    const auto steps = [=](TTrial& t) {
        Press(t, "CapExpSubEdit");
        List(t).Select(places);
        step(t);
    };
    return Then(steps, Becomes(holds));
}

TPreparation Presses(const char* button)
{
    return [button](TTrial& t) { Press(t, button); };
}

std::function<bool(TTrial&)> Lines(int index, const QString& expected) // "text@start+duration ..."
{
    return [=](TTrial& t) {
        QStringList lines;
        for (const TCaptionLine& line : t.Player.Subtitles->GetSubtitleTrack()->Classes.at(size_t(index)).Lines)
            lines << QString("%1@%2+%3").arg(line.Text, QString::number(line.Start), QString::number(line.Duration));
        return lines.join(' ') == expected;
    };
}

std::function<bool(TTrial&)> Shows(const QString& text)
{
    return [text](TTrial& t) { return t.Player.Subtitles->Shown(0).Text.contains(text); };
}

void Site(TTrial& t)
{
    const QString address = Serve(t);
    MakeFolders(Folder() + "/zboard");
    WriteFile(Folder() + "/found.srt", "1\n00:00:00,000 --> 00:01:00,000\nfrom the site\n");
    WriteFile(
        Folder() + "/zboard/search10.php", "&sn=off&<b>A film</b>\n<a href=\"" + address.toUtf8() + "found.srt\">\n");
    t.Player.Options<TSubtitleSiteOptions>().SiteUrl.Set(address);
}

} // namespace

static const TActions actions("SubtitleTools", [] {
    const auto hasTabs = [](TTrial& t) {
        return t.Shown("CaptionExplorerForm") && ControlOf<QTabBar>(t, "CaptionClassTab").count() == 3
            && List(t).RowCount() == 5;
    };
    const auto repeats = [](TTrial& t) {
        const TNowPlaying& now = t.Player.Now;
        return now.IsRepeating && now.RepeatStart == 22'300 * millisecond && now.RepeatEnd == 40 * second;
    };
    const auto repeatsCloseRow = [](TTrial& t) {
        t.Player.Subtitles->Change([](TSubtitleSet& set) { set.Current().Classes[1].Offset = -99; });
        Press(t, "CapSubRepeat");
    };
    const auto types = [](TTrial& t) {
        auto& memo = ControlOf<QPlainTextEdit>(t, "Memo1");
        QKeyEvent shortcut(QEvent::KeyPress, Qt::Key_Ntilde, Qt::AltModifier, "ñ"); // that is no text
        QCoreApplication::sendEvent(&memo, &shortcut);
        memo.insertPlainText(" 5% < 둘");
    };
    const auto composes = [](TTrial& t, const QString& syllable) {
        QInputMethodEvent input(syllable, {});
        QCoreApplication::sendEvent(&ControlOf<QPlainTextEdit>(t, "Memo1"), &input);
    };
    const auto insertsAmidSyllable = [=](TTrial& t) {
        composes(t, "둘");
        Press(t, "CapExpSubInsert");
    };
    const auto turnsTabAmidSyllable = [=](TTrial& t) {
        composes(t, "둘");
        ControlOf<QTabBar>(t, "CaptionClassTab").setCurrentIndex(2);
        composes(t, {}); // as with each key that an input method leaves alone
    };
    const auto hasOneChange = [](TTrial& t) {
        return Lines(0, "one@10000+2000 two둘@22300+1700 three@40000+0")(t) && List(t).ShownClass() == 1
            && ControlOf<QTabBar>(t, "CaptionClassTab").currentIndex() == 2
            && t.Player.Subtitles->GetSubtitleTrack()->State == 2; // behind the file's own
    };
    const auto hasWholeSyllable = [](TTrial& t) {
        const auto& lines = t.Player.Subtitles->GetSubtitleTrack()->Classes.at(0).Lines;
        return lines.size() == 4 && lines[1].Text == u"two둘" && lines[2].Text.isEmpty();
    };
    const auto undoesOneOfTwo = [](TTrial& t) {
        Press(t, "CapExpSubDelete");
        Press(t, "CapExpSubDelete");
        QKeyEvent undo(QEvent::KeyPress, Qt::Key_Z, Qt::ControlModifier);
        QCoreApplication::sendEvent(&ControlOf<QSpinBox>(t, "StartSpin"), &undo);
    };
    const auto saves = [](TTrial& t) {
        QKeyEvent save(QEvent::KeyPress, Qt::Key_S, Qt::ControlModifier);
        QCoreApplication::sendEvent(&List(t), &save);
    };
    const auto savesListed = [=](TTrial& t) {
        auto& tabs = ControlOf<QTabBar>(t, "CaptionListTab");
        tabs.setCurrentIndex(tabs.count() - 1);
        Press(t, "CapExpSubEdit");
        List(t).Select({ { 0, 0 } });
        ControlOf<QPlainTextEdit>(t, "Memo1").setPlainText("typed");
        saves(t);
    };
    const auto isSavedInPlace = [](TTrial& t) {
        const TSubtitleSet& set = t.Player.Subtitles->Set();
        return ReadFile(Folder() + "/second.srt").value_or("").contains("typed")
            && set.Current().FileName.endsWith("first.srt") && !set.Track(set.Slots[1].Source)->IsChanged();
    };
    const auto seeksWord = [](TTrial& t) {
        Press(t, "CapExpSubEdit");                              // the editor closes
        QKeyEvent letter(QEvent::KeyPress, Qt::Key_M, {}, "m"); // which silences the film elsewhere
        QCoreApplication::sendEvent(&List(t), &letter);
        List(t).Activated(3);
    };
    const auto isHeard = [](TTrial& t) { return Shows("dos")(t) && t.Player.Playback->Options.VolumeLevel > 0; };
    const auto copies = [](TTrial& t) {
        Press(t, "CapExpSubEdit"); // the editor closes
        QKeyEvent copy(QEvent::KeyPress, Qt::Key_C, Qt::ControlModifier);
        QCoreApplication::sendEvent(&List(t), &copy);
    };
    const auto isCopied = [](TTrial&) { return QApplication::clipboard()->text() == "00:00:22  two"; };
    const auto typesIntoNextFilm = [](TTrial& t) {
        auto& memo = ControlOf<QPlainTextEdit>(t, "Memo1");
        memo.window()->activateWindow();
        memo.setFocus();
        EXPECT_TRUE(Until([&] { return memo.hasFocus(); }));
        t.Open(QString(t.Player.Now.FileName));
        QKeyEvent letter(QEvent::KeyPress, Qt::Key_A, {}, "a");
        QCoreApplication::sendEvent(&memo, &letter);
    };
    const auto isUntouched = [](TTrial& t) { return t.Player.Subtitles->GetSubtitleTrack()->GetClassCount() == 0; };
    const auto endsAmidSyllable = [=](TTrial& t) {
        composes(t, "둘");
        typesIntoNextFilm(t); // the same one, which comes with what was changed
        QInputMethodEvent late;
        late.setCommitString("둘");
        QCoreApplication::sendEvent(&ControlOf<QPlainTextEdit>(t, "Memo1"), &late);
    };
    const auto isInItsLine = [](TTrial& t) {
        return Lines(0, "one@10000+2000 two둘@22300+1700 three@40000+0")(t)
            && t.Player.Subtitles->Set().Tracks.size() == 1;
    };
    const auto comesAndTypes = [](TTrial& t) {
        auto& memo = ControlOf<QPlainTextEdit>(t, "Memo1");
        QFocusEvent comes(QEvent::FocusIn);
        QKeyEvent letter(QEvent::KeyPress, Qt::Key_A, {}, "a");
        QCoreApplication::sendEvent(&memo, &comes);
        QCoreApplication::sendEvent(&memo, &letter);
        Press(t, "CapExpSubAdd");
    };
    const QString readLine = "<SAMI>\n<SYNC Start=10000><P Class=KRCC>read\n";
    const auto typesWhileItOpens = [=](TTrial& t) {
        const QString song = Beep("subtitled.wav");
        WriteFile(Folder() + "/subtitled.smi", readLine.toUtf8());
        t.Player.Opening->PlayEntry(song);
        EXPECT_TRUE(Until([&] { return t.Player.Now.IsOpening; }));
        comesAndTypes(t);
    };
    const auto typesBeforeFileComes = [=](TTrial& t) {
        std::promise<TSubtitleSet> disk;
        TFoundSubtitles found;
        found.Late = disk.get_future();
        t.Player.Subtitles->Take(std::move(found));
        comesAndTypes(t);
        const auto file = NewSubtitleDocument(*t.Player.Settings);
        file->LoadFromText(readLine, "/nowhere/lines.smi");
        disk.set_value({ { file } });
    };
    const auto hasFile = [](TTrial& t) {
        const TSubtitleTrack& track = *t.Player.Subtitles->GetSubtitleTrack();
        return !t.Player.Now.IsOpening && track.GetClassCount() > 0 && track.Classes[0].Lines.front().Text == u"read";
    };
    const auto saysWhy = [](TTrial& t) { return t.Player.Messages->Text().startsWith(u"모양이 정해진"); };
    const auto moves = [](TTrial& t) { ControlOf<QSpinBox>(t, "StartSpin").setValue(1000); };
    const auto getsEarlierLine = [](TTrial& t) { // from a stream, which tells nobody
        const std::lock_guard hold(SubtitleLock());
        auto& lines = t.Player.Subtitles->GetSubtitleTrack()->Classes.at(0).Lines;
        lines.insert(lines.begin(), { .Text = "zero", .Start = 5000 });
    };
    const auto staysOnLine = [](TTrial& t) {
        const std::vector<int> rows = t.Shown("CaptionExplorerForm") ? List(t).SelectedRows() : std::vector<int>();
        return rows.size() == 1 && List(t).RowCount() == 6 && List(t).TextOf(rows[0]) == u"two";
    };
    const auto goesBackToIt = [=](TTrial& t) {
        t.Player.Playback->SeekTo(8 * second, { true, false });
        EXPECT_TRUE(Until([&] { return List(t).CurrentRow() < 0; }));
        getsEarlierLine(t);
    };
    const auto followsBack = [](TTrial& t) {
        const std::vector<int> rows = t.Shown("CaptionExplorerForm") ? List(t).SelectedRows() : std::vector<int>();
        return rows.size() == 1 && List(t).RowCount() == 6 && List(t).TextOf(rows[0]) == u"zero";
    };
    const auto shiftsClass = [](TTrial& t) {
        ControlOf<QComboBox>(t, "TntComboBox1").setCurrentIndex(2);
        ControlOf<QSpinBox>(t, "SpinEdit1").setValue(-3000);
        Press(t, "TntButton1");
    };
    const auto onlyThatClass = [](TTrial& t) { return Shows("dos")(t) && !Shows("two")(t); };
    const auto converts = [](TTrial& t) {
        ControlOf<QComboBox>(t, "TntComboBox2").setEditText("۲۵"); // by a Persian keyboard
        ControlOf<QComboBox>(t, "TntComboBox3").setEditText("23.976");
        Press(t, "Button1");
    };
    const auto sends = [](TTrial& t) {
        auto& memo = ControlOf<QPlainTextEdit>(t, "TntMemo1");
        memo.setPlainText("typed\nhere");
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
        QCoreApplication::sendEvent(&memo, &enter);
    };
    const auto opensFirst = [](TTrial& t) {
        EXPECT_TRUE(Until([&] { return ControlOf<QAbstractButton>(t, "OpenButton").isEnabled(); }));
        Press(t, "OpenButton");
    };
    const auto seeks = [](TTrial& t) { List(t).Activated(3); };
    const auto isRight = [](TTrial& t) { return t.Player.Subtitles->Set().SyncOffset == -2700; };
    const TLinePlace one { 0, 0 }, two { 0, 1 }, three { 0, 2 }, dos { 1, 1 };
    return TActions::TTable {
        { "N22", Film, Becomes(hasTabs), Subtitled },
        { "N22", Film, With({}, seeks, Shows("dos")), Subtitled },
        { "N22", Film, With({ dos }, Presses("CapExpSetSyncPos"), isRight), Subtitled },
        { "N22", Film, With({ two, dos }, Presses("CapSubRepeat"), repeats), Subtitled },
        { "N22", Film, With({ two }, repeatsCloseRow, repeats), Subtitled },
        { "N22", Film,
            With({ one, three }, Presses("CapExpSetSyncPos"), Lines(0, "one@20000+2000 two@22300+1700 three@50000+0")),
            Subtitled },
        { "N22", Film, With({ two, three }, After("N051"), Lines(0, "one@10000+2000 two@21800+1700 three@39500+0")),
            Subtitled },
        { "N22", Film, With({ one, two }, After("N051"), saysWhy), Styled },
        { "N22", Film, Then(saves, Says("글자로 저장할 수")), Pictures },
        { "N22", Film, With({ two }, types, Lines(0, "one@10000+2000 two 5% < 둘@22300+1700 three@40000+0")),
            Subtitled },
        { "N22", Film, With({ two }, insertsAmidSyllable, hasWholeSyllable), Subtitled },
        { "N22", Film, With({ two }, turnsTabAmidSyllable, hasOneChange), Subtitled },
        { "N22", Film, Then(savesListed, Becomes(isSavedInPlace)), TwoFiles },
        { "N22", Film, With({ two }, seeksWord, isHeard), Subtitled },
        { "N22", Film, With({ two }, copies, isCopied), Subtitled },
        { "N22", Film, With({ two }, typesIntoNextFilm, isUntouched), Subtitled },
        { "N22", Film, With({ two }, endsAmidSyllable, isInItsLine), Subtitled },
        { "N22", Film, With({ two }, typesWhileItOpens, hasFile), Subtitled },
        { "N22", Film, With({ two }, typesBeforeFileComes, hasFile), Subtitled },
        { "N22", Film, With({ two }, moves, Lines(0, "two@1000+1700 one@10000+2000 three@40000+0")), Subtitled },
        { "N22", Film, With({ two }, Presses("CapExpSubDelete"), Lines(0, "one@10000+2000 three@40000+0")), Subtitled },
        { "N22", Film, With({ two }, undoesOneOfTwo, Lines(0, "one@10000+2000 three@40000+0")), Subtitled },
        { "N22", Film, With({ dos }, Presses("CapExpSubAdd"), Lines(1, "uno@10000+2000 @19700+0 dos@22400+0")),
            Subtitled },
        { "N22", Film, With({ two }, getsEarlierLine, staysOnLine), Subtitled },
        { "N22", Film, With({ one }, goesBackToIt, followsBack), Subtitled },
        { "N80", Film, Then(shiftsClass, Becomes(onlyThatClass)), Subtitled },
        { "FPSConvEditMenu", Film, Then(converts, Becomes(Lines(1, "uno@10427+2085 dos@23357+0"))), Subtitled },
        { "N465", Film, Then(sends, Becomes(Shows("typed\rhere"))), Subtitled },
        { "N154", Film, Then(opensFirst, Becomes(Shows("from the site"))), Site },
    };
});
