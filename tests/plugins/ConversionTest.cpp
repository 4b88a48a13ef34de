#include "plugins/conversion/WinampConversions.h"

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
        request = { .sourcefile = from.constData(), .destfile = to.constData(), .destformat = { format } };
        static std::atomic<int> isDone, lastPercent;
        isDone = lastPercent = 0;
        request.callback = [](convertFileStruct*, int32_t percent, int32_t message) {
            EXPECT_GE(percent, lastPercent);
            lastPercent = percent;
            isDone = message == VTL_CONVERT_DONE;
        };
        TWinampConversions conversions;
        if (conversions.StartWinampConversion(request)) {
            EXPECT_TRUE(Until([] { return isDone != 0; }, 20'000));
            conversions.StopWinampConversion(request);
        }
        return request.error;
    }
    convertFileStruct request {};
};

} // namespace

TEST_F(Conversions, GiveEverySampleOfATrack)
{
    const QString track = SmallCd() + "/Track02.cda", target = Folder() + "/track";
    Shell("cd '" + Folder() + "' && bchunk -w cd.bin cd.cue song");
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

TEST_F(Conversions, SayWhyNot)
{
    EXPECT_EQ(Convert("/music/song.mp3", Folder() + "/x"), "Convert function only support cd rip!!");
    EXPECT_EQ(Convert("CDA://E", Folder() + "/x"), "Cannot determine track number!!");
    EXPECT_EQ(Convert(SmallCd() + "/Track77.cda", Folder() + "/x"), "Cannot open source");
    EXPECT_EQ(Convert(SmallCd() + "/Track01.cda", "/dev/full"), "Cannot write destination");
}
