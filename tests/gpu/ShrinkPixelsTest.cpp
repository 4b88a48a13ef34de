#include "platform/gpu/ShrinkPixels.h"

#include <gtest/gtest.h>

#include <vector>

#include <sys/mman.h>
#include <unistd.h>

namespace {

// Ends before a page that nobody may read.
class GuardedBytes {
public:
    explicit GuardedBytes(size_t length)
        : whole((length + page - 1) / page * page + page)
        , start(static_cast<uint8_t*>(mmap(nullptr, whole, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0)))
        , bytes(start + whole - page - length)
    {
        mprotect(start + whole - page, page, PROT_NONE);
    }
    ~GuardedBytes() { munmap(start, whole); }
    GuardedBytes(const GuardedBytes&) = delete;
    uint8_t* Data() const { return bytes; }

private:
    const size_t page = size_t(getpagesize()), whole;
    uint8_t* const start;
    uint8_t* const bytes;
};

TEST(ShrinkPixels, EachNewPixelHasTheMeanOfItsPlace)
{
    const std::pair<QSize, QSize> cases[] = { { { 300, 200 }, { 100, 200 } }, { { 300, 200 }, { 299, 67 } },
        { { 257, 131 }, { 40, 130 } }, { { 200, 7 }, { 31, 3 } }, { { 8, 200 }, { 1, 2 } }, { { 9, 1 }, { 9, 1 } } };
    for (const auto& [from, to] : cases) {
        // To the right it becomes bluer, and downwards greener.
        const GuardedBytes old(size_t(from.width() * from.height() * 4));
        for (int y = 0; y < from.height(); ++y) {
            for (int x = 0; x < from.width(); ++x) {
                uint8_t* pixel = old.Data() + (y * from.width() + x) * 4;
                pixel[0] = uint8_t(255 * (x + 0.5) / from.width());
                pixel[1] = uint8_t(255 * (y + 0.5) / from.height());
                pixel[2] = 255;
            }
        }
        std::vector<uint8_t> made(size_t(to.width() * to.height() * 4), 0);
        ShrinkPixels(old.Data(), from.width() * 4, from, made.data(), to.width() * 4, to);
        for (int y = 0; y < to.height(); ++y) {
            for (int x = 0; x < to.width(); ++x) {
                const uint8_t* pixel = &made[size_t((y * to.width() + x) * 4)];
                // At the edges there is nothing beyond that would even it out.
                const int across = x == 0 || x == to.width() - 1 ? 255 / to.width() / 2 + 2 : 2;
                const int down = y == 0 || y == to.height() - 1 ? 255 / to.height() / 2 + 2 : 2;
                ASSERT_NEAR(pixel[0], 255 * (x + 0.5) / to.width(), across) << from.width() << " " << x << " " << y;
                ASSERT_NEAR(pixel[1], 255 * (y + 0.5) / to.height(), down) << from.width() << " " << x << " " << y;
                ASSERT_EQ(pixel[2], 255);
                ASSERT_EQ(pixel[3], 255);
            }
        }
    }
}

} // namespace
