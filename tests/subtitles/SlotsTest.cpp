#include "subtitles/CaptionSlots.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"
#include "platform/text/CodePage.h"
#include "subtitles/streams/EmbeddedTracks.h"
#include "subtitles/streams/SubtitleStreamSink.h"
#include "tests/subtitles/Document.h"

#include <QPainter>
#include <QTemporaryDir>

namespace {

const TCaptionArea withBars { { 1280, 1000 }, { 0, 200, 1280, 600 } };

QRect Covered(const TCaptionPicture& picture)
{
    QRect covered;
    for (const TCaptionPiece& piece : picture)
        covered |= piece.Rect();
    return covered;
}

struct Slots : testing::Test {
    QTemporaryDir Folder;
    TSettingsStore Settings { Folder.filePath("settings.ini") };
    TCaptionOptions& All = Settings.Options().Get<TCaptionOptions>();
    TCaptionSlotOptions& First = SlotOptions(Settings, 0);
    TCaptionSlots Captions { Settings };

    void Load(const QString& sami) { ASSERT_TRUE(Captions.Set.Current().LoadFromText("<SAMI>\n" + sami, "a.smi")); }
    TCaptionPicture At(int ms, int slot = 0) { return Captions.ComposeSubtitle(slot, ms * millisecond, withBars); }

