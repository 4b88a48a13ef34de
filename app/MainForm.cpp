#include "app/MainForm.h"

#include "app/AllOptions.h"
#include "app/SideParts.h"
#include "app/desktop/Priority.h"
#include "app/start/FirstSettings.h"
#include "app/start/Profile.h"
#include "app/start/StartOptions.h"
#include "capture/television/TelevisionJob.h"
#include "commands/PictureText.h"
#include "core/Browser.h"
#include "core/texts/MessageTable.h"
#include "engine/MediaLibraries.h"
#include "engine/OpenRoutes.h"
#include "engine/PlaybackOptions.h"
#include "engine/discs/DiscDrives.h"
#include "engine/discs/DvdOpening.h"
#include "forms/tools/FolderSearchForm.h"
#include "forms/tools/OpenDialog.h"
#include "forms/tools/PowerOff.h"
#include "forms/tools/VerCheckForm.h"
#include "forms/tools/VideoRenSelForm.h"
#include "menus/MainMenu.h"
#include "menus/MenuSideBar.h"
#include "menus/PresenterMessages.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "platform/window/ManagerHabits.h"
#include "platform/window/WindowManager.h"
#include "playlist/Albums.h"
#include "playlist/PlayListOptions.h"
#include "skin/MessageStage.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/WindowOptions.h"
#include "widgets/FrontWindow.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenu>
#include <QTimer>

#include <filesystem>

static constexpr TMessage noProgram { "NoProgramMsg", "이것을 열 프로그램을 찾을 수 없습니다:" };

// The parts find each other through the player, which only keeps where each of them is going to stand.
TPlayer& TMainForm::NameParts()
{
    player.Settings = &settings;
    player.PlayList = &playList;
    player.Translator = &translator;

    player.Host = &host;
    player.History = &history;
    player.Subtitles = &subtitles;
    player.Renderers = &renderers;
    player.Playback = &playback;
    player.Opening = &opening;
    player.Queue = &queue;
    player.Bookmarks = &bookmarks;

    player.Menus = &menus;
    player.Commands = &commands;
    player.Shortcuts = &shortcuts;
    player.Messages = &messages;

    player.Skin = &skin;
    player.Logos = &logos;
    player.Layout = &layout;
    player.Frame = &frame;
    player.Mouse = &mouse;
    player.Window = this;
    return player;
}

TMainForm::TMainForm(const TProfile& profile, TSettingsStore& settings, TTranslator& translator)
    : TPlayerListener(player.Listeners)
    , profile(profile)
    , settings(settings)
    , translator(translator)
    , options(settings.Options().Get<TWindowOptions>())
    , host(NameParts(), *this)
    , history(player, settings)
    , subtitles(player, settings, host)
    , renderers(player, settings)
    , playback(player, settings, host)
    , opening(player, settings, host)
    , queue(player)
    , bookmarks(player)
    , skin(*this, skinPlayer, settings)
    , film(skin.MainPanel())
    , layout(player, film)
    , frame(player, film)
    , mouse(player)
    , place(*this, skin, frame, settings, options)
    , tray(*this, options)
    , sideParts(std::make_unique<TSideParts>(player))
    , heartbeat(player, *this, film, options)
{
    setObjectName("MainForm");
    ReturnKeysTo(*this);
    ShowHintsBesideOurs(*this);
    ListAllOptions(settings);
    history.Load();
    renderers.PictureScreen = film.PictureScreen();
    renderers.MakeAudioTransform = renderers.Effects.TransformMaker();
    opening.AddOpener(MakeDvdJob);

    JoinCommands();
    host.ComesToFront = [this] { ComeToFront(); };
    host.Opens = [this] { ShowOpenDialog(player); };
    host.AsksForNextDisc = [this] { return AskForNextDisc(); };
    host.Titled = [this](const QString& title) { tray.SetTitle(title); };
    translator.Changed = [this] { player.Listeners.Tell(&TPlayerListener::LanguageChanged); };
    frame.Desktop().Changed = [this] { tray.SetOnDesktop(frame.Desktop().IsOn()); };
    heartbeat.SwitchesOff = [this] { host.CloseProgram(true); };
    sideParts->Preferences.FreshValues = [&profile] {
        QVariantHash values = FirstOptionValues();
        values.insert(profile.Proposals());
        return values;
    };
    auto& start = player.Options<TStartOptions>();
    start.OnChange(this, [&start](const TOptionRow&) { ChoosePriority(start.PlayPriorityClass); });
    skin.Report = [](const QString& text) { WideMessageDlg(text, WarningMessage); };
    NothingOpens = [](const QString& name) { WideShowMessage(noProgram + u'\n' + name); };
}

