#include "capture/SourceCopy.h"
#include "core/settings/SettingsStore.h"
#include "engine/builder/OwnFilters.h"
#include "engine/discs/DiscEntries.h"
#include "platform/filters/MachineFilters.h"
#include "platform/text/Files.h"
#include "tests/disc/Cds.h"
#include "tests/disc/Discs.h"

// As "save as" has them.
TEST(SourceCopy, TracksOfDiscsBecomeFiles)
{
    RegisterMachineFilters();
    RegisterOwnFilters();
    TSettingsStore settings(Folder() + "/settings.ini");
    const auto copy = [&](const QString& source, const QString& name) {
        const QString target = Folder() + "/" + name;
        TCopyProgress progress;
        EXPECT_TRUE(CopySource(source, target, { .Settings = &settings }, progress)) << name.toStdString();
        return ReadFile(target).value_or(QByteArray());
    };
    const QByteArray song = copy(SmallCd() + "/Track02.cda", "song.wav");
    EXPECT_TRUE(song.startsWith("RIFF") && song.mid(44) == SectorsOfSong(1));

    const QString vcd = VideoCd("vcd");
    const QByteArray film = copy(EntriesOfDisc(vcd).front().FileName, "film.mpg");
    EXPECT_TRUE(film.contains(ReadFile(vcd.chopped(8) + "avseq01.mpg").value().left(100'000)));

    const QString set = SmallDvd() + "/VIDEO_TS/VTS_01_";
    EXPECT_TRUE(copy(set + "0.IFO", "film.vob") == ReadFile(set + "1.VOB"));
    EXPECT_TRUE(ReadFile(Folder() + "/film.ifo") == ReadFile(set + "0.IFO"));
}