    void LoadScript(const QString& events)
    {
        QFile file(Folder.filePath("a.ass"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write("[Script Info]\nScriptType: v4.00+\nPlayResX: 640\nPlayResY: 300\n[V4+ Styles]\n"
                   "Format: Name, Fontname, Fontsize, PrimaryColour, Alignment, MarginV\n"
                   "Style: Default,Noto Sans,30,&H00FFFFFF,2,10\n[Events]\nFormat: Layer, Start, End, Style, Text\n"
            + events.toUtf8());
        file.close();
        ASSERT_TRUE(Captions.Set.Current().LoadByExternalDll(file.fileName()));
    }
};

struct TSink : TSubtitleStreamSink {
    using TSubtitleStreamSink::SetInputType;
    using TSubtitleStreamSink::TSubtitleStreamSink;

    void Take(const QByteArray& bytes, Time start = 0)
    {
        const auto sample = std::make_shared<Sample>();
        sample->Reserve(size_t(bytes.size()));
        std::memcpy(sample->Buffer().data(), bytes.data(), size_t(bytes.size()));
        sample->SetLength(size_t(bytes.size()));
        sample->start = start;
        EXPECT_EQ(Receive(sample), S_OK);
    }
};

} // namespace

TEST_F(Slots, TextStandsAtTheEdgeThatWasChosen)
{
    Load("<SYNC Start=1000><P Class=KRCC>one<P Class=ENCC>two");
    EXPECT_TRUE(At(990).empty());
    EXPECT_TRUE(At(1000) == At(1500)) << "an unchanged line isn't drawn again";

    Captions.Set.Slots[1].Source = TSubtitleSet::firstClass + 1;
    EXPECT_EQ(Captions.ShownAt(0, second).Text + "/" + Captions.ShownAt(1, second).Text, "one/two");
    const struct {
        int ScreenPos, Slot, From, To;
    } cases[] = { { 0, 0, 880, 980 }, { 1, 0, 680, 780 }, { 2, 0, 820, 920 }, { 0, 1, 20, 120 }, { 1, 1, 220, 320 },
        { 2, 1, 80, 180 } };
    for (const auto& [screenPos, slot, from, to] : cases) {
        First.ScreenPos.Use(screenPos);
        const QRect covered = Covered(At(1000, slot));
        EXPECT_TRUE(QRect(0, from, 1280, to - from).contains(covered)) << screenPos << slot << " " << covered.top();
        EXPECT_NEAR(covered.center().x(), 640, 10);
    }
}

TEST_F(Slots, ALineThatNamesItsPlaceStandsThere)
{
    ASSERT_TRUE(Captions.Set.Current().LoadFromText(
        "1\n00:00:01,000 --> 00:00:09,000\nbelow\n\n2\n00:00:02,000 --> 00:00:09,000\n{\\an8}<i>above</i>\n\n"
        "3\n00:00:03,000 --> 00:00:09,000\n{\\an4}aside\n\n4\n00:00:04,000 --> 00:00:09,000\n{\\an2}more",
        "a.srt"));
    EXPECT_EQ(At(1500).size(), 1u);
    const TCaptionPicture all = At(4500);
    ASSERT_EQ(all.size(), 3u);
    const QRect lowest = all[0].Rect(), middle = all[1].Rect(), top = all[2].Rect();
    EXPECT_LT(top.bottom(), 120);
    EXPECT_NEAR(middle.center().y(), 500, 30);
    EXPECT_LT(middle.right(), 300);
    EXPECT_GT(lowest.top(), 800);
    EXPECT_GT(lowest.height(), 3 * top.height() / 2); // two lines

    Captions.Set.Slots[1].Source = Captions.Set.Add(NewSubtitleDocument(Settings));
    ASSERT_TRUE(Captions.Set.Tracks[1]->LoadFromText("1\n00:00:01,000 --> 00:00:09,000\n{\\an8}theirs", "b.srt"));
    EXPECT_LT(Covered(At(4500, 1)).bottom(), 120);
    for (const TCaptionPiece& piece : At(4500))
        EXPECT_FALSE(piece.Rect().intersects(Covered(At(4500, 1)))) << "the other track has this place";
}

TEST_F(Slots, EachOptionOfASlotsOwnSetChangesItsPicture)
{
    using TValues = std::vector<std::pair<QString, QVariant>>;
    // The last value is the one that is tried; it needs those before it.
    const std::vector<TValues> cases { { { "Align", 0 } }, { { "Pos", 1 } }, { { "Bold", 0 } }, { { "Italian", 1 } },
        { { "Underline", 1 } }, { { "Shadow", 0 } }, { { "Bkgnd", 1 } }, { { "Outline", 0 } }, { { "LineNum", 60 } },
        { { "ChWidth", 3 } }, { { "LineNum", 20 }, { "ChHeight", 20 } }, { { "FontNameMain", "Noto Serif" } },
        { { "FontNameSub", "Noto Serif" } }, { { "PrimColor", 0xFF } }, { { "ShadowColor", 0xFF } },
        { { "OutlineColor", 0xFF } }, { { "ScaleX", 80 } }, { { "ScaleY", 80 } },
        { { "Bkgnd", 1 }, { "BakColor", 0xFF } }, { { "PrimTrans", 60 } }, { { "Bkgnd", 1 }, { "BakTrans", 60 } },
        { { "OutlineTrans", 60 } }, { { "ShadowTrans", 20 } }, { { "OutlineDepth", 4 } }, { { "ShadowDepth", 2 } },
        { { "RenderMode", 0 }, { "BoldOutline", 1 } }, { { "Vert", 1 } }, { { "HTML", 0 } }, { { "Percent", 9 } },
        { { "LRPercent", 9 } }, { { "TBPixel", 9 } }, { { "LRPixel", 90 } }, { { "TagIgnore", 1 } },
        { { "LineNum", 24 }, { "BreakWord", 0 } }, { { "RenderMode", 0 }, { "AdvOutline", 1 } }, { { "ScreenPos", 1 } },
        { { "Align", 0 }, { "ParaAlign", 0 } }, { { "AutoParaAlign", 1 } }, { { "TagIgnore", 1 }, { "OneTwoLine", 1 } },
        { { "LimitFrame", 1 } }, { { "Rotate", 1 } } };
    TCaptionSlotOptions& third = SlotOptions(Settings, 2);
    ASSERT_EQ(cases.size() + 3, third.Rows().size()) << "but for two that act on reading, and one for pictures";

    Captions.Set.Current().CodePage = "CP949"; // it has a second face for letters that Korean fonts lack
    Load("<SYNC Start=0><P Class=KRCC>- déjà <font color=red>vu</font><br>one two three four five six");
    Captions.Set.Slots[2].Source = 0;
    const auto drawn = [&] {
        const TCaptionArea framed { { 1280, 1000 }, { 200, 200, 880, 600 } };
        QImage picture(framed.Size, QImage::Format_ARGB32_Premultiplied);
        picture.fill(0u);
        for (const TCaptionPiece& piece : Captions.ComposeSubtitle(2, second, framed))
            QPainter(&picture).drawImage(piece.At, piece.Image);
        return picture;
    };
    for (const TValues& values : cases) {
        Settings.Options().Reload();
        All.ThrDefault.Use(false);
        third.AutoParaAlign.Use(false);
        QImage before;
        for (const auto& [name, value] : values) {
            before = drawn();
            TOptionRow* option = Settings.Options().Find("Caption" + name + (name == "RenderMode" ? "" : "_2"));
            ASSERT_TRUE(option);
            option->Take(value);
        }
        EXPECT_TRUE(drawn() != before) << values.back().first.toStdString();
    }
}

TEST_F(Slots, OneLineFadesIntoTheNext)
{
    Load("<SYNC Start=1000><P Class=KRCC>one<SYNC Start=2000>two");
    All.Fade.Use(true);
    const TCaptionPicture both = At(2050);
    ASSERT_EQ(both.size(), 2u);
    EXPECT_EQ(both[0].Opacity, 153);
    EXPECT_EQ(both[1].Opacity, 102);
    EXPECT_EQ(At(2200).at(0).Opacity, 255);
}

TEST_F(Slots, AScriptIsPlacedOnThePictureAndMoves)
{
    LoadScript("Dialogue: 0,0:00:01.00,0:00:03.00,Default,{\\an5\\move(100,50,500,50)}O\n"
               "Dialogue: 0,0:00:04.00,0:00:05.00,Default,O\n");
    EXPECT_TRUE(At(1100) == At(2900)) << "it stands still unless it is drawn for each picture";
    All.ExternalRTRender.Use(true);
    EXPECT_LT((Covered(At(1500)).center() - QPoint(400, 300)).manhattanLength(), 20);
    EXPECT_LT((Covered(At(2500)).center() - QPoint(800, 300)).manhattanLength(), 20);

    EXPECT_GT(Covered(At(4500)).top(), withBars.Video.bottom());
    All.ExternalOnVid.Use(true);
    EXPECT_TRUE(withBars.Video.contains(Covered(At(4500))));
    All.ExternalForceStyle.Use(true);
    First.Pos.Use(TCaptionLook::Top);
    EXPECT_TRUE(QRect(0, 200, 1280, 120).contains(Covered(At(4500))));

    Captions.Set.Current().ScaleTimes(2);
    EXPECT_TRUE(At(1500).empty());
    EXPECT_FALSE(At(9000).empty());
}

TEST_F(Slots, ASecondScriptDoesntCoverTheFirst)
{
    LoadScript("Dialogue: 0,0:00:01.00,0:00:03.00,Default,words\n"
               "Dialogue: 0,0:00:04.00,0:00:05.00,Default,{\\pos(100,50)}sign\n");
    Captions.Set.Slots[1].Source = 0;
    EXPECT_LT(Covered(At(1500, 1)).bottom(), withBars.Video.center().y());
    EXPECT_GT(Covered(At(1500)).top(), withBars.Video.center().y());
    EXPECT_EQ(Covered(At(1500, 1)).size(), Covered(At(1500)).size()) << "its letters stay as they are";
    EXPECT_EQ(Covered(At(4500, 1)), Covered(At(4500))) << "so does what has a place in the picture";
}

TEST_F(Slots, ClosingATrackLeavesTheOthersWhereTheyShow)
{
    TSubtitleSet& set = Captions.Set;
    for (int i = 0; i < 3; i++)
        set.Add(NewSubtitleDocument(Settings));
    set.Slots = { { { 2 }, { 1 }, { 3 } } };
    set.Close(2);
    EXPECT_EQ(std::tuple(set.Slots[0].Source, set.Slots[1].Source, set.Slots[2].Source), std::tuple(0, 1, 2));
    set.Close(1);
    EXPECT_EQ(std::tuple(set.Slots[1].Source, set.Slots[2].Source), std::tuple(-1, 1));
}

TEST_F(Slots, TheSinkTrustsNoSize)
{
    const auto tracks = std::make_shared<TEmbeddedTracks>(Settings);
    TSink sink({ &Settings, tracks });
    MediaType type = TypeWith<SubtitleInfo>(MEDIATYPE_Text, GUID_NULL);
    type.Edit<SubtitleInfo>()->dwOffset = 0xFFFFFF00;
    ASSERT_EQ(sink.SetInputType(type), S_OK);
    tracks->Receive(TSubtitleStreamInfoMsg { static_cast<TSubtitleStreamSink*>(&sink) });
    const auto track = tracks->TakeNew().at(0);

    const auto send = [&](const char* hex) { sink.Take(QByteArray::fromHex(hex)); };
    send("47414232 00 0400 ffffffff 41");                    // a whole file that isn't there
    send("47414231 00 0100 0200 0000");                      // a line too short for its times
    send("47414231 00 0100 0a00 80969800 002d3101 4869 01"); // "Hi" from 1 s to 2 s, without its zero
    send("47414231 00 0100 0a00 80969800 002d3101 4869");    // again, as after a seek
    ASSERT_EQ(track->Classes.at(0).Lines.size(), 1u);
    EXPECT_EQ(track->GetCaptionsAt(1500 * millisecond).Text, "Hi");
}

TEST_F(Slots, AFilmMayCarryAFileOfAnyFormat)
{
    const auto tracks = std::make_shared<TEmbeddedTracks>(Settings);
    TSink sink({ &Settings, tracks });
    ASSERT_EQ(sink.SetInputType(TypeWith<SubtitleInfo>(MEDIATYPE_Subtitle, SubtypeOfCodec(AV_CODEC_ID_NONE))), S_OK);
    tracks->Receive(TSubtitleStreamInfoMsg { static_cast<TSubtitleStreamSink*>(&sink), TSubtitleKind::Unreadable });
    const QByteArray file = "<SAMI><SYNC Start=1000>Hi";
    sink.Take(QByteArray::fromHex("4741423200 0400") + char(file.size()) + QByteArray(3, 0) + file);
    EXPECT_EQ(tracks->Unreadable(), QStringList());
    EXPECT_EQ(tracks->TakeNew().at(0)->GetCaptionsAt(1500 * millisecond).Text, "Hi");
}

TEST_F(Slots, AStreamsLinesTellItsCodePageTogether)
{
    const auto old = [](const char* text) { return BytesInCodePage(QString(text), "CP949"); };
    const struct {
        QByteArrayList Sent;
        QStringList Read;
    } cases[] = {
        { { old("그는 이것을 봤다"), old("네"), old("호호") }, { "그는 이것을 봤다", "네", "호호" } },
        { { "Où est-il ?", "D\xC3\xA9j\xC3" }, { "Où est-il ?", "Déj\uFFFD" } }, // the last one is cut off
    };
    for (const auto& [sent, read] : cases) {
        const auto tracks = std::make_shared<TEmbeddedTracks>(Settings);
        TSink sink({ &Settings, tracks });
        ASSERT_EQ(sink.SetInputType(TypeWith<SubtitleInfo>(MEDIATYPE_Subtitle, MEDIASUBTYPE_UTF8)), S_OK);
        tracks->Receive(TSubtitleStreamInfoMsg { static_cast<TSubtitleStreamSink*>(&sink), TSubtitleKind::Utf8 });
        const auto track = tracks->TakeNew().at(0);
        for (int i = 0; i < sent.size(); i++) {
            sink.Take(sent[i], i * second);
            EXPECT_EQ(track->GetCaptionsAt(i * second + second / 2).Text, read[i]);
        }
    }
}
