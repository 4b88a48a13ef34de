/*
 * Turns the sections of a skin's layout file into controls, one section per call of Build, and
 * enters each control in the layout's lists. Build looks up the section's type in a table and
 * calls the matching method, which reads its keys through Text, Integer and their relatives; these
 * look at the current section, so that has to be set first. Panels are found by name among those
 * already made, so a panel's section has to come before the sections that name it. Two budgets,
 * for pixels and for work, run through all sections of one builder and are never refilled; once
 * either is below zero, nothing more is built.
 */
#include "skin/layout/SkinLayoutBuilder.h"

#include "core/Colors.h"
#include "core/CommandNames.h"
#include "platform/text/CodePage.h"
#include "skin/LevelKinds.h"
#include "skin/SkinActions.h"
#include "skin/SkinCommands.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/StatusDisplay.h"
#include "skin/controls/FlashMovie.h"
#include "skin/controls/SkinAudioVisual.h"
#include "skin/controls/SkinButton.h"
#include "skin/controls/SkinLabel.h"
#include "skin/controls/SkinPicLabel.h"
#include "skin/controls/SkinSlider.h"
#include "skin/controls/SkinSplitter.h"
#include "skin/controls/SkinStatic.h"
#include "skin/controls/SkinTabControl.h"
#include "skin/controls/SkinWebControl.h"
#include "skin/package/SkinCursor.h"
#include "skin/package/SkinFont.h"

// ---------------------------------------------------------------- keys

bool TSkinLayoutBuilder::Has(const char* key) const
{
    return layout.file.ValueExists(section, QString::fromLatin1(key));
}

QString TSkinLayoutBuilder::Text(const char* key, const QString& standard) const
{
    return Shortened(layout.file.ReadString(section, QString::fromLatin1(key), standard).trimmed());
}

// Reads the text itself first, since a number may start with "$": "$1F" gives 31 and "12" gives
// 12. The hexadecimal part is parsed as unsigned, so eight digits fit as well and "$FFFFFFFF"
// becomes -1. Whatever is no number in this way, such as a missing key or a lone "$", is left to
// the file's own ReadInteger along with the standard.
int TSkinLayoutBuilder::Integer(const char* key, int standard) const
{
    const QString text = Text(key);
    bool isNumber;
    const int number = text.startsWith('$') ? int(text.mid(1).toUInt(&isNumber, 16)) : text.toInt(&isNumber);
    return isNumber ? number : layout.file.ReadInteger(section, QString::fromLatin1(key), standard);
}

// Limits sizes and offsets in both directions, the standard included: 100000 becomes 4096 and
// -5000 becomes -4096. Values that go through Integer instead have no such limit.
int TSkinLayoutBuilder::Pixels(const char* key, int standard) const
{
    constexpr int most = 4096; // a panel's pixels are held in memory
    return std::clamp(Integer(key, standard), -most, most);
}

// The standard counts only when the key is missing. A key that is there is read with 0 to fall
// back on, not with the standard color.
QColor TSkinLayoutBuilder::Color(const char* key, QColor standard) const
{
    return Has(key) ? ColorOfSetting(Integer(key)) : standard;
}

// The layout keeps the address of the picture beside its file name, so the picture has to be a
// member of something that stays where it is as long as the layout uses the list. A local variable
// or an element of a growing vector won't do.
void TSkinLayoutBuilder::Picture(const char* key, TPixels& picture, bool isOptional)
{
    const QString fileName = Text(key);
    layout.host.Package().LoadDIB(fileName, picture, isOptional ? TSkinPackage::Optional : TSkinPackage::Wanted);
    CountPixels(picture);
    if (!picture.IsEmpty())
        layout.pictures.emplace_back(fileName, &picture);
}

// Takes the picture's area from the budget and empties the picture that overdraws it. The counter
// stays below zero, so each later picture is emptied too. One factor is widened before
// multiplying, or a large area would overflow an int.
void TSkinLayoutBuilder::CountPixels(TPixels& picture)
{
    pixelsLeft -= int64_t(picture.Width()) * picture.Height();
    if (pixelsLeft < 0)
        picture.Clear();
}

TSkinPlace TSkinLayoutBuilder::Place() const
{
    return { Pixels("Left"), Pixels("Top"), Pixels("Width", 100), Pixels("Height", 30), Boolean("HoriCenter"),
        Boolean("VertCenter"), Pixels("HoriOffset"), Pixels("VertOffset") };
}

