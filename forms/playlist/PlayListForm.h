// The playlist's window: a frame from the skin's picture, the albums, the rows and a slider. A skin's layout may cover
// and hide any of it.
#pragma once

#include "forms/playlist/PlayListBox.h"
#include "skin/window/SideWindow.h"

class TPlayListCommands;
class TSkinSlider;

class TPlayListForm : public TSideWindow {
public:
    static constexpr TKind Kind { "PlayListForm", "SkinImage", "PL", "PlayList.ini", "PlayList.Bmp", true };

    TPlayListForm(TPlayer& player, TPlayListCommands& commands);

    TPlayListBox& Rows() { return *rows; }
    void ShowAlbums();

private:
    struct TAlbumBox;

    void AddButtons();
    void ShowDefaultLayout() override;
    void SkinLoaded() override;
    void ActiveChanged() override;
    TMenuNode::TRows OwnRows() override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

    void PlaceControls();
    void TakeFont();
    void PaintFrame(TPixels& target, const QRect& clip) const;
    void UpdateSlider();
    void FollowSlider();

    TPlayListCommands& commands;
    TSkinPanel* listPanel;
    TSkinPanel* albumPanel;
    TAlbumBox* albumBox;
    TPlayListBox* rows;
    TSkinSlider* slider;
    std::vector<TSkinButton*> titleButtons;
};

// Four pixels of the frame's picture. The picture of a skin that was drawn larger has them further out.
TListColors ListColorsOf(const TPixels& frame);

// The albums as the tabs of a layout, which then switch between them.
void ShowAlbumTabs(TPlayer& player, TSkinLayout& layout, const TPixels& frame);
