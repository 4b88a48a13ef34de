#include "video/source/SlideShow.h"
#include "tests/Media.h"
#include "video/VideoOptions.h"
#include "video/source/PictureFiles.h"

#include <QFile>

#include <cmath>
#include <thread>

#include <sys/resource.h>

namespace {

constexpr QSize size(200, 100);

TPixels Plain(QRgb color)
{
    TPixels picture(size.width(), size.height());
    picture.FillRectColor(0, 0, size.width(), size.height(), color);
    return picture;
}

QString Photo(const QString& name, const QString& color, const QString& more = "-frames 1")
{
    return Media("slides/" + name, "-f lavfi -i color=" + color + ":s=40x20:d=1 " + more);
}

TEST(SlideShow, EachTransitionComesFromItsSide)
{
    // Halfway, which of the left, middle and right places of three rows show the new picture.
    const std::pair<int, std::string> cases[] = { { 2, "....#...." }, { 3, ".##.##.##" }, { 4, ".##.##.##" },
        { 5, "######..." }, { 6, "...######" }, { 7, "##.##...." }, { 8, "...##.##." }, { 9, ".##.##..." },
        { 10, "....##.##" } };
    const TPixels next = Plain(qRgb(255, 255, 255));
    for (const auto& [effect, expected] : cases) {
        TPixels frame = Plain(qRgb(0, 0, 0));
        TTransition transition;
        transition.Begin(frame, effect);
        for (int i = 0; i < 12; i++)
            transition.Draw(frame, next, 10);
        std::string seen;
        for (int i = 0; i < 9; i++)
            seen += qRed(frame.GetPixel(10 + 90 * (i % 3), 5 + 45 * (i / 3))) ? '#' : '.';
        EXPECT_EQ(seen, expected) << effect;
        for (int i = 0; i < 9; i++)
            transition.Draw(frame, next, 10);
        EXPECT_TRUE(!transition.IsRunning() && frame.Image() == next.Image()) << effect;
    }

    TPixels frame = Plain(qRgb(0, 0, 0));
    TTransition fade;
    fade.Begin(frame, TTransition::CrossFade);
    int frames = 0;
    for (; fade.IsRunning(); frames++) {
        fade.Draw(frame, next, 1);
        EXPECT_NEAR(qRed(frame.GetPixel(0, 0)), frames, 1);
    }
    EXPECT_EQ(frames, 256);
}

TEST(SlideShow, CountsFromTheShownPictureAndPassesOverBadOnes)
{
    Photo("a.bmp", "red");
    const QString opened = Photo("b.jpeg", "lime");
    Photo("c.gif", "white", "-frames 3"); // a film
    Shell("cd " + Folder() + "/slides && head -c 40 b.jpeg >d.jpg && touch e.txt");
    Photo("f.GIF", "blue");
    Photo("g.png", "yellow");
    Shell("cd " + Folder()
        + "/slides && cp a.bmp h.bmp && printf '\\0\\170\\0\\0\\0\\170\\0\\0' | dd of=h.bmp bs=1 seek=18 conv=notrunc");

    TVideoOptions options;
    options.SVRandomSelect.Use(false);
    options.SVSelectEffect.Use(TTransition::None);
    SetTestTime(second);
    TSlideShow show(options, CollectPictures(Folder() + "/slides"));
    show.StartAt(opened, false, size);
    const auto after = [&](int steps, int seconds = 0) {
        SetTestTime(MachineTime() + seconds * second);
        TPixels frame = Plain(0);
        show.Interrupted();
        show.Prepare(size, steps, {});
        EXPECT_TRUE(show.Draw(frame, {}));
        const QRgb seen = frame.GetPixel(100, 50);
        return std::string(qRed(seen) > 128 ? "r" : "") + (qGreen(seen) > 128 ? "g" : "")
            + (qBlue(seen) > 128 ? "b" : "");
    };
    EXPECT_EQ(after(0, 4), "g");
    EXPECT_EQ(after(-1), "r");
    EXPECT_EQ(after(-1), "rg");
    EXPECT_EQ(after(1), "r");
    EXPECT_EQ(after(0, 6), "g");
    EXPECT_EQ(after(0, 6), "b");
    EXPECT_EQ(after(-1), "g");
    EndTestTime();
}

TEST(SlideShow, RandomOrderShowsEachOnceInARound)
{
    QStringList photos;
    for (const char* name : { "a", "b", "c", "d", "e" })
        photos += Media("round/" + QString(name) + ".png", "-f lavfi -i color=red:s=40x20 -frames 1");
    TVideoOptions options;
    SetTestTime(second);
    TSlideShow show(options, photos);
    show.StartAt(photos[2], false, size);
    for (int round = 0; round < 4; round++) {
        QSet<QString> seen;
        for (qsizetype i = 0; i < photos.size(); i++) {
            seen += show.ShownFile();
            SetTestTime(MachineTime() + 6 * second);
            show.Prepare(size, 0, {});
        }
        EXPECT_EQ(seen.size(), photos.size());
    }
    EndTestTime();
}

TEST(SlideShow, WhatIsGivenUpIsntReadAndIsntDamaged)
{
    const QString photo = Photo("a.bmp", "red");
    std::stop_source ends;
    ends.request_stop();
    TVideoOptions options;
    TSlideShow show(options, { photo, Photo("b.jpeg", "lime") }, false, ends.get_token());
    show.StartAt(photo, false, size);
    EXPECT_TRUE(show.ShownFile().isEmpty());
    EXPECT_FALSE(show.IsEmpty());
}

TEST(SlideShow, LargePhotosThatAreGivenUpDontFillTheMemory)
{
    const QString photo = Media("slides/usual.jpg", "-f lavfi -i color=red:s=8160x6120 -frames 1"); // takes 200 MB
    std::vector<std::jthread> readers;
    for (int i = 0; i < 12; i++) {
        readers.emplace_back([&](const std::stop_token& unwanted) { LoadPicture(photo, {}, false, unwanted); });
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        readers.back().request_stop();
    }
    readers.clear();
    rusage used {};
    getrusage(RUSAGE_SELF, &used);
    EXPECT_LT(used.ru_maxrss, 800'000); // KB
}

TEST(SlideShow, APhotoStandsAsItsFileSays)
{
    const QString name = Media("turned/a.jpg", "-f lavfi -i color=red:s=32x32,pad=64:32:color=blue -frames 1");
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QByteArray lying = file.readAll();
    for (const char turn : { 6, 8 }) { // to the right, to the left
        QByteArray exif("\xFF\xE1\0\x22"
                        "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0",
            36);
        exif[29] = turn;
        file.seek(0);
        file.write(QByteArray(lying).insert(2, exif));
        file.flush();
        const TPixels picture = LoadPicture(name, {}, false);
        ASSERT_EQ(picture.Image().size(), QSize(32, 64));
        EXPECT_GT(qRed(picture.GetPixel(16, turn == 6 ? 8 : 56)), 200);
        EXPECT_GT(qBlue(picture.GetPixel(16, turn == 6 ? 56 : 8)), 200);
    }
}

TEST(SlideShow, APhotoOf50MegapixelsKeepsItsSizeAndOneOf80ComesSmaller)
{
    const QString usual = Media("slides/usual.jpg", "-f lavfi -i color=red:s=8160x6120 -frames 1");
    EXPECT_EQ(LoadPicture(usual, {}, false).Image().size(), QSize(8160, 6120));
    const QString large = Media("slides/large.jpg", "-f lavfi -i color=red:s=10240x7680 -frames 1");
    const QSize read = LoadPicture(large, {}, false).Image().size();
    EXPECT_GT(read.width(), 3840);
    EXPECT_NEAR(double(read.width()) / read.height(), 4.0 / 3, 0.01);
}

TEST(SlideShow, APictureIsFittedAsFfmpegFitsIt)
{
    const std::pair<QString, QString> cases[] = {
        { Media("fit/wide.jpg", "-f lavfi -i mandelbrot=s=1920x1080 -q 2 -frames 1"), "1024:576" },
        { Media("fit/small.png", "-f lavfi -i mandelbrot=s=300x400 -frames 1"), "576:768" },
    };
    for (const auto& [name, fitted] : cases) {
        const QByteArray expected = Shell("ffmpeg -v error -i " + name + " -vf format=rgb24,scale=" + fitted
            + ",pad=1024:768:-1:-1 -pix_fmt bgra -f rawvideo -");
        const TPixels picture = LoadPicture(name, { 1024, 768 }, false);
        ASSERT_EQ(expected.size(), picture.Width() * picture.Height() * 4);
        double sum = 0;
        for (qsizetype i = 0; i < expected.size(); i++)
            sum += std::pow(uint8_t(expected[i]) - reinterpret_cast<const uint8_t*>(picture.Bits())[i], 2);
        EXPECT_GT(10 * std::log10(255.0 * 255 * 3 * 1024 * 768 / sum), 30) << name.toStdString();
    }
}

} // namespace