// ---------------------------------------------------------------- what all controls share

TSkinPanel* TSkinLayoutBuilder::FindPanel(const QString& name) const
{
    // Case doesn't matter, and of two panels with the same name the one built first is found. An
    // empty name finds nothing, even if a panel has no name.
    for (TSkinPanel* panel : layout.Panels)
        if (!name.isEmpty() && panel->objectName().compare(name, Qt::CaseInsensitive) == 0)
            return panel;
    return nullptr;
}

// A missing or unknown parent isn't an error: the control then lands on the layout's own area.
// That also happens when the parent's section comes later in the file.
TSkinPanel& TSkinLayoutBuilder::ParentPanel() const
{
    TSkinPanel* panel = FindPanel(Text("Parent"));
    return panel ? *panel : layout.area;
}

// Looks for the parent in three steps: a panel of this layout, then a widget that the side window
// brought along, and at last the layout's standard parent for panels.
QWidget& TSkinLayoutBuilder::ParentOfPanel() const
{
    const QString name = Text("Parent");
    if (TSkinPanel* panel = FindPanel(name))
        return *panel;
    QWidget* own = OwnControl(name);
    return own ? *own : layout.panelParent;
}

// Only side windows have controls that no layout made.
QWidget* TSkinLayoutBuilder::OwnControl(const QString& name) const
{
    // A null name would make findChild return just any widget, so an empty one is turned away
    // first. Unlike FindPanel, findChild minds the case.
    return name.isEmpty() || &layout == &layout.host.Layout() ? nullptr : layout.Form.findChild<QWidget*>(name);
}

// Has to run before a control's own keys are applied where these may override it, and doesn't set
// Tag. What depends on the command, such as the hint, is therefore read by the callers afterwards.
void TSkinLayoutBuilder::ReadCommon(TBaseSkinControl& control)
{
    control.setObjectName(section);
    control.show(); // its panel may be on the screen already
    // Static pictures are disabled unless their section says otherwise, all other controls are
    // enabled. IsAllowed keeps what the skin wants, apart from the widget's current state.
    control.IsAllowed = Boolean("Enabled", !dynamic_cast<TSkinStatic*>(&control));
    control.setEnabled(control.IsAllowed);
    control.Align = ParseSkinAlign(Text("Align"));
    control.Place = Place();
    control.Limits = { Integer("LimitLeft"), Integer("LimitTop"), Integer("LimitWidth"), Integer("LimitHeight"),
        Integer("LimitParentWidth"), Integer("LimitParentHeight") };
    control.Maximums = { Integer("MaximumLeft"), Integer("MaximumTop"), Integer("MaximumWidth"),
        Integer("MaximumHeight"), Integer("MaximumParentWidth"), Integer("MaximumParentHeight") };
    ReadCursor(control);
}

// Asks the host for the hint by the control's Tag, so the Tag has to be set before this is called.
void TSkinLayoutBuilder::ReadHint(TBaseSkinControl& control)
{
    control.Hint = Text("Hint");
    control.SetShownHint(layout.host.HintFor(control.Tag, control.Hint));
}

void TSkinLayoutBuilder::ReadCursor(QWidget& control)
{
    // Without a file name, or with a cursor that can't be loaded, the control keeps the cursor it
    // had.
    if (const QString fileName = Text("Cursor"); !fileName.isEmpty())
        if (const auto cursor = LoadSkinCursor(layout.host.Package(), fileName))
            control.setCursor(*cursor);
}

// ---------------------------------------------------------------- one type after the other

