// Films inside archives and disc images play and seek as those beside them.
#include "core/archives/ArchiveEntry.h"
#include "platform/text/Files.h"
#include "tests/RarFile.h"
#include "tests/builder/Played.h"
#include "tests/filters/Probed.h"

namespace {

// 100 pictures in four seconds. With -g 25 there is a key picture at least once a second.
const QString film = "-f lavfi -i testsrc=s=160x120:r=25:d=4 -f lavfi -i sine=d=4 ";

QString Written(const QString& name, const QByteArray& bytes)
{
    EXPECT_TRUE(WriteFile(Folder() + '/' + name, bytes));
    return Folder() + '/' + name;
}

// A file that can't be read gives no bytes instead of stopping the test.
QByteArray BytesOf(const QString& name) { return ReadFile(name).value_or(""); }

QString Avi() { return Media("film.avi", film + "-c:v mpeg4 -g 25 -c:a mp3"); }

// Plays the file by itself and under the other name, from the start and from 3 s, and compares the
// start of each picture and the length of the sound. The pictures' contents aren't compared. A
// failed ASSERT leaves only this function, so the caller goes on with its next name.
void ExpectToPlayAs(const QString& file, const QString& name)
{
    SCOPED_TRACE(name.toStdString());
    Choices choices;
    Played plain(choices, { file }), played(choices, { name });
    ASSERT_EQ(played.built.Outcome, S_OK) << played.built.Tried.join(", ").toStdString();
    for (const Time from : { Time(0), 3 * second }) {
        ASSERT_TRUE(plain.Seek(from) && plain.ToEnd() && played.Seek(from) && played.ToEnd());
        const auto expected = plain.pictures->Notes(), seen = played.pictures->Notes();
        ASSERT_EQ(seen.size(), expected.size());
        for (size_t i = 0; i < seen.size(); i++)
            ASSERT_EQ(seen[i].start, expected[i].start) << i;
        EXPECT_NEAR(SecondsOf(*played.sound), SecondsOf(*plain.sound), 0.03);
    }
}

} // namespace

TEST(Archives, TheirFilmsPlayAndSeek)
{
    const QString avi = Avi();
    const QString mkv = Media("film.mkv", film + "-c:v mpeg4 -g 25 -c:a ac3");
    // The ",1" in this name looks like the index that can follow an archive's name, so the two
    // have to be told apart. This archive is stored without compression (-0), the other is packed
    // (-9).
    const QString stored = Folder() + "/a, b,1.zip", packed = Folder() + "/packed.zip";
    Shell(QString("cd %1 && zip -q0 '%2' film.avi film.mkv && zip -q9 '%3' film.avi film.mkv")
              .arg(Folder(), stored, packed));
    const QString rar =
        Written("films.rar", TRarFile().Add("film.avi", BytesOf(avi)).Add("film.mkv", BytesOf(mkv)).Ended());
    const QByteArray bytes = BytesOf(avi);
    // A third plus one byte makes three volumes, the last a little shorter: 100 bytes would be
    // split into 34, 34 and 32.
    const auto volumes = RarVolumes("film.avi", bytes, bytes.size() / 3 + 1); // the second has one on either side
    for (size_t i = 0; i < volumes.size(); i++)
        Written(QString("film.part%1.rar").arg(i + 1, 2, 10, QChar('0')), volumes[i]);
    // Another unpacker has to get the same films out of these archives first, so that a mistake in
    // the tests' own RAR writer isn't taken for one of the player.
    Shell(QString("cd %1 && unar -q -o unar films.rar && cmp unar/films/film.mkv film.mkv"
                  " && unar -q -o unar film.part01.rar && cmp unar/film.avi film.avi")
              .arg(Folder()));
    using enum TArchiveEntry::TKind;
    // In the order in which the films were put into each archive, since the index below serves
    // both.
    const QString files[] = { avi, mkv };
    for (const int index : { 0, 1 }) {
        for (const TArchiveEntry& entry :
            { TArchiveEntry { Zip, stored, index }, { Zip, packed, index }, { Rar, rar, index } })
            ExpectToPlayAs(files[index], entry.Name());
    }
    // No index is given here, and the first volume has to lead to the others.
    ExpectToPlayAs(avi, "rar://" + Folder() + "/film.part01.rar");
}

