#include "skin/SkinHost.h"

#include "audio/visual/SoundFeed.h"
#include "core/settings/IniFile.h"
#include "core/texts/SharedTexts.h"
#include "filterbase/PlugInModule.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Post.h"
#include "platform/window/BlackGround.h"
#include "platform/window/Monitors.h"
#include "platform/window/SizeMove.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinActions.h"
#include "skin/SkinCommands.h"
#include "skin/SkinOptions.h"
#include "skin/StatusDisplay.h"
#include "skin/layout/LayoutChoice.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/ColorTheme.h"
#include "skin/package/SkinCursor.h"
#include "skin/package/SkinPackage.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/IdleScreen.h"
#include "skin/window/ModePositions.h"
#include "skin/window/PanelFrame.h"
#include "skin/window/PlaceMemory.h"
#include "skin/window/SideWindow.h"
#include "skin/window/WindowOptions.h"

#include <QApplication>
#include <QEvent>
#include <QMessageBox>
#include <QPainter>
#include <QScreen>

TSkinHost::TSkinHost(QWidget& window, ISkinPlayer& player, TSettingsStore& settings)
    : window(window)
    , player(player)
    , settings(settings)
    , options(&settings.Options().Get<TSkinOptions>())
    , theme(std::make_unique<TColorTheme>())
    , package(std::make_unique<TSkinPackage>(*theme))
    , actions(std::make_unique<TSkinActions>(*this))
    , soundFeed(std::make_unique<TSoundFeed>())
    , stage(new TSkinPanel(window))
    , layout(std::make_unique<TSkinLayout>(window, *stage, *this))
    , choice(std::make_unique<TLayoutChoice>())
    , frame(std::make_unique<TPanelFrame>(
          window, *stage, *layout, player, *options, settings.Options().Get<TGeometryOptions>().BorderWidth))
    , memory(std::make_unique<TPlaceMemory>(window))
    , idle(std::make_unique<TIdleScreen>(*options))
    , status(std::make_unique<TStatusDisplay>(player, *options))
    , positions(std::make_unique<TModePositions>(settings.OpenIdentity()))
{
    window.setWindowFlag(Qt::FramelessWindowHint);
    window.setMouseTracking(true);
    window.installEventFilter(this);
    layout->Mover.OnPlace = [this](QRect& place, Qt::Edges edges) {
        if (edges && ConstrainSize)
            place.setSize(ConstrainSize(place.size(), edges));
    };

    stage->setObjectName("MainPanel");
    stage->setAttribute(Qt::WA_NativeWindow); // as the film's picture on it; the panels around it follow
    stage->OnPaint = [this](TPixels& target, const QRect& clip) {
        const TNowPlaying& now = this->player.Now();
        const bool isBetweenFilms = now.IsOpening && Mode() == TSkinMode::Picture;
        if (now.IsFilm || now.ShowsCover || isBetweenFilms)
            target.FillRectColor(clip.x(), clip.y(), clip.width(), clip.height(), layout->Info.BackColor.rgba());
        else
            idle->Paint(target, clip, *layout, tick);
    };
}

TSkinHost::~TSkinHost()
{
    window.removeEventFilter(this);
    layout->Clear();
    stage->OnPaint = nullptr;
}

void TSkinHost::Start(bool opensSomething, const QString& layoutFile)
{
    choice->IsFastest = player.IsFastest();
    choice->IsOnlyBase = options->UseOnlyBaseSkin;
    choice->CommandLine = layoutFile;
    if (!options->UseOnlyVideoSkin) {
        const int lastMode = options->LastSkinMode;
        const QString lastLayout = settings.OpenArea().ReadString("LastSkinName" + QString::number(lastMode));
        choice->Explicit = lastLayout;
        if (opensSomething || !lastLayout.isEmpty()) // else the window starts as one in which nothing plays
            choice->Requested = TSkinMode(lastMode);
    }
    if ((choice->Explicit + layoutFile).contains(u"AUDIO", Qt::CaseInsensitive))
        choice->Requested = TSkinMode::Sound;
    theme->Values = { options->ColorThemeMode, options->ColorThemeHue, options->ColorThemeSat, options->ColorThemeRR,
        options->ColorThemeGG, options->ColorThemeBB };
    theme->Choose(options->ColorThemeName);

    const bool isChosen = settings.OpenArea().ValueExists("SkinFolder");
    const QString name = isChosen ? QString(options->SkinFolder) : UsualSkin();
    LoadSkin(IsLeftOut(TSkinPackage::PlaceOf(name)) ? Texts::DefaultSkin.Text() : name);
}

