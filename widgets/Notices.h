// Notices beside the task bar. Each slides in, stays for a while and slides out; several stack. They never take the
// keys.
#pragma once

#include "widgets/Look.h"

#include <QFont>
#include <QImage>
#include <QPointer>

class QScreen;
class QWidget;

struct TNotice {
    QString Title = "title", Text = "text", URL;
    int TimeOut = 10;    // seconds; 0: until it is clicked
    int ScrollSpeed = 9; // pixels in 25 ms
    int Width = 148, Height = 121;

    QImage IconBitmap;
    int IconLeft = 8, IconTop = 8;
    QColor GradientColor1 = Look::Plate, GradientColor2 = Look::Well;
    Qt::Orientation GradientOrientation = Qt::Vertical;
    QImage BackgroundImage; // instead of the gradient
    enum TDrawMethod { ActualSize, Tiled, Stretched } BackgroundDrawMethod = ActualSize;
    std::optional<QFont> Font, HoverFont, TitleFont; // none: the system's; underlined; bold
    Qt::Alignment TextAlignment = Qt::AlignHCenter;
    Qt::CursorShape TextCursor = Qt::ArrowCursor;

    bool AllowScroll = true;
    bool AllowHyperlink = true; // the text is a link
    bool AutoOpenURL = true;    // in the browser
    std::function<void()> OnClick;
    std::function<void(const QString& url)> OnURLClick;
};

// Each notice takes what the fields say when it is shown.
class TNotices : public TNotice {
public:
    ~TNotices() { CloseAllPopUps(); }

    bool ShowPopUp(); // false: there is no room for it
    void CloseAllPopUps();

    bool CascadePopups = true;
    int PopupMarge = 2;
    int PopupStartX = 16, PopupStartY = 2; // from the corner of the work area
    QPointer<QScreen> DefaultMonitor;      // null: the first

private:
    std::vector<QPointer<QWidget>> stack; // from the task bar outwards; null: that place is free again
    Qt::Edge side = Qt::BottomEdge;       // of the task bar
};