void TSkinLayoutBuilder::Build(const QString& sectionName)
{
    // After a budget has run out, the remaining sections are passed over, while the controls made
    // until then stay.
    if (IsBeyondReason())
        return;
    section = sectionName;
    struct TKind {
        void (TSkinLayoutBuilder::*Build)() = nullptr;
        int Work = light;
    };
    // The names are in capitals because the type is converted before the lookup. The second value
    // is the price: with 3000 to spend, 150 heavy controls use up everything and are all made, as
    // 0 is still allowed. Of the very heavy ones two fit, and a third would lead to -600.
    static const QHash<QString, TKind> kinds {
        { "INFO", { &TSkinLayoutBuilder::BuildInfo, light } },
        { "PANEL", { &TSkinLayoutBuilder::BuildPanel, heavy } },
        { "STATIC", { &TSkinLayoutBuilder::BuildStatic, light } },
        { "BUTTON", { &TSkinLayoutBuilder::BuildButton, light } },
        { "SLIDER", { &TSkinLayoutBuilder::BuildSlider, light } },
        { "TRACKBAR", { &TSkinLayoutBuilder::BuildTrackBar, light } },
        { "LABEL", { &TSkinLayoutBuilder::BuildLabel, heavy } },
        { "NUMLABEL", { &TSkinLayoutBuilder::BuildNumLabel, light } },
        { "AUDIOVISUAL", { &TSkinLayoutBuilder::BuildAudioVisual, heavy } },
        { "FLASHCTRL", { &TSkinLayoutBuilder::BuildFlashControl, veryHeavy } },
        { "WEBCTRL", { &TSkinLayoutBuilder::BuildWebControl, veryHeavy } },
        { "TABCONTROL", { &TSkinLayoutBuilder::BuildTabControl, heavy } },
        { "LOGO", { &TSkinLayoutBuilder::BuildLogo, light } },
        { "USERMENU", { &TSkinLayoutBuilder::BuildUserMenu, light } },
    };
    // An unknown or missing type gives a default TKind, with no method but the price of a light
    // control. So a file with thousands of meaningless sections comes to an end too.
    const TKind kind = kinds.value(Text("Type").toUpper());
    // Paid before building, so the control that would overdraw the budget isn't made at all. A
    // section without a type makes nothing either: it only shows or hides the side window's widget
    // of the same name.
    workLeft -= kind.Work;
    if (kind.Build && !IsBeyondReason())
        (this->*kind.Build)();
    else if (!Has("Type"))
        if (auto* widget = OwnControl(section))
            widget->setVisible(Boolean("Visible", true));
    // Asked again after building, because pictures may have used up the pixels meanwhile. Since
    // the next call returns at the top, a builder reports a spent budget only once.
    if (IsBeyondReason())
        layout.host.Package().CallDamaged();
}

// Makes no control but fills in what concerns the window as a whole.
void TSkinLayoutBuilder::BuildInfo()
{
    constexpr int mostMinimum = 600;
    TSkinInfo& info = layout.Info;
    layout.infoSection = section;
    info.SkinRoundRect = Pixels("SkinRoundRect");
    info.SkinSizeFixed = Integer("SkinSizeFixed");
    // Keeps a skin from demanding a window that can't be made small: a MinWidth of 1000 becomes
    // 600, and a negative one 0.
    info.MinimumSize = { std::clamp(Integer("MinWidth", 200), 0, mostMinimum),
        std::clamp(Integer("MinHeight"), 0, mostMinimum) };
    info.Title = Text("Title");
    info.NotUsingAudioVisual = Boolean("NotUsingAudioVisual");
    info.BackStretch = Boolean("BackStretch", true);
    info.BackColor = Color("BackColor", Qt::black);
    info.SkinWidth = Pixels("SkinWidth", -1);
    info.SkinHeight = Pixels("SkinHeight", -1);
    info.BackBitmap = Text("BackBitmap");
    // Where the key is missing, a side window follows the main layout, whose own section has to be
    // read before for this to work. In the main layout, the fallback is the value that Info
    // already holds.
    info.UseInactiveMode = Boolean("UseInactiveMode", layout.host.Layout().Info.UseInactiveMode);
}