void TSkinHost::LoadOptions()
{
    choice->IsFastest = player.IsFastest();
    choice->IsOnlyBase = options->UseOnlyBaseSkin;
    frame->Arrange();
}

// ---------------------------------------------------------------- skins

QString TSkinHost::SkinName() const { return package->Name(); }

void TSkinHost::LoadSkin(const QString& name)
{
    skinList = package->List(); // somebody may have put one into the folder
    dotsPerInch = window.screen()->logicalDotsPerInch();
    package->Select(name);
    constexpr int beatsOnTrial = 3; // by then its windows have been painted
    trial = TrySkin();
    trialEnd = tick + beatsOnTrial;
    theme->TakeOwnList(TIniFile(FindShipped("ColorTheme.ini")));
    LoadLayout(true, {});
    for (TSkinLayout* side : sideWindows)
        if (side->OnSkinChange)
            side->OnSkinChange();
    ReportMissing();
}

// Where another monitor has taken over, letters change by themselves. A chosen skin has them anew in its own size.
void TSkinHost::FollowScale()
{
    if (window.screen()->logicalDotsPerInch() == dotsPerInch)
        return;
    choice->Forget();
    LoadSkin(settings.OpenArea().ValueExists("SkinFolder") ? SkinName() : UsualSkin());
}

QString TSkinHost::UsualSkin() const
{
    constexpr double usualScreen = 96; // dots to the inch
    return TSkinPackage::DefaultFor(window.screen()->logicalDotsPerInch() / usualScreen);
}

void TSkinHost::SelectUsualSkin()
{
    SelectSkin(UsualSkin());
    settings.OpenArea().DeleteValue("SkinFolder"); // nobody has chosen it
}

void TSkinHost::SelectSkin(const QString& name)
{
    choice->Forget();
    choice->Explicit.clear();
    if (name != SkinName()) // else it is only read again
        choice->CommandLine.clear();
    TryPlugInAgain(TSkinPackage::PlaceOf(name));
    options->SkinFolder.Set(name); // first, for one that can't be loaded gives way to another
    LoadSkin(name);
}

bool TSkinHost::InstallSkinFile(const QString& fileName)
{
    QString error;
    const auto name = package->Install(fileName, error);
    if (!name) {
        if (Report)
            Report(error);
        return false;
    }
    choice->Forget();
    TryPlugInAgain(TSkinPackage::PlaceOf(*name));
    options->SkinFolder.Set(*name);
    LoadSkin(*name);
    return true;
}

std::unique_ptr<TPlugInTrial> TSkinHost::TrySkin() const
{
    const QString& place = package->Place();
    return place.startsWith(UserFolder()) ? std::make_unique<TPlugInTrial>(place) : nullptr;
}

