#include "forms/tools/CopiedAddressesForm.h"

#include <QMimeData>

#include <gtest/gtest.h>

TEST(CopiedAddressesForm, FindsAddressesInTextAndLinksButNoFiles)
{
    QMimeData copied;
    copied.setText("See http://host/a.mp3, (rtsp://camera/1) or file:///etc/passwd. Again: http://host/a.mp3");
    copied.setHtml(R"(<a href="https://host/b?x=1&amp;y=2">b</a> <video src='/relative.mp4'>)");
    EXPECT_EQ(AddressesIn(copied), QStringList({ "http://host/a.mp3", "rtsp://camera/1", "https://host/b?x=1&y=2" }));
}
