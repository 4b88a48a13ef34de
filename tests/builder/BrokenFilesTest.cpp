// Broken and odd files, from the choice of their source to what is seen and heard.

#include "platform/text/Files.h"
#include "tests/builder/Played.h"
#include "tests/filters/Probed.h"

namespace {

const char* const source = "VTL AVI Source Filter";

// Each picture's brightness is its number.
QByteArray CountingFilm(const QString& codecs)
{
    // Pictures 0 to 99 get a brightness of 20 to 218, so a picture's number is its brightness less
    // 20, halved. The hash in the name keeps films of different codecs in different files. The
    // file must be readable, as the result is used without a check.
    return *ReadFile(Media("counting" + QString::number(qHash(codecs)) + ".avi",
        "-f lavfi -i \"color=s=64x48:r=25:d=4,geq=lum=20+2*N:cb=128:cr=128\" -f lavfi -i sine=r=44100:d=4 -g 30 "
            + codecs));
}

TEST(BrokenFiles, AnAviPlaysAndSeeksWithoutItsIndex)
{
    const QString ours = "-c:v mpeg4 -q:v 1 -c:a libmp3lame";
    const struct {
        const char* Name;
        QString Codecs;
        double Share; // of the chunks
        bool IsOurs = true;
    } cases[] = { { "noindex.avi", ours, 1 }, { "short.avi", ours, 0.6 },
        { "other.avi", "-c:v libx264 -qp 4 -c:a libmp3lame", 1, false },
        { "plain.avi", "-c:v rawvideo -pix_fmt bgr24 -c:a pcm_s16le", 1, false } };
    for (const auto& [name, codecs, share, isOurs] : cases) {
        SCOPED_TRACE(name);
        const QByteArray whole = CountingFilm(codecs);
        const QString file = Folder() + '/' + name;
        // The index stands behind the chunks, and the last "idx1" is looked for because the same
        // four bytes could turn up in the data. A share of 1 drops the index alone; 0.6 also drops
        // the last 40 % of what precedes it.
        ASSERT_TRUE(WriteFile(file, whole.first(qsizetype(share * double(whole.lastIndexOf("idx1"))))));
        Choices choices;
        Played played(choices, { file });
        EXPECT_EQ(played.Taker() == source, isOurs) << played.Taker().toStdString();
        ASSERT_TRUE(played.ToEnd());
        const auto all = played.pictures->Notes();
        // The film is cut by bytes and not by pictures, whose sizes differ, hence the wide margin.
        EXPECT_NEAR(double(all.size()), 100 * share, 15);
        // The length has to follow the pictures that are there: about 60 of them make 2.4 s,
        // though the film was made 4 s long.
        EXPECT_NEAR(double(played.graph.Duration()), double(all.size()) * second / 25, 0.3 * second);
        if (isOurs)
            played.ExpectExactSeeks(30);
    }
}

TEST(BrokenFiles, AnAviThatIsBeingWrittenPlaysToItsLastPicture)
{
    const QByteArray whole = CountingFilm("-c:v mpeg4 -q:v 1 -c:a libmp3lame");
    QFile file(Folder() + "/written.avi");
    ASSERT_TRUE(
        file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) && file.write(whole.first(whole.size() / 5)) > 0);
    // The thread is declared after the file it writes to, so it is joined before the file goes,
    // even when an ASSERT leaves the test early.
    std::jthread writer([&] {
        // Pieces of 9000 bytes take no notice of where chunks begin, so the reader may meet half a
        // chunk at the end of the file.
        for (qsizetype at = whole.size() / 5; at < whole.size(); at += 9000) {
            std::this_thread::sleep_for(std::chrono::milliseconds(60));
            file.write(whole.mid(at, 9000));
        }
        file.close();
    });
    Choices choices;
    Played played(choices, { file.fileName() });
    EXPECT_EQ(played.Taker(), source);
    EXPECT_NEAR(double(played.graph.Duration()) / second, 4, 0.1); // as it states
    ASSERT_TRUE(played.ToEnd());
    // Only a fifth of the file was there when it was opened, yet no picture may be missing.
    EXPECT_EQ(played.pictures->Count(), 100u);
}

TEST(BrokenFiles, RawSoundPlaysFromItsOwnSource)
{
    const QString tone = "-f lavfi -i sine=r=48000:d=3 -strict -2 ";
    for (const QString& file : { Media("raw.ac3", tone + "-c:a ac3"), Media("raw.dts", tone + "-c:a dca") }) {
        SCOPED_TRACE(file.toStdString());
        Choices choices;
        Played played(choices, { file });
        EXPECT_TRUE(NamesIn(played.graph).contains("VTL AC3/DTS Source"))
            << NamesIn(played.graph).join(", ").toStdString();
        ASSERT_TRUE(played.ToEnd());
        EXPECT_NEAR(SecondsOf(*played.sound), 3, 0.05);
        ASSERT_TRUE(played.Seek(second));
        // Times count from the place sought, so the first sound should start near 0. An AC3 frame
        // at 48000 lasts 32 ms, so a whole frame too early or too late would fail.
        EXPECT_LE(std::abs(*played.sound->Notes()[0].start), 20 * millisecond);
    }
}

TEST(BrokenFiles, SoundOfAnAviStaysInTimeBehindTheTransform)
{
    Choices choices({ { "UseCodecMode", 1 } });
    Played played(choices, { Film("discs.avi", "-c:v mpeg4 -c:a ac3 -t 3") });
    EXPECT_TRUE(NamesIn(played.graph).join(' ').contains("VTL AVI<->AC3/DTS Transform"))
        << NamesIn(played.graph).join(", ").toStdString();
    ASSERT_TRUE(played.ToEnd());
    EXPECT_NEAR(SecondsOf(*played.sound), 1, 0.05);
    // The count is checked first, because the next line reads the first note.
    ASSERT_TRUE(played.Seek(second / 2) && played.sound->Count());
    EXPECT_LE(std::abs(*played.sound->Notes()[0].start), 20 * millisecond);
}

} // namespace
