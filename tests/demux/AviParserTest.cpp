/*
 * Tests two ways to read an AVI: ProbeAviParser goes by the index and hands the file over where
 * that is missing or too short, while ProbeAviInAnyState gets along without it. Many of the files
 * are one film, Plain(), with its bytes patched, cut or damaged. WithOpenDmlIndex gives it the
 * other kind of index. ShareOfWhole compares what is still read from such a file with the packets
 * that ProbeAviParser finds in the intact film, so the tests of the second way rest on the first.
 */
#include "demux/avi/AviParser.h"

#include "tests/demux/BoxedMedia.h"

namespace {

QString Plain() { return Film("plain.avi", "-c:v mpeg4 -c:a libmp3lame"); }

QByteArray Number(uint32_t number)
{
    QByteArray bytes(4, 0);
    qToLittleEndian(number, bytes.data());
    return bytes;
}

// ffmpeg writes an OpenDML index only behind a gigabyte, but leaves room for it. This makes one of the legacy index.
QByteArray WithOpenDmlIndex(QByteArray bytes)
{
    // The offsets of the legacy index count from `movi`, so this place becomes the base of the new
    // index.
    const qsizetype base = bytes.indexOf("movi"), legacy = bytes.lastIndexOf("idx1");
    const QByteArray entries = bytes.mid(legacy + 8);
    bytes.truncate(legacy);
    qsizetype room = 0;
    for (const QByteArray id : { "00dc", "01wb" }) {
        QByteArray list;
        for (TByteReader entry(entries); !entry.AtEnd();) {
            // Reading moves through the 16 bytes of an entry, so the order must stay id, flags,
            // offset, size, and the entries of the other track have to be read through as well.
            const bool isMine = entry.View(4) == QByteArrayView(id), isKey = entry.ReadLE32() & 0x10;
            const uint32_t offset = entry.ReadLE32(), size = entry.ReadLE32();
            // The old offset points to the chunk's header, the new one to its data, 8 bytes on.
            // The key mark is turned round: the top bit of the new size is set where the picture
            // is not a key frame.
            if (isMine)
                list += Number(offset + 8) + Number(size | (isKey ? 0 : 1u << 31));
        }
        // Goes on from the room found in the round before to the next `strf` and the JUNK behind
        // it. So the first round gets the room of stream 0, the second that of stream 1.
        room = bytes.indexOf("JUNK", bytes.indexOf("strf", room));
        bytes.replace(room, 4, "indx");
        bytes.replace(room + 12, 4, Number(1));
        // The entry points to the present end of the bytes, where the `ix` chunk is put next. This
        // must therefore be written before the chunk is appended.
        bytes.replace(room + 32, 4, Number(uint32_t(bytes.size())));
        // The stated size counts the 24 bytes of header that follow it and 8 for each entry.
        bytes += "ix" + id.first(2) + Number(uint32_t(list.size() + 24)) + Number(0x0100'0002)
            + Number(uint32_t(list.size() / 8)) + id + Number(uint32_t(base)) + Number(0) + Number(0) + list;
    }
    return bytes;
}

TEST(AviParser, AgreesWithFfprobe)
{
    const QByteArray plain = BytesOfFile(Plain());
    // In late.avi the start in the stream header becomes 10 pictures, which is 0.4 s at 25 a
    // second. In dropped.avi every third picture is left out, and passthrough keeps ffmpeg from
    // filling the gaps.
    const QString files[] = {
        Plain(),
        Film("reordered.avi", "-c:a ac3"),
        Film("aac.avi"),
        Film("jpeg.avi", "-c:v mjpeg -c:a pcm_s24le -ac 6"),
        Film("adpcm.avi", "-c:v msmpeg4 -c:a adpcm_ms -map 0 -map 1 -map 1"),
        Film("dropped.avi", "-c:v mpeg4 -vf 'select=mod(n\\,3)' -fps_mode passthrough -c:a mp2"),
        FileOfBytes("late.avi", Patched(plain, "vids", 28, Number(10))),
        FileOfBytes("opendml.avi", WithOpenDmlIndex(plain)),
    };
    for (const QString& file : files)
        EXPECT_EQ(DifferencesFromFfprobe(file, ProbeAviParser), "") << file.toStdString();

    const QString amv = Film("small.amv", "-c:v amv -c:a adpcm_ima_amv -ar 22050 -block_size 882");
    EXPECT_EQ(DifferencesFromFfprobe(amv, ProbeAmvParser), "");
    EXPECT_EQ(WhyNotKept(BytesOfFile(amv), ProbeAviParser), "not taken");
}

// Sound is timed by its bytes, so one wrong size would put off all that follows.
TEST(AviParser, BelievesNoSizeThatReachesIntoTheNextChunk)
{
    const QByteArray plain = BytesOfFile(Plain()), openDml = WithOpenDmlIndex(plain);
    // In a legacy entry the size stands behind id, flags and offset, 12 bytes in. In the `ix`
    // chunk it comes after 32 bytes of header, 20 entries of 8 bytes and the 4 bytes of its own
    // offset.
    const qsizetype size = plain.indexOf("01wb", plain.lastIndexOf("idx1") + 400) + 12;
    const qsizetype sizeInOpenDml = openDml.lastIndexOf("ix01") + 32 + 20 * 8 + 4;
    for (auto [film, place] : { std::pair(plain, size), { openDml, sizeInOpenDml } }) {
        const Time length = Opened(film, ProbeAviParser)->Duration;
        film[place + 2] = '\x40'; // 4 MB more
        EXPECT_EQ(Opened(film, ProbeAviParser)->Duration, length);
    }
}

TEST(AviParser, HandsOverWhatWouldBeLost)
{
    const QByteArray plain = BytesOfFile(Plain());
    const qsizetype index = plain.lastIndexOf("idx1");
    QByteArray openDml = WithOpenDmlIndex(plain);
    // The size of the RIFF has to take in the added `ix` chunks, so that the part appended below
    // begins where the first one ends.
    openDml.replace(4, 4, Number(uint32_t(openDml.size() - 8)));
    // 1600 bytes are 100 entries of 16, fewer than the film's 150 pictures alone. With 100 bytes
    // chopped off, the index states a size that reaches behind the end of the file.
    const std::pair<QByteArray, std::string> cases[] = {
        { plain.first(index), "no index" },
        { plain.chopped(100), "no index" },
        { Patched(plain, "idx1", 4, Number(1600)), "the index ends before the film" },
        { plain + "RIFF" + Number(4) + "AVIX", "the index covers only the first part" },
        { openDml + "RIFF" + Number(0) + "AVIX", "the index ends before the film" },
        { Patched(plain, "auds", 0, "txts"), "stream 1: subtitles" },
        { Patched(plain, "vids", 24, Number(0)), "stream 0: no rate is stated" },
        { Patched(plain, "strf", 24, Number(BI_RGB)), "stream 0: uncompressed pictures" },
        { BytesOfFile(Tone("sound.avi", "")), "no pictures" },
    };
    for (const auto& [bytes, reason] : cases)
        EXPECT_EQ(WhyNotKept(bytes, ProbeAviParser), reason);
}

// ---- files in any state ---------------------------------------------------------------------------

// One that another program is writing: each look at its size finds some more.
class TGrowingSource : public TMemorySource {
public:
    explicit TGrowingSource(const QByteArray& bytes)
        : TMemorySource(bytes)
        , whole(bytes.size())
    {
    }

    int64_t Size() override { return here; }
    size_t ReadAt(int64_t position, std::span<std::byte> to) override
    {
        const size_t count = size_t(std::clamp<int64_t>(here - position, 0, std::ssize(to)));
        // It is a read that makes the file grow; Size just reports. The count was taken before, so
        // a read gets what was there until now, and nothing if it starts behind the end.
        here = std::min(here + 7001, whole);
        return TMemorySource::ReadAt(position, to.first(count));
    }
    TSupply Supply() override { return here < whole ? TSupply::Growing : TSupply::AtHand; }

private:
    const int64_t whole;
    std::atomic<int64_t> here = 20'000;
};

// How many of the whole film's pictures and sounds are there, with their bytes, their times and their marks.
std::pair<double, double> ShareOfWhole(TDemuxContext& file)
{
    // Read once, by way of the index, and kept for later calls.
    static const TAllPackets whole = ReadAllPackets(*Opened(BytesOfFile(Plain()), ProbeAviParser));
    const auto share = [](const auto& ours, const auto& all) {
        // A packet counts if the whole film has one that is the same in all four respects. Others
        // are passed over without lowering the share, so 1 means as many matches as the film has
        // packets, not that there was nothing else.
        const auto count = std::ranges::count_if(ours, [&](const TDemuxPacket& one) {
            return std::ranges::any_of(all, [&](const TDemuxPacket& other) {
                return one.Data == other.Data && one.Start == other.Start && one.DecodeTime == other.DecodeTime
                    && one.IsKey == other.IsKey;
            });
        });
        return double(count) / double(all.size());
    };
    const TAllPackets ours = ReadAllPackets(file);
    return { share(ours.Pictures, whole.Pictures), share(ours.Sound, whole.Sound) };
}

TEST(AviInAnyState, PlaysWithoutItsIndex)
{
    const QByteArray plain = BytesOfFile(Plain());
    const qsizetype index = plain.lastIndexOf("idx1");
    for (const QByteArray& bytes :
        { plain.first(index), Patched(plain, "idx1", 4, Number(1600)), plain.chopped(100) }) {
        const auto file = Opened(bytes, ProbeAviInAnyState);
        EXPECT_EQ(ShareOfWhole(*file), std::pair(1., 1.));
        // In whole tenths of a second: from 6.0 s to just below 6.1 s.
        EXPECT_EQ(file->Duration / (second / 10), 60);
        const auto whole = Opened(plain, ProbeAviParser);
        EXPECT_EQ(file->Parser().KeyFrames(), whole->Parser().KeyFrames());
        EXPECT_EQ(file->Seek(4 * second), whole->Seek(4 * second));
    }
    const auto half = Opened(plain.first(index / 2), ProbeAviInAnyState);
    const auto [pictures, sound] = ShareOfWhole(*half);
    // Half the bytes should hold about half the film: some 75 of 150 pictures, and 3 of 6 s.
    EXPECT_NEAR(pictures, 0.5, 0.1);
    EXPECT_NEAR(double(half->Duration) / second, 3, 0.6);
}

TEST(AviInAnyState, PassesOverDamage)
{
    QByteArray bytes = BytesOfFile(Plain());
    bytes.truncate(bytes.lastIndexOf("idx1"));
    const qsizetype third = bytes.size() / 3;
    // Zeros, bytes of FF, and a chunk header whose size of 0x7FFFFFFF reaches far behind the end.
    // They overwrite what is there, so everything behind the damage keeps its place.
    for (const QByteArray& damage :
        { QByteArray(5000, 0), QByteArray(5000, '\xFF'), QByteArray("00dc\xFF\xFF\xFF\x7F", 8) }) {
        QByteArray damaged = bytes;
        damaged.replace(damaged.indexOf("00dc", third), damage.size(), damage);
        const auto file = Opened(damaged, ProbeAviInAnyState);
        // Fewer than 10 of the 150 pictures may be lost, so reading has to find its way back to a
        // chunk soon after the damage.
        EXPECT_GT(ReadAllPackets(*file).Pictures.size(), 140u);
    }
}

TEST(AviInAnyState, WaitsForWhatIsBeingWritten)
{
    const QByteArray plain = BytesOfFile(Plain());
    // 20'000 bytes are there at first, and the index is left out. The rest has to be picked up as
    // it arrives.
    TDemuxContext file(std::make_unique<TGrowingSource>(plain.first(plain.lastIndexOf("idx1"))));
    ASSERT_TRUE(file.Open(ProbeAviInAnyState));
    EXPECT_EQ(ShareOfWhole(file), std::pair(1., 1.));
}

TEST(AviInAnyState, HandsOverWhatItCantTell)
{
    const QByteArray film = BytesOfFile(Film("reordered.avi", "-c:a ac3"));
    EXPECT_EQ(WhyNotKept(film, ProbeAviInAnyState), "");
    // The same film is kept while it has its index, so it is the index that tells its key frames.
    EXPECT_EQ(WhyNotKept(film.first(film.lastIndexOf("idx1")), ProbeAviInAnyState),
        "stream 0: no index, and its pictures don't show which are key frames");
}

} // namespace
