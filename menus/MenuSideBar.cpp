#include "menus/MenuSideBar.h"

#include "filterbase/pictures/Pixels.h"
#include "skin/package/SkinPackage.h"
#include "widgets/controls/CustomPaintControl.h"

#include <QMenu>

namespace {

// The picture stands at the bottom; above it its first pixel goes on.
class TSideBar : public TCustomPaintControl {
public:
    TSideBar(QMenu& menu, const QImage& picture)
        : TCustomPaintControl(&menu)
    {
        OnPaint = [this, picture](QPainter& painter) {
            painter.fillRect(rect(), picture.pixelColor(0, 0));
            painter.drawImage(0, height() - picture.height(), picture);
        };
        resize(picture.size());
        setAttribute(Qt::WA_TransparentForMouseEvents);
        menu.setContentsMargins(picture.width(), 0, 0, 0);
    }

private:
    void showEvent(QShowEvent*) override { resize(width(), parentWidget()->height()); }
};

} // namespace

void AddSideBar(QMenu& menu, TSkinPackage& skin, const char* fileName)
{
    constexpr int widest = 200;
    TPixels picture;
    skin.LoadDIB(fileName, picture, TSkinPackage::Optional);
    if (const QImage image = picture.Image(); !image.isNull() && image.width() <= widest)
        new TSideBar(menu, image.convertToFormat(QImage::Format_RGB32).copy()); // the menu owns it
}