void TSkinHost::ReportMissing()
{
    QStringList missing = package->TakeMissing();
    if (missing.isEmpty())
        return;
    if (missing.contains(SkinName())) // as a whole; what stands of it may lack any button
        SelectSkin(Texts::DefaultSkin);
    constexpr qsizetype mostNames = 15; // of a hundred, the button would lie below the screen
    if (missing.size() > mostNames)
        missing = missing.first(mostNames) << QStringLiteral("…");
    const QString text = missing.join('\n') + '\n' + Texts::CannotLoadSkin.Text();
    if (Report) {
        Report(text);
        return;
    }
    auto* box = new QMessageBox(QMessageBox::Warning, window.windowTitle(), text, QMessageBox::Ok, &window);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

void TSkinHost::LoadCursors()
{
    constexpr std::pair<Qt::CursorShape, const char*> files[] = {
        { Qt::ArrowCursor, "cursor.cur" },
        { Qt::SizeBDiagCursor, "sizeNESW.cur" },
        { Qt::SizeVerCursor, "sizeNS.cur" },
        { Qt::SizeFDiagCursor, "sizeNWSE.cur" },
        { Qt::SizeHorCursor, "sizeWE.cur" },
    };
    cursors.clear();
    for (const auto& [shape, fileName] : files)
        if (const auto cursor = LoadSkinCursor(*package, fileName))
            cursors.emplace(shape, *cursor);
    window.setCursor(Cursor(Qt::ArrowCursor));
}

QCursor TSkinHost::Cursor(Qt::CursorShape shape) const
{
    const auto found = cursors.find(shape);
    return found == cursors.end() ? QCursor(shape) : found->second;
}

// ---------------------------------------------------------------- layouts

TSkinMode TSkinHost::Mode() const { return choice->Current; }

void TSkinHost::UpdateLayout(bool adjustWindow)
{
    const bool isNew = LoadLayout(adjustWindow, {});
    if (!isNew && theme->Name() == TColorTheme::Random && SkinModeFor(player.Now()) != TSkinMode::Idle)
        ChooseTheme(TColorTheme::Random); // every item has colours of its own
    ReportMissing();
}

void TSkinHost::ChangeLayout(const QString& fileName)
{
    if (isFolded) // what a person unfolds at rest stays so for the next song
        positions->WriteLayoutName(TModePositions::Sound, {});
    LoadLayout(!player.Now().IsFilm, fileName);
    ReportMissing();
}

static TModePositions::TKind PositionKind(const TLayoutChoice& worn)
{
    const bool isSound = worn.Current == TSkinMode::Sound || worn.Explicit.contains(u"AUDIO", Qt::CaseInsensitive);
    return isSound ? TModePositions::Sound : TModePositions::Picture;
}

bool TSkinHost::LoadLayout(bool adjustWindow, const QString& named)
{
    SaveModePosition(false);
    const auto kindBefore = PositionKind(*choice);
    const QSize usual = IdleWindowSize();
    QSize oldStage = window.size() - frame->Extent(true);
    const bool wasMinimum = IsMinimumSize() && !isFolded;
    if (isFolded) {
        const int forPicture = player.Now().HasPicture ? usual.height() : 0;
        oldStage.setHeight(player.Now().IsFilm ? forPicture : unfoldedHeight.value_or(forPicture));
    } else if (!named.isEmpty()) { // which may fold it
        unfoldedHeight = oldStage.height();
    }
    const TSkinMode playing = SkinModeFor(player.Now());
    isAtRest = playing == TSkinMode::Idle;
    TLayoutChoice::TAnswer answer = choice->Choose(*package, playing, named);

    const auto kind = answer.Mode == TSkinMode::Sound ? TModePositions::Sound : TModePositions::Picture;
    std::optional<TModePosition> restored;
    if (playing != TSkinMode::Idle || !choice->CommandLine.isEmpty()) {
        const QString name = positions->TakeLayoutName(kind);
        const bool staysWorn = choice->Current == answer.Mode; // another name would only be noted
        if (!staysWorn && !name.isEmpty() && name != choice->CommandLine && IniNameFitsMode(name, playing)) {
            if (auto file = package->LoadLayout(name, true)) { // another skin may lack it
                choice->Explicit = name;
                answer.File = std::move(file);
            }
        }
        if (!adjustWindow && kind != kindBefore && options->RestoreAudioPos)
            restored = positions->Read(kind);
        const auto& atStart = settings.Options().Get<TWindowOptions>();
        if (restored && !positions->IsOurs(kind) && !(atStart.RestoreSize && atStart.RestoreFullState)) {
            restored->IsMaximised = window.isMaximized();
            restored->IsFullScreen = window.isFullScreen();
        }
        if (restored && positions->IsTaken(kind)) { // only its size, here
            const QPoint here = memory->NormalPlace().topLeft();
            restored = TModePosition { { here, restored->Place.size() }, here, window.isMaximized(),
                window.isFullScreen(), {}, {} };
        }
        if (restored && kind == TModePositions::Picture && window.isFullScreen()) // who watched a song watches on
            restored->IsFullScreen = true;
        positions->Take(kind);
        memory->ItemOpened();
    }

    const bool isNew = choice->Take(answer, package->Name());
    if (isNew)
        WearLayout(*answer.File, answer.Mode);
    const bool wasFolded =
        std::exchange(isFolded, !choice->Explicit.isEmpty() && layout->Info.SkinHeight == 0 && !player.Now().IsFilm);
    frame->Arrange(); // the same layout may hide its panels from a film
    const bool hadOnlyPanels = restored && kind == TModePositions::Sound // and now they may not be seen
        && options->ControlMenuType == TSkinOptions::OnlyInPicture
        && restored->Place.height() == QSize(0, 0).grownBy(frame->OpenPanels()).height();
    if (restored && (isFolded || hadOnlyPanels))
        restored->Place.setHeight(FoldedStage(restored->Place.width()).height());
    else if (restored && wasMinimum && kind == TModePositions::Sound)
        restored->Place.setHeight(0);
    const bool isLarge = window.isFullScreen() || window.isMaximized();
    const bool isFirstSong = !adjustWindow && kind == TModePositions::Sound && kind != kindBefore
        && options->RestoreAudioPos && !restored && !isLarge;
    if (restored) {
        RestorePosition(*restored);
    } else if (isLarge && !named.isEmpty() && wasFolded && !isFolded) { // for when it is a window again
        const QRect normal = memory->NormalPlace();
        const int width = normal.width() - frame->Extent(true).width();
        Place(PlaceForStage(isAtRest ? IdleWindowSize() : QSize(width, oldStage.height()), normal), false);
    } else if (adjustWindow || isFolded != wasFolded) { // by a film, or by the next song
        FitWindow(oldStage, wasMinimum);
    } else if (isFirstSong && oldStage.width() > usual.width()) { // the film before it may fill the screen
        ResizeForVideo(usual);
    }
    return isNew;
}

void TSkinHost::WearLayout(const TIniFile& file, TSkinMode mode)
{
    window.setUpdatesEnabled(false);
    if (!theme->TakeList(file)) {
        if (const auto list = package->LoadLayout("ColorTheme.ini"))
            theme->TakeList(*list);
    }
    const QString skinBefore = std::exchange(wornSkin, SkinName());
    const bool isOtherSkin = !skinBefore.isNull() && skinBefore != wornSkin;
    theme->Choose(isOtherSkin && !theme->IsListed() ? QString() : theme->Name());
    if (isOtherSkin)
        StoreTheme();
    layout->Build(file, mode == TSkinMode::Sound, [this] { idle->LoadBackground(*layout, *package); });
    LoadCursors();
    layout->SetWindowActive(window.isActiveWindow() || !window.isVisible());
    constexpr Qt::Edges all = Qt::TopEdge | Qt::BottomEdge | Qt::LeftEdge | Qt::RightEdge;
    layout->Mover.Sizable = layout->Info.SkinSizeFixed == 0 ? all
        : layout->Info.SkinSizeFixed == 2                   ? Qt::LeftEdge | Qt::RightEdge
        : layout->Info.SkinSizeFixed == 3                   ? Qt::TopEdge | Qt::BottomEdge
                                                            : Qt::Edges();
    SetTitleText(SkinModeFor(player.Now()) == TSkinMode::Idle ? layout->Info.Title : ReadableNames(player.Now().Title));
    Heartbeat();
    idle->TakeBackground();
    for (TSkinLayout* side : sideWindows)
        if (side->OnMainChange)
            side->OnMainChange();
    if (PicturesChanged)
        PicturesChanged();
    window.setUpdatesEnabled(true);
    if (PlayListWindow) // one that has just left its panel is a window again, and isn't reached by this
        PlayListWindow->setUpdatesEnabled(true);
}

void TSkinHost::FitWindow(QSize stageSize, bool wasMinimum)
{
    if (window.isFullScreen() || window.isMaximized())
        return;
    if (player.Now().FileName.isEmpty() && !wasMinimum && !isFolded) {
        ResizeForVideo(IdleWindowSize());
        return;
    }
    if (layout->Info.SkinWidth >= 0)
        stageSize.setWidth(layout->Info.SkinWidth);
    if (layout->Info.SkinHeight >= 0)
        stageSize.setHeight(layout->Info.SkinHeight);
    ResizeForVideo(isFolded ? FoldedStage(stageSize.width()) : stageSize);
}

QSize TSkinHost::FoldedStage(int width)
{
    hasOpenedStage = options->ControlMenuType == TSkinOptions::OnlyInPicture;
    return { width, hasOpenedStage ? width * 9 / 16 : 0 };
}

// ---------------------------------------------------------------- places

static void SetState(QWidget& window, const std::function<void(Qt::WindowStates)>& own, Qt::WindowStates state)
{
    if ((window.windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen)) == state)
        return;
    own ? own(state) : window.setWindowState(state);
}