void TMainForm::JoinCommands()
{
    menus.MakeRoot = [this] { return MainMenu(player, tray.RestoreRow()); };
    tray.MakeMenu = [this] {
        WearLook();
        auto menu = std::make_unique<QMenu>();
        menus.Fill(*menu, menus.Root());
        connect(menu.get(), &QMenu::aboutToShow, this, [this, shown = menu.get()] {
            for (const QAction* row : shown->actions()) { // MATE doesn't tell when one of them opens
                if (row->menu())
                    menus.FillAhead(*row->menu());
            }
        });
        return menu;
    };
    tray.Reappears = [this] { frame.AppearUnmaximised(); };
    tray.FillMenu = [this](QMenu& menu) { menus.FillAhead(menu, 1); }; // its sub-menus follow
    menus.PopsUp = [this](QMenu& menu, QWidget* control) {
        popups.Watch(menu, control);
        if (menu.objectName() == menus.Root().Name)
            AddSideBar(menu, skin.Package(), "MainBar.bmp");
        else if (menu.objectName() == u"*RightPopupMenu")
            AddSideBar(menu, skin.Package(), "PlaylistBar.bmp");
    };
    shortcuts.Changed = [this] { LoadToolTips(); };
    messages.Stage = std::make_unique<TMessageStage>(player);
    messages.Transform = MakeTransformWay(player);
    messages.Presenter = std::make_unique<TPresenterMessages>(player);
    renderers.Presentation.AskForReplacement = [this] { (new TVideoRenSelForm(player))->Show(); };
    skinPlayer.OnMouse = [this](Qt::MouseButton button, bool isDouble) { mouse.MouseClicked(button, isDouble); };
}

void TMainForm::LoadToolTips()
{
    skin.LoadToolTips(TTranslator::LanguageFile(), [this](const QString& row) { return shortcuts.KeysOf(row); });
}

TMainForm::~TMainForm()
{
    heartbeat.Stop();
    opening.CloseMedia();

    // Windows that are still open and belong to no part: they speak to the parts until their own end.
    const QWidgetList children = findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    for (const QPointer<QWidget>& open : std::vector<QPointer<QWidget>>(children.begin(), children.end())) {
        if (open && open->isWindow() && open->testAttribute(Qt::WA_DeleteOnClose))
            delete open.data();
    }
}

// ---- the start ------------------------------------------------------------------------------------

void TMainForm::Start(const TCommandLine& line)
{
    TTranslator::ApplyLanguage(*this);
    skin.Start(!line.Names.isEmpty(), line.SkinIni);
    host.ShowTitle({});
    place.Restore();
    if (options.StartWindowState == TWindowOptions::FullScreen || line.IsFullScreen) {
        frame.EnterFullScreen();
        skin.FullScreenIsForNextItem();
    }
    logos.Start();
    tray.ApplyState();
    hotkeys.RegisterGlobalHotkeys();
    heartbeat.Start();
    show();
    if (options.ViewPlayList)
        player.PlayListSide->SetShown(true); // a skin may show it already
    if (options.ViewControlBox)
        commands.Run(u"ControlBoxViewCmd");
    if (options.ViewPlayList || options.ViewControlBox)
        BringToFront(*this); // the keys are the film's
    Fulfil(line);
    if (options.StartWindowState == TWindowOptions::Minimised) {
        staysMinimised = !line.Names.isEmpty();
        frame.Minimise();
    }

    // Loading libraries holds up every other thread's use of fresh memory, so the window is painted first.
    constexpr int isPaintedAfter = 100; // ms
    QTimer::singleShot(isPaintedAfter, this, [this, isIdle = line.OpensNothing()] {
        LoadToolTips(); // they name the keys of the whole menu
        playList.InBackground(LoadMediaLibraries, [this, isIdle] {
            player.Albums->WhenLoaded([this, isIdle] {
                if (isIdle && playList.LastPlayedFile().isEmpty()) // else something was opened meanwhile
                    RunInitOperation();
            });
            TVerCheckForm::CheckIfDue(player);
        });
    });
}

