// What other programs, plug-ins, skins' pages and the machine ask of the player.
#include "app/start/Profile.h"
#include "commands/QueryCodes.h"
#include "core/EqualizerBands.h"
#include "menus/OutsideMessages.h"
#include "tests/app/actions/Actions.h"

#include <QtEndian>

class Outside : public FreshMachine {
protected:
    Outside() { window.Start({}); }

    int Ask(int code, int argument = 0)
    {
        return window.Answer(CommandMessage, { QByteArray::number(code), QByteArray::number(argument) }).toInt();
    }

private:
    TProfile profile;
    TTranslator translator { Settings };
    TMainForm window { profile, Settings, translator };

protected:
    TTrial Trial { window, {} };
    TPlayer& Player = Trial.Player;
};

TEST_F(Outside, QueriesAndMessages)
{
    EXPECT_EQ(Ask(MediaStateQuery), 0);
    EXPECT_EQ(Ask(GraphStateQuery), 0);
    EXPECT_EQ(Ask(SubtitleClassQuery, -2), 0);
    Trial.Enter(Film);
    EXPECT_EQ(Ask(MediaStateQuery), 4);
    EXPECT_EQ(Ask(GraphStateQuery), 2);
    EXPECT_EQ(Ask(VolumeQuery, 30), 30);
    EXPECT_EQ(Ask(VolumeQuery, 101), 30);
    EXPECT_EQ(Ask(SubtitleOffsetQuery, -1500), -1500);

    Ask(SetStoredRateQuery, 150);
    Ask(SetGraphRateQuery, 200);
    QCoreApplication::processEvents();
    EXPECT_EQ(Ask(RateQuery, 1), 150);
    EXPECT_EQ(Ask(RateQuery, 0), 200);
    EXPECT_TRUE(Until([&] { return Player.Playback->Graph()->Rate() == 2; }));

    Trial.Window.Answer(CommandMessage, { "PlayPlayCmd" });
    EXPECT_EQ(Ask(GraphStateQuery), 3);
    Trial.Window.Answer(SetTitleMessage, { "News\r\n" });
    EXPECT_EQ(Trial.Window.windowTitle(), "[2/3] News");
    Trial.Window.Answer(EndedMessage, {});
    EXPECT_TRUE(Until([&] { return Player.Now.FileName.endsWith("c.mkv"); }));
}

TEST_F(Outside, RecordsAreCheckedAndBounded)
{
    TDispatcher& commands = *Player.Commands;
    std::vector<char> style(subtitleStyleRecordSize), back = style;
    EXPECT_FALSE(commands.Exchange(GetSubtitleStyleRecord, std::span(style).first(100)));
    ASSERT_TRUE(commands.Exchange(GetSubtitleStyleRecord, style));
    std::fill_n(&style[8], 100, 'a'); // a font's name without its end
    qToLittleEndian<int32_t>(0x123456, &style[224]);
    commands.Exchange(SetSubtitleStyleRecord, style);
    EXPECT_EQ(Settings.OpenArea().ReadString("CaptionFontNameMain"), QString(100, 'a'));
    EXPECT_EQ(Settings.OpenArea().ReadInteger("CaptionPrimColor"), 0x123456);
    commands.Exchange(GetSubtitleStyleRecord, back);
    style[107] = 0;
    EXPECT_EQ(back, style);

    int32_t equalizer[11] = { 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, -40 };
    commands.Exchange(SetEqualizerRecord, { reinterpret_cast<char*>(equalizer), sizeof equalizer });
    EXPECT_EQ(CurrentEqualizer().Bands[9], -40);

    Trial.Enter(Film);
    char format[mediaFormatRecordSize];
    commands.Exchange(GetMediaFormatRecord, format);
    EXPECT_EQ(qFromLittleEndian<int32_t>(format + 4), 320);
    EXPECT_EQ(qFromLittleEndian<int32_t>(format + 44), 8000);
    EXPECT_NE(qFromLittleEndian<int16_t>(format + 14), 0) << "bits of a pixel";
    EXPECT_NE(qFromLittleEndian<int16_t>(format + 52), 0) << "bytes of a block of sound";
}

TEST_F(Outside, ALinkOpensOnlyMedia)
{
    const QString song = Media("link/song.wav", "-f lavfi -i sine=d=30"), list = Folder() + "/link/list.m3u";
    WriteFile(list, song.toUtf8());
    for (const QString& target : { list, Folder() + "/link", "concat:" + song })
        OpenLink(Player, target);
    EXPECT_FALSE(Until([&] { return Player.PlayList->Count() > 0; }, 300));
    OpenLink(Player, song);
    EXPECT_TRUE(Until([&] { return Player.Now.IsRunning; }));
}