void TSkinLayoutBuilder::BuildPanel()
{
    QWidget& parent = ParentOfPanel();
    auto* panel = new TSkinPanel(parent);
    // Entered under its section name, so that the sections behind this one can name it as their
    // parent.
    layout.Panels.push_back(panel);
    panel->setObjectName(section);
    // Stays hidden while it is being filled. The controls on it call show() for themselves, but
    // appear only together with the panel.
    panel->hide();
    panel->Margin1 = Pixels("Margin1");
    panel->Margin2 = Pixels("Margin2");
    Picture("Image", panel->Image);
    Picture("InactiveImage", panel->InactiveImage, true);
    panel->Align = ParseSkinAlign(Text("Align"));
    panel->Place = Place();
    // The panel's own area counts in addition to its pictures. Negative sizes count as 0;
    // otherwise -100 by 50 would give 5000 pixels back to the budget.
    pixelsLeft -= int64_t(std::max(panel->Place.Width, 0)) * std::max(panel->Place.Height, 0);
    if (&parent == &layout.Form && panel->Align != TAlign::None) {
        // The window grows with what is docked to it, so this can't follow the window's size in turn.
        const QSize now = panel->Place.In(parent.size()).size().expandedTo({ 1, 1 });
        // From here on the size is a fixed one, taken from the window's present size and at least
        // one pixel each way.
        panel->Place.Width = now.width();
        panel->Place.Height = now.height();
    }
    panel->LockAlign = Boolean("LockAlign", true);
    panel->UsingTransRgn = Boolean("UsingTransRgn");
    panel->TransPoint = { Integer("TransX"), Integer("TransY") };
    panel->Transparent = DrawMode(TDrawMode::Opaque);
    panel->setEnabled(Boolean("Enabled", true));
    ReadCursor(*panel);
    panel->GroupID = Integer("GroupID");
    // Without a group there is no button that could open the panel, so Popup is ignored then.
    panel->IsPopup = panel->GroupID != 0 && Boolean("Popup");
    const int toggleMode = Integer("ToggleMode"); // 1 is closed, 2 open
    panel->IsToggled = toggleMode > 0;
    const bool waitsForButton = panel->GroupID != 0 && &layout == &layout.host.Layout();
    // A toggled panel is open only with mode 2. Any other is open from the start, except in the
    // main layout if it belongs to a group: with GroupID 3 it stays closed until the section of a
    // button that leads to it decides in BuildButton.
    panel->IsOpen = panel->IsToggled ? toggleMode == 2 : !waitsForButton;
    if (Boolean("HavePlaylist") && &layout == &layout.host.Layout())
        layout.host.DockPlayList(*panel);
    // Only a docked panel that can be toggled gets a splitter.
    if (panel->IsToggled && panel->Align != TAlign::None && Boolean("HaveSplitter"))
        BuildSplitter(*panel);
}

// Has no section of its own: the keys are read from the panel's section, which is still the
// current one.
void TSkinLayoutBuilder::BuildSplitter(TSkinPanel& panel)
{
    auto* splitter = new TSkinSplitter(panel);
    panel.Splitter = splitter;
    splitter->Place = { 0, 0, Pixels("SplitterWidth", 3), Pixels("SplitterHeight", 3) };
    splitter->Margin1 = Integer("SplitterMargin1");
    splitter->Margin2 = Integer("SplitterMargin2");
    Picture("SplitterImage", splitter->Image, true);
    // Captures the layout itself instead of the builder, which needn't exist any more when
    // somebody drags the splitter. Layout and panel are held by reference and have to outlive this
    // callback. The host is told only about the main layout, and only if it has set a handler.
    splitter->OnPosChanged = [&layout = layout, &panel] {
        layout.ArrangeAround(panel);
        if (&layout == &layout.host.Layout() && layout.host.OnSplitterMoved)
            layout.host.OnSplitterMoved();
    };
}

void TSkinLayoutBuilder::BuildStatic()
{
    auto* image = new TSkinStatic(ParentPanel());
    layout.Statics.push_back(image);
    ReadCommon(*image);
    image->Transparent = DrawMode(TDrawMode::ColorKey);
    image->Margin1 = Pixels("Margin1");
    image->Margin2 = Pixels("Margin2");
    Picture("Image", image->Image);
    Picture("InactiveImage", image->InactiveImage, true);
    image->Tag = CommandNumberByName(Text("Command"));
    // Connected last, when Tag and pictures are in place.
    layout.host.Actions().Connect(*image);
}

