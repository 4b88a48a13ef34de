/*
 * Tests the queue of asynchronous reads and the naming of containers. The first test puts requests
 * into a TAsyncIo, whose stream behaves differently by position, and checks the order, outcome and
 * length of what comes back, then that a flush frees a read that hangs. The second makes small
 * media files and looks at the types that a stream reader offers for them.
 */
#include "platform/graph/Formats.h"
#include "sources/readers/AsyncFileReader.h"
#include "sources/readers/FormatSniffer.h"
#include "tests/Media.h"

#include <QBuffer>

using namespace std::chrono_literals;

namespace {

// It has 100 bytes. Reads from 10 fail, those from 20 are short, and those from 30 wait until they are interrupted.
class MoodyStream : public TAsyncStream {
public:
    Result Read(int64_t position, std::span<std::byte> to, size_t& actual) override
    {
        isReading = position == 30;
        if (isReading)
            isInterrupted.wait(false);
        // What is left of the 100 bytes, and never less than none: 8 asked at 96 give 4, and at
        // 200 they give 0. At 10 it still says 8 although the read fails, so the test shows that
        // such a count is ignored.
        actual = position == 20 ? 1 : std::min(to.size(), size_t(std::max<int64_t>(100 - position, 0)));
        return position == 10 || position == 30 ? E_ABORT : S_OK;
    }
    int64_t Size(int64_t& available) override { return available = 100; }
    void Interrupt(bool interrupted) override
    {
        isInterrupted = interrupted;
        // Storing the value alone would not wake a thread that is in wait().
        isInterrupted.notify_all();
    }

    std::atomic<bool> isReading { false }, isInterrupted { false };
};

} // namespace

TEST(AsyncIo, CountsOnlyWhatWasReadAndAFlushFreesAll)
{
    auto made = std::make_unique<MoodyStream>();
    // Stays valid after the move, since the stream itself doesn't change its place; io owns it
    // from then on.
    const MoodyStream& stream = *made;
    TAsyncIo io(std::move(made));
    const auto ask = [&](int64_t position) { return io.Request({ position, 8, std::make_shared<Sample>() }); };
    const struct {
        int64_t position;
        Result outcome;
        size_t length;
    } cases[] = { { 0, S_OK, 8 }, { 10, E_ABORT, 0 }, { 20, E_FAIL, 1 }, { 96, S_OK, 4 }, { 200, S_OK, 0 } };
    // A short read fails at 20, where the stream has more, but not at 96, where it ends.
    for (const auto& one : cases)
        ASSERT_EQ(ask(one.position), S_OK);
    TAsyncRequest done;
    for (const auto& one : cases) {
        EXPECT_EQ(io.WaitForNext(10s, done), one.outcome) << one.position;
        EXPECT_EQ(done.Position, one.position);
        EXPECT_EQ(done.Context->Length(), one.length) << one.position;
    }

    ASSERT_TRUE(ask(30) == S_OK && ask(0) == S_OK);
    // The flush must find the read at 30 already hanging, or the test would not show that it is
    // freed.
    while (!stream.isReading)
        std::this_thread::yield();
    io.BeginFlush();
    EXPECT_EQ(ask(0), VFW_E_WRONG_STATE);
    // Both come back with their context, the one that hung and the one queued behind it.
    for (int i = 0; i < 2; i++) {
        (void)io.WaitForNext(10s, done);
        EXPECT_TRUE(done.Context);
    }
    EXPECT_EQ(io.WaitForNext(10s, done), VFW_E_WRONG_STATE);
    io.EndFlush();
    ASSERT_EQ(ask(0), S_OK);
    EXPECT_EQ(io.WaitForNext(10s, done), S_OK);
}

TEST(Sniffer, NamesTheContainerOfAStream)
{
    const QString tone = "-f lavfi -i sine=d=1 ", film = tone + "-f lavfi -i testsrc=s=160x120:d=1 ";
    const struct {
        const char* file;
        QString made;
        Guid subtype;
    } cases[] = { { "a.avi", film, MEDIASUBTYPE_Avi }, { "a.mp4", film, MEDIASUBTYPE_QTMovie },
        { "a.wav", tone, MEDIASUBTYPE_WAVE }, { "a.mpg", film, MEDIASUBTYPE_MPEG1System },
        { "a.vob", film, MEDIASUBTYPE_MPEG2_PROGRAM }, { "a.ts", film, MEDIASUBTYPE_MPEG2_TRANSPORT },
        { "a.mp3", tone, MEDIASUBTYPE_MPEG1Audio }, { "a.aac", tone, SubtypeOf(0xFF) }, { "a.flac", tone, GUID_NULL } };
    for (const auto& one : cases) {
        auto file = std::make_unique<QFile>(Media(one.file, one.made));
        ASSERT_TRUE(file->open(QIODevice::ReadOnly));
        // The most exact type comes first and the unnamed one last. For FLAC they are the same.
        const auto types = std::make_shared<TIStreamReader>(std::move(file))->Output().Types();
        EXPECT_EQ(types.front().subtype, one.subtype) << one.file;
        EXPECT_EQ(types.back().subtype, GUID_NULL) << one.file;
    }
}
