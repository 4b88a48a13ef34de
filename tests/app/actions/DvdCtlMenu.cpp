#include "codecs/captions/ClosedCaptionSink.h"
#include "engine/Playback.h"
#include "engine/discs/DvdOpening.h"
#include "engine/discs/DvdOptions.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/disc/DvdNavigator.h"
#include "tests/app/actions/Steps.h"
#include "tests/disc/Discs.h"

#include <QtEndian>

namespace {

QString Table() { return SmallDvd() + "/VIDEO_TS/VIDEO_TS.IFO"; }

DvdPlace Place(TTrial& t)
{
    const auto disc = FindDvd(t.Player);
    return disc ? disc->Place() : DvdPlace();
}

void InMenu(TTrial& t)
{
    t.Open(Table());
    EXPECT_TRUE(Until([&] { return Place(t).Button == 1; }));
}

void InMenuBeforeAFilm(TTrial& t)
{
    InMenu(t);
    t.Player.PlayList->AddEntry({ Folder() + "/two.mpg" });
}

// Title 1, some seconds in.
void InTitle(TTrial& t)
{
    InMenu(t);
    FindDvd(t.Player)->PlayTitle(1, 2);
    EXPECT_TRUE(Until([&] { return Place(t).Chapter == 2 && Place(t).Position > 4 * second; }));
}

void WithCaptions(TTrial& t)
{
    t.Player.Options<TClosedCaptionOptions>().CaptionCCToSub.Set(TClosedCaptionOptions::OfDiscs);
    InTitle(t);
}

TDemand ShowsCaptions()
{
    return Becomes([](TTrial& t) {
        const auto captions = FindFilterByInterface<IAMLine21Decoder>(*t.Player.Playback->Graph());
        return captions && captions->ServiceState();
    });
}

void InCalledMenu(TTrial& t)
{
    InTitle(t);
    t.Fire("R2");
    EXPECT_TRUE(Until([&] { return Place(t).Domain == DvdPlace::Menu && Place(t).Button; }));
}

// The table of titles says how many angles each has: http://dvd.sourceforge.net/dvdinfo/ifo_vmg.html
void WithAngles(TTrial& t)
{
    const QString copy = Folder() + "/angles";
    Shell("rm -rf '" + copy + "'; cp -r '" + SmallDvd() + "' '" + copy + "'");
    for (const char* name : { "VIDEO_TS.IFO", "VIDEO_TS.BUP" }) {
        QByteArray bytes = *ReadFile(copy + "/VIDEO_TS/" + name);
        const auto titles = qsizetype(qFromBigEndian<quint32>(bytes.constData() + 0xC4)) * 2048;
        bytes[titles + 9] = 2;
        WriteFile(copy + "/VIDEO_TS/" + name, bytes);
    }
    t.Open(copy + "/VIDEO_TS/VIDEO_TS.IFO");
    FindDvd(t.Player)->PlayTitle(1, 1);
    EXPECT_TRUE(Until([&] { return Place(t).TitleNumber == 1; }));
}

TDemand IsInMenu()
{
    return Becomes([](TTrial& t) { return t.Player.Now.IsDisc && Place(t).Domain == DvdPlace::Menu; });
}

TDemand IsInChapter(int title, int chapter)
{
    return Becomes([=](TTrial& t) { return Place(t).TitleNumber == title && Place(t).Chapter == chapter; });
}

TDemand Scans(int speed)
{
    return Becomes([speed](TTrial& t) {
        const auto disc = FindDvd(t.Player);
        return disc && disc->ScanSpeed() == speed;
    });
}

void UsesFolder(TTrial& t)
{
    t.Player.Options<TDvdOptions>().DVDUsingPath.Set(1);
    t.Player.Options<TDvdOptions>().DVDPathName.Set(SmallDvd());
}

const TActions actions("DVDCtlMenu", [] {
    return TActions::TTable {
        { "DVDDeviceMenu", Idle, IsInMenu(), UsesFolder },
        { "DVDFileMenu", Idle, Then(ChoosesFile(Table), IsInMenu()) },
        { "N1 N79", Idle, Becomes([](TTrial& t) { return FindDvd(t.Player)->ShowsSubpictures(); }), InTitle },
        { "CC1 DVDClosedCaptionCmd", Idle, ShowsCaptions(), WithCaptions },
        { "DVD1/한국어 AudioSelectMenu/한국어 N374", Idle,
            Becomes([](TTrial& t) { return FindDvd(t.Player)->CurrentSound() == 1; }), InTitle },
        { "N262/2", Idle, Says("Angle 2"), WithAngles },
        { "N261/영어 N85", Idle, Says("영어"), InTitle },
        { "N263/_DVDChapterMenu2_1", Idle, IsInChapter(2, 1), InTitle },
        { "ChapterP1 _BookmarkPrevChapter", Idle, IsInChapter(1, 1), InTitle },
        { "ChapterN1", Idle, IsInChapter(1, 3), InTitle },
        { "R1 R2 N35 N199 N200 N201", Idle, IsInMenu(), InTitle },
        { "N202", Idle, IsInChapter(1, 2), InCalledMenu },
        { "N39", Idle, IsInChapter(1, 1), InTitle }, // as media keys and remote controls press it
        { "N40", Idle, Plays("two.mpg"), InMenuBeforeAFilm },
        { "N1x1", Idle, Scans(-1), InTitle },
        { "N1x2", Idle, Scans(-2), InTitle },
        { "N1x3", Idle, Scans(-4), InTitle },
        { "N1x4", Idle, Scans(-8), InTitle },
        { "N1xF1", Idle, Scans(1),
            [](TTrial& t) {
                InTitle(t), t.Fire("N1xF2"), Until([&] { return FindDvd(t.Player)->ScanSpeed() == 2; });
            } },
        { "N1xF2 DVDPlayFasterCmd", Idle, Scans(2), InTitle },
        { "N1xF3", Idle, Scans(4), InTitle },
        { "N1xF4", Idle, Scans(8), InTitle },
        { "DVDPlaySlowerCmd", Idle, Scans(-1), InTitle },
    };
});

} // namespace
