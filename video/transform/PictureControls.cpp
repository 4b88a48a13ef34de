/*
 * Draws the title strip and the control panel from skin images and tells which element lies under
 * the mouse. A hit test records the element in its band, and NextFrame fades the band and builds
 * its picture if it was dropped. Pictures are dropped when the lit element, the size, the title or
 * the skin changes, and are otherwise reused from frame to frame. Opacity is handed on with each
 * piece and not painted in, so fading needs no redrawing.
 */
#include "video/transform/PictureControls.h"

#include "core/texts/SharedTexts.h"
#include "video/transform/OverlayText.h"

#include <QPainter>

namespace {

constexpr int stripCells = 6, panelCells = 7, panelRows = 12;
constexpr int panelButtons = 5;

} // namespace

QImage KeyedPicture(const QImage& picture, std::optional<QRgb> key)
{
    if (picture.isNull())
        return {};
    // Going through RGB32 makes every pixel opaque, so that comparing with the opaque key depends
    // on the colour alone.
    QImage keyed = picture.convertToFormat(QImage::Format_RGB32).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    // Without a key, the top left pixel tells which colour is hidden.
    const QRgb hidden = key.value_or(keyed.pixel(0, 0)) | 0xFF000000;
    for (int y = 0; y < keyed.height(); y++) {
        auto* row = reinterpret_cast<QRgb*>(keyed.scanLine(y));
        std::replace(row, row + keyed.width(), hidden, QRgb(0));
    }
    return keyed;
}

// ---- what they show -------------------------------------------------------------------------------

void TPictureControls::SetPictures(TControlPictures pictures)
{
    skin = std::move(pictures);
    for (QImage* mark : { &skin.TrBarTip, &skin.VolTip }) {
        // Marks that bring their own transparency keep it.
        if (!mark->hasAlphaChannel())
            *mark = KeyedPicture(*mark);
    }
    // Resets the whole bands, so both vanish until the mouse is over them again. A new size or
    // title drops only pictures and lets a fade go on.
    strip = panel = {};
}

void TPictureControls::SetSize(QSize newSize)
{
    if (std::exchange(size, newSize) != newSize)
        strip.Picture = panel.Picture = {};
}

void TPictureControls::SetTitle(const QString& newTitle)
{
    if (std::exchange(title, newTitle) != newTitle)
        strip.Picture = {};
}

QSize TPictureControls::StripCell() const { return { skin.TopNMenu.width() / stripCells, skin.TopNMenu.height() }; }

QSize TPictureControls::PanelCell() const
{
    // Without a skin image the cell is empty, and the hit tests then find nothing.
    return { skin.CtrlMenu.width() / panelCells, skin.CtrlMenu.height() / panelRows };
}

QRect TPictureControls::SeekBar() const
{
    const int cell = PanelCell().width();
    // Half a cell stays free at either end. With cells of 40 and a width of 800 the bar reaches
    // from 220 to 740. Its top counts from the panel's edge, not the picture's.
    const int left = panelButtons * cell + cell / 2, right = size.width() - cell - cell / 2;
    return { left, (PanelCell().height() - skin.TrackBar.height()) / 2, right - left, skin.TrackBar.height() };
}

// ---- the mouse ------------------------------------------------------------------------------------

int TPictureControls::TBand::Hover(int element)
{
    IsHovered = element != nothing;
    // When the mouse leaves, Lit keeps its element, so that the band fades out looking as it did.
    // Only a different element drops the picture.
    if (IsHovered && std::exchange(Lit, element) != element)
        Picture = {};
    return element;
}

