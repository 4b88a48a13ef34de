#include "video/presenters/PresentingRenderer.h"
#include "video/presenters/Presenters.h"

#include <gtest/gtest.h>

// A song's cover may be that small. All of the text would be wider than a picture can be.
TEST(PresentingRenderer, ScalesOnlyWhatIsSeenOfATextOverASinglePixel)
{
    TPresentingRenderer renderer(CLSID_VideoRenderer, std::make_shared<TPlainPresenter>());
    const auto screen = std::make_shared<Screen>(nullptr, QSize(320, 240));
    renderer.SetScreen(screen);
    QImage text(300'000, 2, QImage::Format_ARGB32_Premultiplied);
    text.fill(Qt::yellow);
    renderer.LayTexts({ { text, { 0, 0 } } }, { 1, 1 }, true);
    EXPECT_EQ(screen->Grab().pixelColor(160, 120), Qt::yellow);
}