void TSkinHost::SaveModePosition(bool withLayoutName)
{
    const auto kind = PositionKind(*choice);
    if ((kind == TModePositions::Picture && Mode() == TSkinMode::Unknown) || !window.isVisible())
        return;
    for (QWidget* each : { &window, PlayListWindow.data(), ControlBoxWindow.data() }) {
        if (each)
            CorrectPlace(*each);
    }
    const std::optional<TModePosition> stored = positions->Read(kind);
    TModePosition position = memory->OfItem(stored);
    const auto placeOf = [](QWidget* window) {
        const auto* side = dynamic_cast<TSideWindow*>(window);
        return side && side->Place() ? side->Place()->Chosen() : TChosenPlace();
    };
    position.PlayList = placeOf(PlayListWindow);
    position.ControlBox = placeOf(ControlBoxWindow);
    if (!isAtRest || !stored) // at rest it stands where the last item did, perhaps a song
        positions->Write(kind, position);
    if (withLayoutName) {
        positions->WriteLayoutName(kind, choice->Explicit);
        options->LastSkinMode.Set(int(Mode()));
        settings.OpenArea().WriteString("LastSkinName" + QString::number(int(Mode())), choice->Explicit);
    }
}

void TSkinHost::RestorePosition(const TModePosition& position)
{
    if (!position.IsFullScreen && !position.IsMaximised)
        SetState(window, SetWindowState, Qt::WindowNoState);
    const bool isNormal = !window.isFullScreen() && !window.isMaximized();
    const bool staysLarge = window.isFullScreen() ? position.IsFullScreen : position.IsMaximised;
    if (isNormal || staysLarge) // then it goes there when that is left
        Place(IntoWorkArea({ position.Place.topLeft(), position.Place.size().expandedTo(MinimumSize()) }), true);
    if (const QPoint corner = position.Place.topLeft(); memory->Place().topLeft() == corner)
        memory->StandsAside(position.Home, corner);
    if (position.IsFullScreen)
        SetState(window, SetWindowState, Qt::WindowFullScreen);
    else if (position.IsMaximised)
        SetState(window, SetWindowState, Qt::WindowMaximized);
    const auto sendTo = [](QWidget* window, const TChosenPlace& place) {
        if (const auto* side = dynamic_cast<TSideWindow*>(window); side && side->Place())
            side->Place()->GoTo(place);
    };
    sendTo(PlayListWindow, position.PlayList);
    sendTo(ControlBoxWindow, position.ControlBox);
}

