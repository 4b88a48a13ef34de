// The everyday levels in a small window of their own. What stands in it is up to the skin's layout. Where that brings
// no controls, it is a plain equaliser on the skin's picture.
#pragma once

#include "skin/window/SideWindow.h"

class TBaseSkinControl;
class TSkinImage;
class TSkinSlider;

class TControlBoxForm : public TSideWindow {
public:
    explicit TControlBoxForm(TPlayer& player);

    void RefreshEqualizerSliders(); // the plain ones; the skin keeps those of a layout up to date

private:
    void ShowDefaultLayout() override;
    void SkinLoaded() override;
    void ActiveChanged() override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

    void AddEqualizer();
    void AddSlider(const QString& kind, int middle, const QString& caption);
    void DressPlainControls();
    void GiveKeys();
    void PlaceTitleButtons();

    TSkinButton& CB_MenuButton;
    TSkinButton& CB_CloseButton;

    // The plain equaliser.
    std::vector<TBaseSkinControl*> plain;
    TSkinButton* equalizerButton = nullptr;
    std::vector<TSkinSlider*> sliders;
    TSkinImage* loudspeaker = nullptr;
};