void TSkinLayoutBuilder::BuildButton()
{
    auto* button = new TSkinButton(ParentPanel());
    layout.Buttons.push_back(button);
    ReadCommon(*button);
    button->Transparent = DrawMode(TDrawMode::ColorKey);
    Picture("Image", button->Image);
    button->Tag = CommandNumberByName(Text("Command"));
    button->ShowHint = !layout.host.Options().NoDisplaySkinTooltip;
    // Behind the Tag, since the hint depends on the command.
    ReadHint(*button);
    button->DownOffset = { Integer("DownOffsetX", 1), Integer("DownOffsetY", 1) };
    button->GroupIndex = Integer("Group");
    button->AllowAllUp = Boolean("AllowAllUp", true);
    button->UsingTransRgn = Boolean("UsingTransRgn");
    button->UseInactiveMode = Boolean("UseInactiveMode");
    button->ClickInterval = Integer("ClickInterval");
    button->ClickDelay = Integer("ClickDelay", button->ClickDelay);
    button->Argument = Text(button->Tag == PopupUserMenuCommand ? "UserMenu" : "SkinIniName");
    // Ties the button to a panel made earlier; if none is found, the button stays without one.
    if (button->Tag == PanelChangeCommand) {
        button->GroupPanel = FindPanel(Text("GroupPanel"));
        if (button->GroupPanel) {
            // Buttons for ordinary panels work like radio buttons: they share the panel's GroupID,
            // and one of them always stays down. A button for a popup keeps the Group and
            // AllowAllUp read above.
            if (!button->GroupPanel->IsPopup) {
                button->GroupIndex = button->GroupPanel->GroupID;
                button->AllowAllUp = false;
                button->SetDown(Boolean("GroupDefaut")); // the key's name in every skin
            }
            // Replaces the state that BuildPanel chose, so that button and panel agree from the
            // start: with GroupDefaut=1 the button is down and its panel open. If several buttons
            // lead to the same panel, the last section decides.
            button->GroupPanel->IsOpen = button->IsDown();
        }
    }
    layout.host.Actions().Connect(*button, layout);
}

void TSkinLayoutBuilder::BuildSlider()
{
    auto* slider = new TSkinSlider(ParentPanel());
    layout.Sliders.push_back(slider);
    ReadCommon(*slider);
    slider->Margin1 = Pixels("Margin1");
    slider->Margin2 = Pixels("Margin2");
    Picture("Slider1", slider->BarImage);
    Picture("Slider2", slider->Bar2Image);
    Picture("Thumb", slider->ThumbImage);
    slider->MarkBottom = Boolean("MarkBottom");
    slider->Tag = SliderKindByName(Text("Command"));
    slider->Transparent = DrawMode(TDrawMode::ColorKey);
    // Marks and bookmarks belong to the seek bar alone, so other sliders neither load these
    // pictures nor pay for them. The Tag has to be known by now.
    if (slider->Tag == SeekLevel) {
        Picture("Mark1Image", slider->Mark1Image, true);
        Picture("Mark2Image", slider->Mark2Image, true);
        Picture("MarkLineImage", slider->MarkLineImage, true);
        Picture("BookMarkImage", slider->BookMarkImage, true);
    }
    slider->IsLit = slider->Tag != BalanceLevel;
    layout.host.Actions().ConnectSlider(*slider);
}

// Uses the same class as BuildSlider, but in its track bar style and with a list of its own. The
// section tells the direction, while the range follows from the kind, so Tag has to be set before
// LevelRange is asked.
void TSkinLayoutBuilder::BuildTrackBar()
{
    auto* slider = new TSkinSlider(ParentPanel());
    layout.TrackBars.push_back(slider);
    slider->TrackBarStyle = true;
    ReadCommon(*slider);
    slider->VertSlider = Boolean("Vert");
    Picture("Slider1", slider->BarImage);
    Picture("Slider2", slider->Bar2Image);
    Picture("Thumb", slider->ThumbImage);
    slider->IsLit = Boolean("ShowSelRuler");
    slider->Transparent = DrawMode(TDrawMode::ColorKey);
    slider->Tag = TrackBarKindByName(Text("Command"));
    slider->Margin1 = Pixels("Margin1");
    slider->Margin2 = Pixels("Margin2");
    const TLevelRange range = LevelRange(slider->Tag);
    slider->SetRange(range.Min, range.Max);
    layout.host.Actions().ConnectTrackBar(*slider);
}

// Labels for the played and the left time change places at a click, and remember it.
int TSkinLayoutBuilder::TimeLabelKind(int kind, QString& tagString, int least) const
{
    // The caller gets back the name under which the choice is kept. For a section called Time that
    // is "_Skin_TimeMin" or "_Skin_TimeOrg", so the two sorts of time label don't mix up their
    // choices.
    tagString = "_Skin_" + section;
    if (!IsTimeLabel(kind))
        return kind;
    tagString += kind == MinLabelLeftTime || kind == MinLabelPlayTime ? "Min" : "Org";
    const int stored = layout.host.StoredChoice(tagString, kind);
    // A stored value counts only above the caller's limit, otherwise the skin's kind remains. With
    // a limit of 100, a stored 100 is ignored and 101 is taken.
    return stored > least ? stored : kind;
}