QSize TSkinHost::PanelsExtent(bool visibleOnly) const { return frame->Extent(visibleOnly); }

QMargins TSkinHost::PanelMargins() const { return frame->Margins(false); }

QSize TSkinHost::MinimumSize() const { return frame->MinimumSize(); }

QSize TSkinHost::IdleWindowSize() const
{
    QSize size(options->WindowWidth, options->WindowHeight);
    if (options->FollowBkgnd && !idle->BackgroundSize().isEmpty())
        size = idle->BackgroundSize();
    if (options->WindowSizeRatio > 0)
        size = size * int(options->WindowSizeRatio) / 100;
    // A skin's picture may be as large as the screen.
    const QSize work = window.screen()->availableSize(), whole = size + frame->Extent(true);
    if (options->FollowBkgnd && (whole.width() > work.width() || whole.height() > work.height()))
        size.scale(work * 3 / 4, Qt::KeepAspectRatio);
    return size;
}

void TSkinHost::ResizeForVideo(QSize stageSize, bool keepPosition)
{
    SetState(window, SetWindowState, Qt::WindowNoState);
    Place(PlaceForStage(stageSize, memory->Place(), keepPosition), false);
}

QRect TSkinHost::PlaceForStage(QSize stageSize, const QRect& before, bool keepPosition)
{
    const QScreen* monitor = QGuiApplication::screenAt(before.center()); // a full screen may fill another one
    const QRect workArea = WorkAreaOf(monitor ? *monitor : *window.screen());
    return memory->MakeRoom(frame->SizeForStage(stageSize, workArea), before, workArea, keepPosition);
}