// What a person wants to happen when the player starts with nothing to do.
void TMainForm::RunInitOperation()
{
    if (!profile.InsertNextMsg.isEmpty()) {
        queue.Open({ { ProgramFolder() } });
        return;
    }
    switch (options.InitOperation) {
    case TWindowOptions::AskWithLastFile:
        ShowOpenDialog(player, settings.OpenIdentity().ReadString("LastFileName"));
        break;
    case TWindowOptions::AskInFolder:
        ShowOpenDialog(player);
        break;
    case TWindowOptions::GoOnWithSound:
        if (const TSettingsKey last = settings.OpenIdentity(); last.ReadString("LastDisc").isEmpty()
            && (last.ReadBool("LastIsMusic") || opening.FileTypes.IsMusicFileName(last.ReadString("LastFileName"))))
            PlayLastFile(player);
        break;
    case TWindowOptions::GoOn:
        PlayLastFile(player);
        break;
    case TWindowOptions::BrowseAtLastFile:
        TFolderSearchForm::ShowFolderBrowser(player, TFolderSearchForm::Media, {}, {});
        break;
    case TWindowOptions::BrowseInFolder:
        commands.Run(u"OpenTVOutCmd");
        break;
    default:
        break;
    }
}

// A player that is shipped on discs plays what lies beside it, disc after disc. Each may bring the next question.
bool TMainForm::AskForNextDisc()
{
    if (profile.InsertNextMsg.isEmpty())
        return false;
    WideMessageDlg(
        nextDiscText.isEmpty() ? profile.InsertNextMsg : nextDiscText, CustomMessage, OkButton, [this](TMessageButton) {
            const auto text = std::make_shared<QString>();
            playList.InBackground([text] { *text = TProfile().InsertNextMsg; },
                [this, text] {
                    if (!text->isEmpty())
                        nextDiscText = *text;
                    queue.Open({ { ProgramFolder() } });
                });
        });
    return true;
}

// ---- what a command line asks for -----------------------------------------------------------------

void TMainForm::ComeToFront()
{
    constexpr int aMoment = 300; // ms, in which most window managers have shown the workspace that it is on
    tray.Restore();
    QTimer::singleShot(aMoment, this, [this] {
        if (isVisible() && !isMinimized() && BringToWorkspace(*this))
            BringToFront(*this);
    });
}

void TMainForm::Obey(const TCommandLine& line)
{
    if (!line.OnlyAdds)
        ComeToFront();
    if (!line.SkinIni.isEmpty())
        skin.ChangeLayout(line.SkinIni);
    Fulfil(line);
}

void TMainForm::Fulfil(const TCommandLine& line)
{
    for (const QString& file : line.Skins)
        skin.InstallSkinFile(file);
    if (line.AtEnd != TCommandLine::AsBefore) { // meant for this time only
        const int mode = line.AtEnd == TCommandLine::Exit ? TPlayback::ExitAtEnd : TPlayback::PowerOffAtEnd;
        for (TOption<int>* option : { &playback.Options.VideoCompOperation, &playback.Options.AudioCompOperation }) {
            option->Use(mode);
            option->Hold();
        }
    }
    if (line.Channels != TCommandLine::AsSet)
        ChooseChannels(line.Channels);
    if (line.DeletesUpdate)
        ForgetUpdate();
    const bool wasFull = frame.IsFullScreen();
    if (line.IsFullScreen)
        frame.EnterFullScreen();

    const bool hasItem = line.Source != TCommandLine::Files || !line.Names.isEmpty();
    const bool onlyAdds = line.OnlyAdds || settings.OpenIdentity().ReadBool("IsEnqueueToList");
    if (line.IsFullScreen && hasItem && !onlyAdds)
        skin.FullScreenIsForNextItem(wasFull);
    if (!hasItem) { // then it is meant for what plays
        if (line.Start > 0)
            playback.SeekTo(line.Start, { true, false });
        if (!line.SubtitleFile.isEmpty())
            queue.Open({ { line.SubtitleFile } });
    } else if (line.Source != TCommandLine::Files) {
        OpenSource(line);
    } else if (onlyAdds) {
        queue.Add(line.Names);
    } else {
        queue.Open({ .Names = line.Names, .Start = line.Start, .SubtitleFile = line.SubtitleFile });
    }
    if (line.OnDesktop)
        hasItem && !onlyAdds ? frame.Desktop().EnterWithNextFilm() : frame.Desktop().EnterDesktopMode();
}

