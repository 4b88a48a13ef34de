#include "Tools.h"

#include "audio/visual/SoundFeed.h"
#include "skin/controls/SkinAudioVisual.h"

#include <QBuffer>
#include <QElapsedTimer>

#include <cmath>

TEST_F(SkinTest, AToneOnTheLeftShowsInTheLeftMeterOnly)
{
    QImage frames(10, 20, QImage::Format_RGB32); // at rest blue, else red
    frames.fill(Qt::red);
    QPainter(&frames).fillRect(0, 0, 10, 2, Qt::blue);
    QBuffer picture;
    frames.save(&picture, "BMP");
    WriteSkinFile("Meters", "meter.bmp", picture.data());
    WriteSkinFile("Meters", "Skin.ini",
        "[Top]\nType=PANEL\nAlign=TOP\nHeight=30\n"
        "[Meter]\nType=AUDIOVISUAL\nParent=Top\nLeft=0\nTop=0\nWidth=20\nHeight=10\nTransparent=0\nVisType=8\n"
        "ImageCount=10\nImage1=meter.bmp\nImage2=meter.bmp\n");
    Host->Start(false);
    Host->SelectSkin("*Meters");
    Window.show();
    Player.Item.IsRunning = true;
    Host->UpdateStates();

    std::vector<float> samples(2 * 1024);
    for (size_t i = 0; i < samples.size(); i += 2)
        samples[i] = float(std::sin(double(i) / 4));
    TPixels seen(20, 10);
    QElapsedTimer waited;
    for (waited.start(); seen.GetPixel(5, 1) == 0 && !waited.hasExpired(10'000);) {
        Host->SoundFeed().Heard().Put({ { 44100, 2, br32BitFloat }, std::as_bytes(std::span(samples)) });
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        Host->Layout().Visuals.at(0)->PaintTo(seen, { 0, 0, 20, 10 });
    }
    EXPECT_EQ(QColor(seen.GetPixel(5, 1)), Qt::red);
    EXPECT_EQ(QColor(seen.GetPixel(15, 1)), Qt::blue);
}
