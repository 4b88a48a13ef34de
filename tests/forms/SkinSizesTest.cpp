#include "forms/playlist/PlayListForm.h"
#include "platform/text/Files.h"
#include "plugins/windows/PlugInFrame.h"
#include "skin/package/ColorTheme.h"
#include "skin/package/SkinPackage.h"

#include <QPainter>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// On a window, whose close box lies at the upper right.
bool HasCloseMark(const QImage& picture)
{
    TPlugInFrame frame;
    frame.TakePicture(picture);
    QImage window(400, 300, QImage::Format_RGB32);
    QPainter painter(&window);
    frame.Paint(painter, window.size(), {});
    for (int x = 0; x < window.width(); x++) {
        for (int y = 0; y < window.height(); y++) {
            if (frame.IsCloseBox({ x, y }, window.size()) && window.pixel(x, y) != window.pixel(0, 0))
                return true;
        }
    }
    return false;
}

TEST(SkinSizes, ListsAndFramesAreRightInEachShippedSkin)
{
    const QTemporaryDir home;
    QFile::link(TEST_FILES "/../../data/shipped", home.filePath("data"));
    SetFoldersForTests(home.path() + '/', home.path() + "/user/");
    const TColorTheme theme;
    TSkinPackage package(theme);
    const auto load = [&](const char* name) {
        TPixels picture;
        package.LoadDIB(name, picture);
        return picture;
    };
    const TListColors usual = ListColorsOf(load("PlayList.Bmp"));
    EXPECT_NE(usual.Text, usual.Back);

    const QStringList skins = package.List();
    EXPECT_GT(skins.size(), 1);
    for (const QString& skin : skins) {
        package.Select(skin);
        const TListColors colors = ListColorsOf(load("PlayList.Bmp"));
        const auto parts = [](const TListColors& each) {
            return std::array { each.Back, each.SelBack, each.Text, each.SelText };
        };
        EXPECT_EQ(parts(colors), parts(usual)) << skin.toStdString();
        EXPECT_TRUE(HasCloseMark(load("GEN.BMP").Image())) << skin.toStdString();
    }
}

} // namespace
