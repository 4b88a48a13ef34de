#include "forms/controlbox/ControlBoxForm.h"

#include "core/CommandNames.h"
#include "forms/controlbox/ControlBoxOptions.h"
#include "skin/LevelKinds.h"
#include "skin/SkinActions.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinImage.h"
#include "skin/controls/SkinLabel.h"
#include "skin/controls/SkinSlider.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinFont.h"
#include "skin/package/SkinPackage.h"
#include "widgets/Look.h"
#include "widgets/ProgramIcon.h"

#include <QKeyEvent>

namespace {

constexpr TSideWindow::TKind controlBox { "ControlBoxForm", "CtrlBox", "CB", "ControlBox.ini", "CtrlBox.Bmp", false };
constexpr QSize plainSize(422, 209);
constexpr int slidersTop = 48, slidersHeight = 124, captionsTop = slidersTop + slidersHeight + 6;

bool HasControls(const TSkinLayout& layout)
{
    return !layout.Panels.empty() || !layout.Buttons.empty() || !layout.Sliders.empty() || !layout.TrackBars.empty();
}

} // namespace

TControlBoxForm::TControlBoxForm(TPlayer& player)
    : TSideWindow(player, controlBox, player.Options<TControlBoxOptions>().CBAlphaValue)
    , CB_MenuButton(AddButton(Area, "CB_MenuButton", u"ControlBoxMenuButtonCmd", {}))
    , CB_CloseButton(AddButton(Area, "CB_CloseButton", u"ControlBoxCloseButtonCmd", {}))
{
    setWindowTitle(ProgramName);
    Area.OnPaint = [this](TPixels& target, const QRect& clip) {
        target.FillRectColor(clip.x(), clip.y(), clip.width(), clip.height(), Look::House);
        DrawPixels(clip, target, 0, 0, Background.Width(), Background.Height(), Background, 0, 0, TDrawMode::Opaque);
    };
    AddEqualizer();
    setFocusPolicy(Qt::ClickFocus);
    LoadSkin();
    RestorePlace(size());
}

// Until somebody chooses a slider all keys are the player's.
void TControlBoxForm::showEvent(QShowEvent*) { setFocus(); }

// ---- the plain equaliser --------------------------------------------------------------------------

void TControlBoxForm::AddEqualizer()
{
    equalizerButton = &AddButton(Area, "Power", u"AudioUseEqulizerCmd", { 92, 2, 40, 40 });
    equalizerButton->GroupIndex = 1;
    equalizerButton->AllowAllUp = true;
    equalizerButton->DownOffset = {};
    equalizerButton->Hint = "이퀄라이저 사용";
    equalizerButton->SetShownHint(player.Skin->HintFor(equalizerButton->Tag, equalizerButton->Hint));

    loudspeaker = new TSkinImage(Area);
    loudspeaker->setObjectName("MarkAmp");
    loudspeaker->Place = { 12, captionsTop - 2, 24, 24 };
    loudspeaker->Transparent = TDrawMode::AlphaOrColorKey;
    plain = { equalizerButton, loudspeaker };

    AddSlider("TrackBarVolume", 24, {});
    AddSlider("TrackBarPreAmp", 62, "Amp");
    for (int band = 0; const char* name : { "80", "170", "310", "600", "1K", "3K", "6K", "12K", "14K", "16K" }) {
        AddSlider("TrackBarEQ" + QString::number(band + 1), 112 + 32 * band, name);
        band++;
    }
}

void TControlBoxForm::AddSlider(const QString& kind, int middle, const QString& caption)
{
    auto* slider = sliders.emplace_back(new TSkinSlider(Area));
    slider->setObjectName(kind);
    slider->Tag = TrackBarKindByName(kind);
    slider->TrackBarStyle = slider->VertSlider = true;
    slider->Transparent = TDrawMode::AlphaOrColorKey;
    slider->Place = { middle - 4, slidersTop, 16, slidersHeight };
    slider->SetRange(LevelRange(slider->Tag).Min, LevelRange(slider->Tag).Max);
    player.Skin->Actions().ConnectTrackBar(*slider);
    plain.push_back(slider);
    if (caption.isEmpty())
        return;

    auto* label = new TSkinLabel(Area);
    label->Place = { middle - 16, captionsTop, 32, 20 };
    label->Alignment = Qt::AlignHCenter;
    label->Color = Look::Quiet;
    label->OutlineColor = Look::House; // the skin's picture may have any colour
    label->setFont(SkinFont({}, 8, false));
    label->SetCaption(caption);
    plain.push_back(label);
}