int TPictureControls::HitTestTitleBar(QPoint point, bool isFullScreen)
{
    const auto [cell, height] = std::pair(StripCell().width(), StripCell().height());
    if (StripCell().isEmpty() || !QRect({}, size).contains(point) || point.y() > height)
        return strip.Hover(nothing);
    // With cells of 30, distances of 10, 40 and 70 from the right edge give elements 4, 3 and 2,
    // and 100 gives the bare strip. The left cell is tested first and wins in a narrow picture.
    const int fromRight = size.width() - point.x();
    const int element = point.x() <= cell ? 1
        : fromRight > 3 * cell            ? 0
        : fromRight >= 2 * cell           ? 2
        : fromRight >= cell               ? 3
                                          : 4;
    // The shift tells full screen apart; BuildTitleStripPicture takes it off again with a
    // remainder.
    return strip.Hover(element + (isFullScreen ? stripElements : 0));
}

int TPictureControls::HitTestControlPanel(QPoint point)
{
    const auto [cell, height] = std::pair(PanelCell().width(), PanelCell().height());
    if (PanelCell().isEmpty() || !QRect({}, size).contains(point) || point.y() < size.height() - height)
        return panel.Hover(nothing);
    if (point.x() >= size.width() - cell)
        return panel.Hover(volumeBar);
    if (point.x() > panelButtons * cell)
        return panel.Hover(seekBar);
    const bool isUpper = point.y() < size.height() - height / 2;
    // Buttons count from 1 in the upper half and from volumeBar + 1 in the lower. A point exactly
    // at the end of the fifth cell would count as a sixth, so it is held to the last one.
    return panel.Hover(std::min(point.x() / cell, panelButtons - 1) + (isUpper ? 1 : volumeBar + 1));
}

Time TPictureControls::PositionAt(QPoint point) const
{
    const QRect bar = SeekBar();
    // Only the column matters. Points beyond either end give the start or the end of the film, and
    // a bar without width doesn't divide by zero.
    const double share = double(point.x() - bar.left()) / std::max(bar.width(), 1);
    return Time(std::clamp(share, 0.0, 1.0) * double(Status.Duration));
}

int TPictureControls::VolumeAt(QPoint point) const
{
    const int height = PanelCell().height();
    // The scale starts 5 pixels below the panel's top and ends 10 above its bottom. In a panel 75
    // high, 35 pixels down gives 100 - 30 * 100 / 60 = 50.
    const int below = std::clamp(point.y() - (size.height() - height) - 5, 0, std::max(height, 0));
    return std::max(100 - below * 100 / std::max(height - 15, 1), 0);
}

// ---- drawing --------------------------------------------------------------------------------------

bool TPictureControls::TBand::Fade(int fullOpacity)
{
    if (Lit == nothing)
        return false;
    const int step = std::max(fullOpacity / 4, 1);
    // A quarter of the full opacity per frame. Leaving at 200, a band goes through 150, 100, 50
    // and 0, and the next step resets it. The upper limit also pulls it down at once if the full
    // opacity has been lowered.
    Opacity = std::min(Opacity + (IsHovered ? step : -step), fullOpacity);
    IsFull = Opacity == fullOpacity;
    if (Opacity < 0)
        *this = {};
    return Lit != nothing;
}

QImage TPictureControls::BuildTitleStripPicture(int element) const
{
    const auto [cell, height] = std::pair(StripCell().width(), StripCell().height());
    const int lit = element % stripElements;
    const auto cellOf = [&](int number, bool isLit) {
        // Lit cells come from the second image only if both have the same size, as one cell grid
        // serves both.
        const QImage& from = isLit && skin.TopSMenu.size() == skin.TopNMenu.size() ? skin.TopSMenu : skin.TopNMenu;
        return from.copy(number * cell, 0, cell, height);
    };
    QImage picture(size.width(), height, QImage::Format_RGB32);
    QPainter painter(&picture);
    // As a brush, the cell repeats across the whole strip; the buttons are painted over it.
    painter.fillRect(picture.rect(), QBrush(cellOf(5, lit == 0)));
    painter.drawImage(0, 0, KeyedPicture(cellOf(0, lit == 1)));
    for (int button = 0; button < 3; button++) {
        // Cell 4 replaces the middle button's picture in full screen.
        const int number = button == 1 && element >= stripElements ? 4 : button + 1;
        painter.drawImage(size.width() - (3 - button) * cell, 0, KeyedPicture(cellOf(number, lit == button + 2)));
    }
    // The title takes the inverse of the ground's colour, sampled just right of the first cell.
    // The limits keep the sample inside small pictures.
    const QRgb ground = picture.pixel(std::min(cell + 15, size.width() - 1), std::min(5, height - 1));
    painter.setPen(QColor(~ground & RGB_MASK));
    painter.setFont(OverlayFont(Texts::DefaultMessageFontName, 9, true));
    painter.drawText(QRect(cell, 0, size.width() - 4 * cell, height), Qt::AlignCenter | Qt::TextSingleLine,
        title.isEmpty() ? QStringLiteral("The Vantorel") : title);
    return picture;
}