TEST(Archives, WhyOneDoesntOpenIsSaid)
{
    const QByteArray avi = BytesOf(Avi());
    const QString plain = Folder() + "/plain.zip", locked = Folder() + "/locked.zip";
    Shell(QString("cd %1 && zip -q %2 film.avi && zip -q -P secret %3 film.avi").arg(Folder(), plain, locked));
    QByteArray damaged = BytesOf(plain);
    // The new bytes take the place of as many old ones, so the directory at the end of the archive
    // still points to the right places and only the contents are wrong.
    damaged.replace(200, 100, QByteArray(100, '\xFF'));
    TRarFile solid(TRarFile::Solid);
    solid.Method = 0x33;
    const std::pair<QString, Result> cases[] = {
        { "zip://" + locked, E_ARCHIVE_LOCKED },
        { "zip://" + Written("damaged.zip", damaged), E_ARCHIVE_DAMAGED },
        { "zip://" + plain + ",1", VFW_E_NOT_FOUND },
        { "zip://" + Folder() + "/none.zip,0", VFW_E_NOT_FOUND },
        { "rar://" + Written("locked.rar", TRarFile().Add("a.avi", avi, TRarFile::Locked).Ended()), E_ARCHIVE_LOCKED },
        { "rar://" + Written("names.rar", TRarFile(TRarFile::HeadersLocked).Add("a.avi", avi).Ended()),
            E_ARCHIVE_LOCKED },
        { "rar://" + Written("solid.rar", solid.Add("a.avi", avi, TRarFile::Continued).Ended()),
            E_ARCHIVE_UNSUPPORTED },
        { "rar://" + Written("cut.rar", TRarFile().Add("a.avi", avi).Ended().first(1000)), E_ARCHIVE_DAMAGED },
    };
    for (const auto& [name, outcome] : cases) {
        Choices choices;
        EXPECT_EQ(Played(choices, { name }).built.Outcome, outcome) << name.toStdString();
    }
}

TEST(Archives, FilmsOfADiscImagePlay)
{
    const QString avi = Avi();
    // The film lies in a folder, and a text that can't be played lies beside that folder, so the
    // first file at hand won't do.
    Shell(QString("cd %1 && mkdir -p disc/more && echo words > disc/a.txt && cp film.avi disc/more/film.avi"
                  " && genisoimage -quiet -J -r -o disc.iso disc")
              .arg(Folder()));
    ExpectToPlayAs(avi, Folder() + "/disc.iso");

    const QString mp4 = Media("film.mp4", film + "-c:v mpeg4 -g 25 -c:a aac");
    // The folder with the first film is still on this disc, but index 0 has to give the mp4.
    Shell(QString("cd %1 && cp film.mp4 'disc/a longer name than old discs have.mp4'"
                  " && genisoimage -quiet -J -r -o more.iso disc")
              .arg(Folder()));
    ExpectToPlayAs(mp4, TArchiveEntry { TArchiveEntry::Iso, Folder() + "/more.iso", 0 }.Name());

    const QByteArray plain = BytesOf(Folder() + "/disc.iso");
    QByteArray raw; // as a copy of a whole disc has it
    // Each 2048 bytes get 16 in front and 288 behind, 2352 in all, so byte 2048 of the plain image
    // is found at 2352 + 16 = 2368. The last piece is filled up with zeros if it is short.
    for (qsizetype at = 0; at < plain.size(); at += 2048)
        raw += QByteArray::fromHex("00FFFFFFFFFFFFFFFFFFFF0000000001")
            + plain.mid(at, 2048).leftJustified(2048 + 288, '\0');
    ExpectToPlayAs(avi, Written("disc.bin", raw));
}