// What the skin has no picture for comes from the built-in one.
void TControlBoxForm::DressPlainControls()
{
    const auto load = [&package = player.Skin->Package()](const QString& name, TPixels& picture) {
        package.LoadDIB(name, picture, TSkinPackage::Optional);
    };
    if (CB_MenuButton.Image.Height() <= 1)
        load("Menu.bmp", CB_MenuButton.Image);
    if (CB_CloseButton.Image.Height() <= 1)
        load("Close.bmp", CB_CloseButton.Image);
    load(loudspeaker->FileName(), loudspeaker->Picture);
    for (TSkinSlider* slider : sliders) {
        load("BandLine.bmp", slider->BarImage);
        load("BandLit.bmp", slider->Bar2Image);
        load("BandLamp.bmp", slider->ThumbImage);
    }
}

void TControlBoxForm::RefreshEqualizerSliders()
{
    if (equalizerButton->isHidden())
        return;
    const ISkinPlayer& levels = player.Skin->Player();
    equalizerButton->SetDown(levels.QueryCommand(equalizerButton->Tag).IsOn.value_or(false));
    for (TSkinSlider* slider : sliders) {
        slider->SetPosition(levels.Level(slider->Tag).value_or(0));
        slider->setToolTip(LevelHint(slider->Tag, slider->Position()));
    }
}

// ---- the skin -------------------------------------------------------------------------------------

void TControlBoxForm::ShowDefaultLayout()
{
    setFixedSize(plainSize);
    for (TBaseSkinControl* control : plain)
        control->hide();
}

void TControlBoxForm::SkinLoaded()
{
    const TSkinInfo& info = Layout().Info;
    setFixedSize(info.SkinWidth > 0 ? info.SkinWidth : plainSize.width(),
        info.SkinHeight > 0 ? info.SkinHeight : plainSize.height());
    if (!HasControls(Layout())) {
        DressPlainControls();
        for (TBaseSkinControl* control : plain)
            control->show();
        RefreshEqualizerSliders();
    }
    GiveKeys();
    PlaceTitleButtons();
}

// The seek bar leaves them to the player, whose arrows do more.
void TControlBoxForm::GiveKeys()
{
    for (const auto* list : { &sliders, &Layout().Sliders, &Layout().TrackBars }) {
        for (TSkinSlider* slider : *list) {
            if (slider->Tag != SeekLevel && slider->Tag != SeekTrackBar)
                slider->setFocusPolicy(Qt::StrongFocus);
        }
    }
}

void TControlBoxForm::PlaceTitleButtons()
{
    constexpr int frames = 4, gap = 2;
    for (TSkinButton* button : { &CB_MenuButton, &CB_CloseButton }) {
        const int width = std::max(button->Image.Width() / frames, 1);
        const int left = button == &CB_MenuButton ? gap : -gap - width;
        button->Place = { left, gap, width, std::max(button->Image.Height(), 1) };
    }
}

void TControlBoxForm::ActiveChanged()
{
    for (TSkinButton* button : { &CB_MenuButton, &CB_CloseButton })
        button->SetWindowActive(IsActive() || !Layout().Info.UseInactiveMode);
}

// Ctrl+Tab turns the pages, as in every window that has some.
void TControlBoxForm::keyPressEvent(QKeyEvent* event)
{
    const bool isBack = event->key() == Qt::Key_Backtab;
    std::vector<TSkinButton*> pages;
    std::ranges::copy_if(Layout().Buttons, std::back_inserter(pages), &TSkinButton::GroupPanel);
    if (!event->modifiers().testFlag(Qt::ControlModifier) || (event->key() != Qt::Key_Tab && !isBack) || pages.empty())
        return TSideWindow::keyPressEvent(event);
    const size_t open = size_t(std::ranges::find_if(pages, &TSkinButton::IsDown) - pages.begin());
    pages[(open + (isBack ? pages.size() - 1 : 1)) % pages.size()]->Click();
    setFocus(); // no longer a slider's of the page before
}

void TControlBoxForm::contextMenuEvent(QContextMenuEvent*) { PopupSystemMenu(nullptr); }