void TSkinLayoutBuilder::BuildLabel()
{
    auto* label = new TSkinLabel(ParentPanel());
    layout.Labels.push_back(label);
    ReadCommon(*label);
    label->Alignment = ParseSkinAlignment(Text("Alignment"));
    label->Layout = ParseSkinLayout(Text("Layout"));
    label->Color = Color("FontColor", Qt::white);
    label->OutlineColor = Color("OutlineColor", Qt::black);
    label->Outline = Boolean("VisibleOutline", true);
    label->ShadowColor = Color("ShadowColor", Qt::black);
    label->Shadow = Boolean("VisibleShadow");
    label->setFont(SkinFont(Text("FontName", "굴림"), Integer("FontSize", 9), Boolean("FontBold")));
    label->SetCaption(Text("Caption"));
    const int kind = LabelKindByName(Text("Command"));
    // The Tag may now differ from the kind in the section, as the remembered choice comes first.
    // Any stored value but INT_MIN itself is accepted here.
    label->Tag = TimeLabelKind(kind, label->TagString, INT_MIN);
    if (isForSound && label->Tag == LabelTitleWithMsg)
        label->Tag = LabelCaptionWithMsg;
    label->ScrollDistance = Integer("ScrollDistance", 1);
    constexpr int fastest = 10; // ms
    // Titles scroll unless the section forbids it, other labels only on demand. The speed is a
    // time between steps, so a smaller number is faster; 0 becomes 10 and can't keep the timer
    // busy without a pause.
    label->SetScroll(Boolean("Scroll", kind == LabelTitle), std::max(fastest, Integer("ScrollSpeed", 100)));
    ReadHint(*label);
    layout.host.Actions().Connect(*label);
}

void TSkinLayoutBuilder::BuildNumLabel()
{
    constexpr int leastStored = 100;
    auto* label = new TSkinPicLabel(ParentPanel());
    layout.PicLabels.push_back(label);
    ReadCommon(*label);
    label->Alignment = ParseSkinAlignment(Text("Alignment"));
    label->Tag = LabelKindByName(Text("Command"));
    // A label for the file type reads no pictures from its section and no remembered choice, only
    // the size. All others take their pictures from the skin.
    label->UseFileExt = label->Tag == LabelFileType;
    if (label->UseFileExt) {
        label->LargeExtSize = Boolean("LargeSize");
    } else {
        label->Tag = TimeLabelKind(label->Tag, label->TagString, leastStored);
        Picture("Image", label->PictureImage);
        Picture("Image1", label->PictureImage1, true);
    }
    label->Transparent = DrawMode(TDrawMode::Opaque);
    label->MapString = Text("MappingDB");
    ReadHint(*label);
    layout.host.Actions().Connect(*label);
}

void TSkinLayoutBuilder::BuildAudioVisual()
{
    auto* visual = new TSkinAudioVisual(ParentPanel(), layout.host.SoundFeed());
    layout.Visuals.push_back(visual);
    ReadCommon(*visual);
    visual->Transparent = DrawMode(TDrawMode::ColorKey);
    visual->VisType = Integer("VisType", visual->VisType);
    // A type above Off in the section is binding. With Off or less, the person's last choice is
    // taken, and what was read so far serves as its standard.
    if (visual->VisType <= TSkinAudioVisual::Off)
        visual->VisType = layout.host.StoredChoice("AudioVisualType", visual->VisType);
    // The values that the control already has are the standards, so a missing key changes nothing
    // unless the value is negative. Negative numbers become 0.
    for (const auto& [key, number] : std::initializer_list<std::pair<const char*, int*>> {
             { "BarWidth", &visual->BarWidth },
             { "BarDistance", &visual->BarDistance },
             { "LineDivide", &visual->LineDivide },
             { "PeakFallTime", &visual->PeakFallTime },
             { "PeakFallDistance", &visual->PeakFallDistance },
             { "PeakHeight", &visual->PeakHeight },
             { "ImageCount", &visual->ImageCount },
         })
        *number = std::max(0, Integer(key, *number));
    for (const auto& [key, color] : std::initializer_list<std::pair<const char*, QColor*>> {
             { "BackColor", &visual->BackColor },
             { "BarStartColor", &visual->BarStartColor },
             { "BarEndColor", &visual->BarEndColor },
             { "OscColor", &visual->OscColor },
             { "PeakColor", &visual->PeakColor },
         })
        *color = Color(key, *color);
    visual->PeakVisual = Boolean("PeakVisual", visual->PeakVisual);
    visual->VertImage = Boolean("VertImage");
    visual->UseIncMode = Boolean("UseIncMode");
    visual->SetRefreshTime(Integer("RefreshTime"));
    // The meter's pictures are loaded only if something is to be shown, so the type has to be
    // settled before.
    if (visual->VisType > TSkinAudioVisual::Off) {
        Picture("Image1", visual->MeterImage1, true);
        Picture("Image2", visual->MeterImage2, true);
    }
    // Stores under the same name that is read above, so all visuals without a type of their own
    // share one choice.
    visual->OnChange = [&host = layout.host](int visType) { host.StoreChoice("AudioVisualType", visType); };
}