void TSkinHost::FullScreenIsForNextItem(bool wasFull) { memory->FullScreenIsForNextItem(wasFull); }

void TSkinHost::Place(const QRect& place, bool isAlone)
{
    if (SetPlace)
        SetPlace(place, isAlone);
    else
        window.setGeometry(place);
}

int TSkinHost::CoveredBottom() const { return frame->Covered(TAlign::Bottom); }

int TSkinHost::CoveredTop() const { return frame->Covered(TAlign::Top); }

void TSkinHost::SetControlMenuType(int type)
{
    QSize stageSize = stage->size();
    options->ControlMenuType.Set(type);
    frame->Arrange();
    const TNowPlaying& now = player.Now();
    const bool needsNoStage = isFolded || (!now.FileName.isEmpty() && !now.IsFilm && !now.ShowsCover);
    if (stageSize.isEmpty() && type == TSkinOptions::OnlyInPicture) { // nothing of the window would be left
        stageSize.setHeight(stageSize.width() * 9 / 16);
        hasOpenedStage = true;
    } else if (type != TSkinOptions::OnlyInPicture && std::exchange(hasOpenedStage, false) && needsNoStage) {
        stageSize.setHeight(0);
    }
    if (!window.isFullScreen() && !window.isMaximized())
        ResizeForVideo(stageSize);
    else if (const QRect normal = memory->NormalPlace(); isFolded) // for when it is a window again
        Place(PlaceForStage(FoldedStage(normal.width() - frame->Extent(true).width()), normal), false);
}

void TSkinHost::PanelsChanged() { frame->Arrange(); }

void TSkinHost::MouseMoved() { frame->FollowMouse(); }

void TSkinHost::DockPlayList(TSkinPanel& panel)
{
    if (OnDockPlayList)
        OnDockPlayList(panel);
}

// A click on the window behind a dialog gives its panels the keys, and window managers don't let the toolkit take them
// back.
static void GiveKeysToDialog()
{
    if (QWidget* dialog = QApplication::activeModalWidget())
        BringToFront(*dialog);
}

bool TSkinHost::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::WinIdChange:
        GiveBlackGround(window);
        break;
    case QEvent::Paint: // the border around a stage without panels
        if (frame->Border() > 0)
            QPainter(&window).fillRect(window.rect(), Qt::black);
        break;
    case QEvent::Move:
    case QEvent::Resize:
        if (layout->Mover.IsActive())
            memory->PersonPlaces();
        if (event->type() == QEvent::Resize)
            frame->Arrange();
        break;
    case QEvent::WindowStateChange:
        frame->Arrange();
        UpdateStates();
        break;
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate:
        layout->SetWindowActive(event->type() == QEvent::WindowActivate);
        if (event->type() == QEvent::WindowActivate && QApplication::activeModalWidget())
            Post(&window, GiveKeysToDialog);
        break;
    default:
        break;
    }
    return false;
}

// ---------------------------------------------------------------- colours

void TSkinHost::ChooseTheme(const QString& name)
{
    theme->Choose(name);
    ApplyColorTheme();
}

void TSkinHost::ChooseNextTheme()
{
    theme->ChooseNext();
    ApplyColorTheme();
}

// With its values, for it may stand in no list of the next start.
void TSkinHost::StoreTheme()
{
    options->ColorThemeName.Set(theme->Name());
    if (theme->Name() == TColorTheme::Random)
        return;
    options->ColorThemeMode.Set(theme->Values.UsesHue);
    options->ColorThemeHue.Set(theme->Values.Hue);
    options->ColorThemeSat.Set(theme->Values.Saturation);
    options->ColorThemeRR.Set(theme->Values.Red);
    options->ColorThemeGG.Set(theme->Values.Green);
    options->ColorThemeBB.Set(theme->Values.Blue);
}

void TSkinHost::ApplyColorTheme()
{
    StoreTheme();
    idle->LoadBackground(*layout, *package);
    ForEachLayout([](TSkinLayout& each) { each.Recolour(); });
    idle->TakeBackground();
    if (PicturesChanged)
        PicturesChanged();
}
