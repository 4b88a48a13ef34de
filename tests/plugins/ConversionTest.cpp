#include "plugins/conversion/TrackConversions.h"

#include "capture/recording/Writers.h"
#include "platform/disc/DiscTrack.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "tests/FreshMachine.h"
#include "tests/disc/Cds.h"
#include "tests/plugins/Modules.h"

namespace {

class Conversions : public FreshMachine {
protected:
    // Until it is over. What it says then is the answer.
    QByteArray Convert(const QString& source, const QString& target, uint32_t format = 0)
    {
        const QByteArray from = NativeName(source), to = NativeName(target);
        request = {};
        request.sourcefile = from.constData();
        request.destfile = to.constData();
        request.destformat[0] = format;
        static bool isDone;
        static int lastPercent;
        static std::optional<TTrackConversions> conversions;
        isDone = false;
        lastPercent = 0;
        request.callback = [](convertFileStruct* conversion, int32_t percent, int32_t message) {
            EXPECT_GE(percent, lastPercent);
            lastPercent = percent;
            isDone = message == VTL_CONVERT_DONE;
            if (isDone)
                conversions->StopTrackConversion(*conversion);
        };
        conversions.emplace();
        EXPECT_TRUE(!conversions->StartTrackConversion(request) || Until([] { return isDone; }));
        conversions.reset();
        return request.error;
    }
    convertFileStruct request {};
};

} // namespace

TEST_F(Conversions, GiveEverySampleOfATrack)
{
    const QString track = SmallCd() + "/Track02.cda", target = Folder() + "/track";
    Shell("cd '" + Folder() + "' && bchunk -w image.bin cd.cue song");
    const QByteArray whole = ReadFile(Folder() + "/song02.wav").value_or("");
    ASSERT_GT(whole.size(), 44);

    EXPECT_EQ(Convert(track, target), "");
    EXPECT_EQ(ReadFile(target).value_or("").mid(44), whole.mid(44));
    EXPECT_EQ(request.bytes_total, whole.size());

    MakeFolders(UserFolder() + "Plugins");
    ASSERT_TRUE(QFile::copy(Example("enc_au"), UserFolder() + "Plugins/enc_au.so"));
    EXPECT_EQ(Convert(track, target, 'A' | 'U' << 8 | ' ' << 16 | ' ' << 24), "");
    EXPECT_EQ(request.bytes_total, whole.size() - 44);
    EXPECT_EQ(Shell("ffmpeg -v error -f au -i '" + target + "' -f s16le -"), whole.mid(44));
}

TEST_F(Conversions, RecordThroughAnEncoderToo)
{
    const TAudioEncoderArray encoders = LoadAudioEncoderPlugins(QFileInfo(Example("enc_au")).path());
    ASSERT_EQ(encoders.size(), 1u);
    const QString name = Folder() + "/recorded" + encoders[0].Extension();
    QByteArray given;
    {
        const auto writer = MakeSoundWriter(name, encoders[0]);
        writer->Begin();
        for (int block = 0; block < 9; block++) {
            std::vector<int16_t> samples(2 * 1001);
            std::iota(samples.begin(), samples.end(), int16_t(block * 1000));
            given.append(reinterpret_cast<const char*>(samples.data()), qsizetype(samples.size() * 2));
            TSoundBlock sound;
            sound.Assign({ .Rate = 44100 }, samples);
            writer->WriteSound(std::move(sound), 0);
        }
        writer->End(true);
        EXPECT_EQ(writer->Progress().Length, 9 * 1001 * second / 44100);
    }
    EXPECT_EQ(Shell("ffmpeg -v error -i '" + name + "' -f s16le -"), given);

    (void)MakeSoundWriter(Folder() + "/silent.au", encoders[0])->Begin();
    EXPECT_FALSE(FileExists(Folder() + "/silent.au"));
}

TEST_F(Conversions, LoseNothingWhereAnEncoderTakesOnlyWholeBlocks)
{
    const QString file = Compiled("enc_blocks", R"(#include <string.h>
#include <vantorel/plugins.h>
static int32_t Copy(VTLEncoder* e, int64_t p, const void* in, int32_t bytes, int32_t* used, void* out, int32_t room)
{
    *used = bytes / 4096 * 4096;
    memcpy(out, in, (size_t)*used);
    return *used;
}
static const VTLEncoderTable table = { Copy, 0 };
static VTLEncoder encoder = { &table };
uint32_t GetAudioType(int32_t index, char description[VTL_TITLE_SIZE]) { return index ? 0 : 0x20434241; }
VTLEncoder* CreateAudio3(int32_t c, int32_t r, int32_t b, uint32_t s, uint32_t* t, const char* f) { return &encoder; }
)");
    const TAudioEncoderArray encoders = LoadAudioEncoderPlugins(QFileInfo(file).path());
    ASSERT_EQ(encoders.size(), 1u);
    TPlugInEncoding encoding(encoders[0], 2, 44100);
    QByteArray written;
    const auto write = [&](std::span<const std::byte> bytes) {
        written.append(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
        return true;
    };
    const std::vector<std::byte> samples(5000, std::byte(7));
    EXPECT_TRUE(encoding.Encode(samples, write));
    EXPECT_TRUE(encoding.EncodeRest(write));
    EXPECT_EQ(written, QByteArray(5000, 7) + QByteArray(2 * 4096 - 5000, 0));
}

TEST_F(Conversions, OutliveAnEncoderThatThrows)
{
    MakeFolders(Folder() + "/throws");
    const QString file = Compiled("throws/enc_throws", R"(#include <vantorel/plugins.h>
static int32_t Fail(VTLEncoder*, int64_t, const void*, int32_t, int32_t*, void*, int32_t) { throw 1; }
static const VTLEncoderTable table = { Fail, [](VTLEncoder*) { throw 2; } };
static VTLEncoder encoder = { &table };
uint32_t GetAudioType(int32_t index, char*) { return index < 2 ? 0x20434241 + index : throw 3; }
VTLEncoder* CreateAudio3(int32_t, int32_t, int32_t, uint32_t, uint32_t* type, const char*)
{
    return *type == 0x20434241 ? &encoder : throw 4;
}
void FinishAudio3(const char*, VTLEncoder*) { throw 5; }
)",
        "c++");
    const TAudioEncoderArray encoders = LoadAudioEncoderPlugins(QFileInfo(file).path());
    ASSERT_EQ(encoders.size(), 2u);
    EXPECT_FALSE(TPlugInEncoding(encoders[1], 2, 44100));
    TPlugInEncoding encoding(encoders[0], 2, 44100);
    ASSERT_TRUE(encoding);
    EXPECT_FALSE(encoding.Encode(std::vector<std::byte>(5000), [](auto) { return true; }));
    encoding.Finish(Folder() + "/nothing");
}

TEST_F(Conversions, SayWhyNot)
{
    EXPECT_EQ(Convert("/music/song.mp3", Folder() + "/x"), "Convert function only support cd rip!!");
    EXPECT_EQ(Convert("CDA://E", Folder() + "/x"), "Cannot determine track number!!");
    EXPECT_EQ(Convert(SmallCd() + "/Track77.cda", Folder() + "/x"), "Cannot open source");
    EXPECT_EQ(Convert(SmallCd() + "/Track01.cda", "/dev/full"), "Cannot write destination");
}

TEST(ListedTracks, MayEndLikeFiles)
{
    const auto plain = FindDiscTrack("CDA://D,3"), file = FindDiscTrack("CDA://D,3.cda");
    ASSERT_TRUE(plain && file);
    EXPECT_EQ(file->Name(), plain->Name());
}