// Doesn't go through ReadCommon, so of the common keys only place and alignment have an effect
// here.
void TSkinLayoutBuilder::BuildFlashControl()
{
    auto* control = new TFlashMovie(ParentPanel());
    layout.FlashControls.push_back(control);
    control->Place = Place();
    control->Align = ParseSkinAlign(Text("Align"));
    control->LoadMovie(Text("Address"));
    control->show();
}

void TSkinLayoutBuilder::BuildWebControl()
{
    // Files that the page asks for by name are looked up in the skin's package. Links to media go
    // to the player instead of being opened in the page.
    auto* control = new TSkinWebControl(
        ParentPanel(), [&package = layout.host.Package()](const QString& name) { return package.Find(name); });
    layout.WebControls.push_back(control);
    control->Place = Place();
    control->Align = ParseSkinAlign(Text("Align"));
    control->OnMediaLink = [&player = layout.host.Player()](const QString& target) { player.LinkClicked(target); };
    // A page that can't be opened is reported as a damaged package, but the control stays in the
    // layout and is shown.
    if (!control->Open(Text("Address")))
        layout.host.Package().CallDamaged();
    control->show();
}

void TSkinLayoutBuilder::BuildTabControl()
{
    auto* control = new TSkinTabControl(ParentOfPanel());
    layout.TabControls.push_back(control);
    control->setObjectName(section);
    control->Align = ParseSkinAlign(Text("Align"));
    control->Place = Place();
    control->MultiLine = Boolean("MultiLine", true);
    const QString side = Text("TabPosition").toUpper();
    // A missing or unknown side means the top.
    control->SetTabSide(side == "BOTTOM" ? Qt::BottomEdge
            : side == "LEFT"             ? Qt::LeftEdge
            : side == "RIGHT"            ? Qt::RightEdge
                                         : Qt::TopEdge);
    control->show();
}

void TSkinLayoutBuilder::BuildLogo()
{
    TSkinLogo logo;
    // Doesn't use Picture, since that would enter the address of this local variable in the
    // layout's list, and the logo moves away at the end. The pixels therefore have to be counted
    // here.
    layout.host.Package().LoadDIB(Text("Image"), logo.Picture, TSkinPackage::Wanted, false);
    CountPixels(logo.Picture);
    const QSize whole(logo.Picture.Width(), logo.Picture.Height());
    logo.Place = { Pixels("Left"), Pixels("Top"), Pixels("Width"), Pixels("Height") };
    logo.Mode = TSkinLogo::TMode(Integer("Mode"));
    logo.Frame = { Has("ImageWidth") ? Pixels("ImageWidth") : whole.width(),
        Has("ImageHeight") ? Pixels("ImageHeight") : whole.height() };
    if (whole.isEmpty() || logo.Frame.isEmpty())
        return; // nothing to show, or frames that can't be counted
    // Rounds up, so a rest at the edge is a frame too: a picture 250 wide with frames of 100 has
    // (250 + 99) / 100 = 3 columns. The check above has ruled out a division by 0.
    logo.Columns = (whole.width() + logo.Frame.width() - 1) / logo.Frame.width();
    logo.Rows = (whole.height() + logo.Frame.height() - 1) / logo.Frame.height();
    // 0 stands for a still picture. An animated one gets at least 1, even if its Speed is 0 or
    // negative.
    logo.Ticks = Integer("Animation") > 0 ? std::max(1, Integer("Speed", 1)) : 0;
    layout.Logos.push_back(std::move(logo));
}

void TSkinLayoutBuilder::BuildUserMenu()
{
    constexpr qsizetype mostItems = 500;
    // The first line is dropped whatever it holds, so the type has to be the first key of a menu's
    // section. At most 500 items remain.
    const QStringList items = layout.file.ReadSectionValues(section).mid(1, mostItems); // behind the type
    layout.UserMenus[section] = items;
}
