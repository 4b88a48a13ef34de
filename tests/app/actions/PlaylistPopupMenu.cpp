#include "forms/tools/FileDialog.h"
#include "platform/text/FileName.h"
#include "tests/app/actions/Steps.h"

namespace {

// "bca" for the first letters of the files' names.
QString Order(TTrial& t)
{
    QString letters;
    for (int i = 0; i < t.Player.PlayList->Count(); i++)
        letters += NameInFolder(t.Player.PlayList->GetEntryFileName(i)).front();
    return letters;
}

TDemand Lists(const QString& order)
{
    return Becomes([order](TTrial& t) { return Order(t) == order; });
}

// Paths, names and titles each have another order.
void IsUnsorted(TTrial& t)
{
    t.Player.PlayList->AddEntries({ { "/2/a", "x" }, { "/4/d", "w" }, { "/1/b", "z" }, { "/3/c", "y" } });
}

void IsLong(TTrial& t)
{
    for (char letter = 'a'; letter <= 'z'; letter++)
        t.Player.PlayList->AddEntry({ QString('/') + letter });
}

void PlaysDoomedFile(TTrial& t)
{
    Beep("doomed/part 2.wav");
    WriteFile(Folder() + "/doomed/part 1.srt", "1\n00:00:00,000 --> 00:00:01,000\nBye\n");
    t.Open(Beep("doomed/part 1.wav"));
}

void PlaysItAsSecondPart(TTrial& t)
{
    PlaysDoomedFile(t);
    TNowPlaying& now = t.Player.Now;
    now.Parts = { { Folder() + "/doomed/part 2.wav" }, { now.FileName } };
    now.FileName = now.Parts[0].FileName;
}

bool HasClosed(TTrial& t) { return t.Player.Now.FileName.isEmpty(); }

void ListsAFileElsewhere(TTrial& t) { t.Player.PlayList->AddEntry({ Beep("more/z.wav") }); }

bool BeginsBesideTheLast(TTrial& t)
{
    const auto* dialog = static_cast<const TFileDialog*>(t.Shown("OpenDialog"));
    return dialog && dialog->Folder() == Folder() + "/more/";
}

TDemand IsGone(const QString& extension)
{
    return Becomes([extension](TTrial& t) {
        return !FileExists(Folder() + "/doomed/part 1" + extension) && t.Player.PlayList->Count() == 1;
    });
}

} // namespace

static const TActions actions("PlaylistPopupMenu", [] {
    const auto addsFile = ChoosesFile([] { return Beep("more/z.wav"); });
    const auto addsFolder = ChoosesFile([] { return FolderOfFile(Beep("more/z.wav")); });
    const auto agreesToAll = [](TTrial& t) {
        for (const char* button : { "TntCheckBox1", "TntCheckBox3", "OkButton" })
            Press(t, button);
    };
    return TActions::TTable {
        { "PlaylistAddFileMenu", Film, Then(addsFile, Lists("abcz")) },
        { "PlaylistAddFileMenu", Idle, Becomes(BeginsBesideTheLast), ListsAFileElsewhere },
        { "PlaylistAddFolderMenu", Film, Then(addsFolder, Lists("abcz")) },
        { "PlaylistClearMenu", Film, Lists("") },
        { "N521", Idle, Lists("bacd"), IsUnsorted },
        { "SortByPathDownMenu", Idle, Lists("dcab"), IsUnsorted },
        { "SortByTitleMenu", Idle, Lists("dacb"), IsUnsorted },
        { "SortByTitleDownMenu", Idle, Lists("bcad"), IsUnsorted },
        { "SortByNameMenu", Idle, Lists("abcd"), IsUnsorted },
        { "SortByNameDownMenu", Idle, Lists("dcba"), IsUnsorted },
        { "ShuffleMenu", Idle, Changes(Order), IsLong },
        { "N297", Idle, Then(agreesToAll, Both(IsGone(".srt"), Plays("part 2.wav"))), PlaysDoomedFile },
        { "N399", Idle, IsGone(".wav"), PlaysDoomedFile },
        { "N399", Idle, Both(IsGone(".wav"), Becomes(HasClosed)), PlaysItAsSecondPart },
        { "PlaylistPopupMenu/_PlayListMenu2", Film, Plays("c.mkv") },
    };
});