void TMainForm::OpenSource(const TCommandLine& line)
{
    constexpr QLatin1StringView devices[] = { Devices::Chosen, Devices::Last, Devices::Analog, Devices::Digital };
    TListRequest request { .Names = line.Names.first(std::min(line.Names.size(), qsizetype(1))),
        .Start = line.Start,
        .SubtitleFile = line.SubtitleFile };
    if (!request.Names.isEmpty()) {
        queue.Open(std::move(request));
    } else if (line.Source == TCommandLine::Dvd) {
        OpenDvdDrive(player, std::move(request));
    } else if (line.Source == TCommandLine::Disc) {
        OpenVideoCD(player, std::move(request));
    } else {
        TOpenRequest device; // it is live: there is nothing to start from
        device.FileName = devices[line.Source - TCommandLine::Device];
        device.SubtitleFile = line.SubtitleFile;
        opening.Open(std::move(device));
    }
}

// A channel is removed where it isn't named.
void TMainForm::ChooseChannels(int channels)
{
    playback.RemoveChannels(!(channels & (TCommandLine::All | TCommandLine::Left)),
        !(channels & (TCommandLine::All | TCommandLine::Right)));
}

// An update leaves its files in the user's folder; the new program has no use for them.
void TMainForm::ForgetUpdate()
{
    const QByteArray folder = NativeName(UserFolder() + "_update");
    RunInBackground([folder] {
        std::error_code ignored;
        std::filesystem::remove_all(folder.toStdString(), ignored);
    });
}

// ---- changes --------------------------------------------------------------------------------------

void TMainForm::ItemOpened()
{
    CloseProblemBox();     // it was about another item
    CancelShutdown(*this); // somebody wants to see one more
    // The next episode would take the keys from whoever writes in another program meanwhile.
    const bool hasFollowed = frame.LeavesKeys = std::exchange(followsByItself, false);
    skin.UpdateLayout(false);
    const bool isAway = (isMinimized() && !IsOnOtherWorkspace(*this)) || tray.HasWindow();
    const bool isHidden = std::exchange(player.Mouse->HidesNext, false) && isAway;
    if (isHidden)
        Post(this, [this] { playback.PausePlayback(); }); // it begins to run after this
    if (!std::exchange(staysMinimised, false) && !hasFollowed && options.RestoreTrayVideo && player.Now.IsFilm && isAway
        && !isHidden)
        tray.Restore();
}

void TMainForm::ItemCloses()
{
    skin.SaveModePosition();
    followsByItself = playback.HasEnded();
}

// Behind a missing song the next film still follows by itself, and stays hidden.
void TMainForm::BecameIdle(bool /*restoreWindow*/)
{
    followsByItself &= opening.IsRetrying();
    player.Mouse->HidesNext &= opening.IsRetrying();
}

void TMainForm::StatesChanged()
{
    if (player.Now.IsRunning)
        CancelShutdown(*this); // somebody watches on
    skin.UpdateStates();
}

void TMainForm::LanguageChanged()
{
    profile.LoadAutorunUrls();
    LoadToolTips();
}

void TMainForm::SettingsReplaced()
{
    skin.LoadOptions();
    tray.ApplyState();
    heartbeat.TakeOptions();
}

// ---- keys -----------------------------------------------------------------------------------------

void TMainForm::keyPressEvent(QKeyEvent* event) { event->setAccepted(shortcuts.Press(ShortCutOf(*event))); }

// ---- the end --------------------------------------------------------------------------------------

void TMainForm::closeEvent(QCloseEvent* event)
{
    heartbeat.Stop();
    place.Store();
    skin.SaveModePosition(true);
    playList.StayWithOpen();
    opening.CloseMedia();
    event->accept();
    Post(this, [this] { // also when the window was in the notification area
        QApplication::closeAllWindows();
        // quit() would stay for a window that asks something first.
        QApplication::exit(opening.HasOnlyFailed() ? EXIT_FAILURE : EXIT_SUCCESS);
    });
    HideForGood(*this);
}