QImage TPictureControls::BuildControlPanelPicture(int element) const
{
    const auto [cell, height] = std::pair(PanelCell().width(), PanelCell().height());
    // Each element has its own row in the skin, with that element lit. A row holds five buttons,
    // one cell to be stretched under the seek bar, and the volume cell.
    const int top = element * height, middle = panelButtons * cell, right = size.width() - cell;
    QImage picture(size.width(), height, QImage::Format_RGB32);
    picture.fill(Qt::black);
    QPainter painter(&picture);
    painter.drawImage(0, 0, skin.CtrlMenu, 0, top, middle, height);
    // In a narrow picture no room is left between the buttons and the volume cell.
    if (right > middle)
        painter.drawImage(QRect(middle, 0, right - middle, height), skin.CtrlMenu.copy(middle, top, cell, height));
    if (!SeekBar().isEmpty())
        painter.drawImage(SeekBar(), skin.TrackBar);
    painter.drawImage(right, 0, skin.CtrlMenu, middle + cell, top, cell, height);
    return picture;
}

void TPictureControls::AddMarks(TCaptionPicture& pieces) const
{
    const int height = PanelCell().height(), top = size.height() - height;
    // A film of unknown length has no position mark, and the division below needs a duration above
    // zero.
    if (const QRect bar = SeekBar(); Status.Duration > 0 && bar.width() > 0) {
        const double share = std::clamp(double(Status.Position) / double(Status.Duration), 0.0, 1.0);
        const QPoint middle(bar.left() + int(share * bar.width()), top + bar.top() + 2);
        const QPoint corner = middle - QPoint(skin.TrBarTip.width() / 2, skin.TrBarTip.height() / 2);
        pieces.push_back({ skin.TrBarTip, corner, panel.Opacity });
    }
    if (panel.Lit == volumeBar) {
        // A tenth of the height stays free above and two tenths below. In a panel 60 high the mark
        // lies at 6 for volume 100, at 27 for 50 and at 48 for 0.
        const int y = top + height / 10 + (height - 3 * (height / 10)) * (100 - Status.Volume) / 100;
        pieces.push_back({ skin.VolTip, { size.width() - skin.VolTip.width(), y }, panel.Opacity });
    }
}

TCaptionPicture TPictureControls::NextFrame(int fullOpacity)
{
    TCaptionPicture pieces;
    if (strip.Fade(fullOpacity)) {
        if (strip.Picture.isNull())
            strip.Picture = BuildTitleStripPicture(strip.Lit);
        pieces.push_back({ strip.Picture, {}, strip.Opacity });
    }
    if (panel.Fade(fullOpacity)) {
        if (panel.Picture.isNull())
            panel.Picture = BuildControlPanelPicture(panel.Lit);
        // Pieces lie on even rows: rather one row over the edge than one row short of it.
        pieces.push_back({ panel.Picture, { 0, size.height() - panel.Picture.height() + 1 }, panel.Opacity });
        // Added after the panel so that the marks lie on it, and as separate pieces, so that a
        // moving position doesn't rebuild the panel.
        AddMarks(pieces);
    }
    return pieces;
}
