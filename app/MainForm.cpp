#include "app/MainForm.h"

#include "app/MediaLibraries.h"
#include "app/MessageForm.h"
#include "app/OpenDialog.h"
#include "app/Profile.h"
#include "app/WindowManager.h"
#include "core/MessageTable.h"
#include "engine/Background.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Post.h"
#include "playlist/FolderFiles.h"
#include "skin/BaseSkinControl.h"

#include <QApplication>
#include <QDragEnterEvent>
#include <QMimeData>

#include <filesystem>

// The parts find each other through the player, which only keeps where each of them is going to stand.
TMainForm::TMainForm(const TProfile& profile, TTntRegistry& settings, TTranslator& translator)
    : profile(profile)
    , settings(settings)
    , translator(translator)
    , player { .Now = {},
        .Opening = &opening,
        .Playback = &playback,
        .Renderers = &renderers,
        .Subtitles = &subtitles,
        .PlayList = &playList,
        .Skin = &skin }
    , host(player, *this)
    , history(settings, playList)
    , subtitles(player, settings, host)
    , renderers(player, settings, host)
    , playback(player, settings, host)
    , opening(player, settings, host)
    , controls(player, settings, *this, translator)
    , skin(*this, controls, settings)
    , film(skin.MainPanel())
    , place(*this, skin, settings, options)
    , tray(*this, options)
    , heartbeat(player, *this, film, options)
{
    setObjectName("MainForm");
    setAcceptDrops(true);
    options.Load(settings.OpenArea());
    history.Load();
    renderers.PictureScreen = film.PictureScreen();

    host.Film = &film;
    host.Opens = [this] { ShowOpenDialog(); };
    host.Replaced = [this] { LoadOptions(); };
    host.Plays = [this] { ApplyStayOnTop(); };
    host.Opened = [this] {
        history.Store();
        place.ApplyPlayScreenSize(player.Now);
    };
    host.LoadedSubtitles = [this](const QString& name) { history.AddSubtitleHistory(name, player.Now.FileName); };
    host.Titled = [this](const QString& title) { tray.SetTitle(title); };
    controls.Open = [this] { ShowOpenDialog(); };
    controls.OpenFolder = [this] { ShowFolderDialog(); };
    controls.Say = [this](const QString& text) { film.ShowMessage(text); };
    translator.Changed = [this] { TranslateAll(); };
    translator.Shows = controls.Say;
    heartbeat.SwitchesOff = [this] { host.CloseProgram(true); };
    skin.Report = [](const QString& text) { WideMessageDlg(text, WarningMessage); };
}

TMainForm::~TMainForm()
{
    heartbeat.Stop();
    opening.CloseMedia();
}

// ---- the start ------------------------------------------------------------------------------------

void TMainForm::Start(const TCommandLine& line)
{
    TTranslator::ApplyLanguage(*this);
    skin.LoadToolTips(TTranslator::LanguageFile(), {});
    skin.Start(!line.Names.isEmpty(), line.SkinIni);
    host.ShowTitle({});
    place.Restore();
    if (options.StartWindowState == TWindowOptions::FullScreen)
        setWindowState(Qt::WindowFullScreen);
    setWindowOpacity(options.MWAlphaValue / 255.0);
    tray.ApplyState();
    heartbeat.Start();
    show();
    playList.InBackground(LoadMediaLibraries, [this, line] {
        ApplyStayOnTop();
        if (options.StartWindowState == TWindowOptions::Minimised)
            showMinimized();
        line.IsEmpty() ? RunInitOperation() : Fulfil(line);
    });
}

// What a person wants to happen when the player starts with nothing to do.
void TMainForm::RunInitOperation()
{
    enum { Nothing, AskWithLastFile, GoOn, AskInFolder, GoOnWithSound };
    if (!profile.InsertNextMsg.isEmpty()) {
        OpenNames({ ProgramFolder() });
        return;
    }
    const TSettingsKey identity = settings.OpenIdentity();
    int operation = settings.OpenArea().ReadInteger("InitOperation_1");
    if (operation == GoOnWithSound)
        operation = skin.Mode() == TSkinMode::Sound ? GoOn : Nothing;
    if (operation == AskWithLastFile || operation == AskInFolder) {
        ShowOpenDialog();
    } else if (operation == GoOn && !identity.ReadString("LastFileName").isEmpty()) {
        host.WishForNext({ identity.ReadInteger("LastPosition") * 10 * millisecond, {} });
        opening.PlayEntry(identity.ReadString("LastFileName"));
    }
}

// ---- what a command line asks for -----------------------------------------------------------------

void TMainForm::Obey(const TCommandLine& line)
{
    if (!line.OnlyAdds)
        tray.Restore();
    Fulfil(line);
}

void TMainForm::Fulfil(const TCommandLine& line)
{
    for (const QString& file : line.Skins)
        skin.InstallSkinFile(file);
    if (line.AtEnd != TCommandLine::AsBefore) { // meant for this time only
        const int mode = line.AtEnd == TCommandLine::Exit ? TPlayback::ExitAtEnd : TPlayback::PowerOffAtEnd;
        playback.Options.VideoCompOperation.Use(mode);
        playback.Options.AudioCompOperation.Use(mode);
    }
    if (line.Channels != TCommandLine::AsSet)
        ChooseChannels(line.Channels);
    if (line.DeletesUpdate)
        ForgetUpdate();
    if (line.IsFullScreen)
        setWindowState(windowState() | Qt::WindowFullScreen);

    const bool hasItem = line.Source != TCommandLine::Files || !line.Names.isEmpty();
    const bool onlyAdds = line.OnlyAdds || settings.OpenIdentity().ReadBool("IsEnqueueToList");
    if (!hasItem) { // then it is meant for what plays
        if (line.Start > 0)
            playback.SeekTo(line.Start, { true, false });
        if (!line.SubtitleFile.isEmpty())
            opening.OpenFileList({ line.SubtitleFile });
    } else if (line.Source != TCommandLine::Files) {
        OpenSource(line.Source, line.Names.value(0));
    } else {
        OpenNames(line.Names, onlyAdds);
        if (!onlyAdds)
            host.WishForNext({ line.Start, line.SubtitleFile });
    }
    if (line.OnDesktop)
        controls.RunByName(u"ScreenDesktopView");
}

void TMainForm::OpenSource(TCommandLine::TSource source, const QString& name)
{
    struct TSource {
        const char* Device;
        TMessage Missing;
    };
    constexpr TSource sources[] = {
        { "", Texts::DontOpenFile },
        { "//VTL-DVD", Texts::InvalidCommand },
        { "//VTL-VCD", Texts::NotFoundVideoCD },
        { "//VTL-WDM", Texts::DontFindWDMVideo },
        { "//VTL-BaseWDM", Texts::DontFindWDMVideo },
        { "//VTL-AnalogWDM", Texts::DontFindWDMVideo },
        { "//VTL-HDTVWDM", Texts::DontFindWDMVideo },
    };
    if (!host.OpenDevice(name.isEmpty() ? QString(sources[source].Device) : name))
        host.ShowProblem(sources[source].Missing);
}

// A channel is removed where the other one isn't named.
void TMainForm::ChooseChannels(int channels)
{
    playback.RemoveChannels(!(channels & (TCommandLine::All | TCommandLine::Right)),
        !(channels & (TCommandLine::All | TCommandLine::Left)));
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

void TMainForm::OpenNames(const QStringList& names, bool onlyAdds)
{
    host.WishForNext({});
    struct TFound {
        QStringList Names;
        std::vector<TPlayListEntry> Entries;
    };
    const auto found = std::make_shared<TFound>();
    playList.InBackground(
        [found, names, onlyAdds, lists = playList.Settings()] {
            LoadMediaLibraries(); // a later start may be quicker than they are
            found->Names = FindNames(names);
            for (const QString& name : onlyAdds ? found->Names : QStringList()) {
                auto entries = EntriesOfName(name, lists).value_or(std::vector<TPlayListEntry> { { name } });
                std::move(entries.begin(), entries.end(), std::back_inserter(found->Entries));
            }
        },
        [this, found, onlyAdds] {
            if (onlyAdds)
                playList.AddEntries(std::move(found->Entries));
            else
                opening.OpenFileList(found->Names);
        });
}

// ---- dialogs --------------------------------------------------------------------------------------

void TMainForm::ShowOpenDialog()
{
    if (findChild<QDialog*>("OpenDialog"))
        return;
    auto* dialog = new TWideOpenDialog(player, settings, this);
    dialog->OnChosen = [this](const QStringList& names) { OpenNames(names); };
    dialog->open();
}

void TMainForm::ShowFolderDialog()
{
    auto* dialog = new QFileDialog(this, Texts::SelectFolderStr);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& name) { OpenNames({ name }); });
    dialog->open();
}

// ---- changes --------------------------------------------------------------------------------------

void TMainForm::TranslateAll()
{
    profile.LoadAutorunUrls();
    skin.LoadToolTips(TTranslator::LanguageFile(), {});
    for (QWidget* each : findChildren<QWidget*>()) {
        if (const auto* control = dynamic_cast<TBaseSkinControl*>(each); control && control->Tag >= 0)
            each->setToolTip(skin.HintFor(control->Tag, each->toolTip()));
    }
}

void TMainForm::LoadOptions()
{
    options.Load(settings.OpenArea());
    controls.Options.Load(settings.OpenArea());
    tray.ApplyState();
    ApplyStayOnTop();
}

void TMainForm::ApplyStayOnTop()
{
    const TWindowOptions::TTopMost mode = skin.Mode() == TSkinMode::Sound ? options.TopMostAudio : options.TopMost;
    const bool wanted =
        mode == TWindowOptions::Always || (mode == TWindowOptions::WhilePlaying && player.Now.IsRunning);
    if (isVisible() && std::exchange(isAbove, wanted) != wanted)
        KeepAbove(*this, wanted);
}

void TMainForm::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->mimeData()->hasUrls())
        event->acceptProposedAction();
}

// With Alt they only join the playlist.
void TMainForm::dropEvent(QDropEvent* event)
{
    QStringList names;
    for (const QUrl& address : event->mimeData()->urls())
        names += NameFromElsewhere(QString::fromUtf8(address.toEncoded()), "/");
    event->acceptProposedAction();
    if (!names.isEmpty())
        OpenNames(names, event->modifiers() & Qt::AltModifier);
}

// ---- the end --------------------------------------------------------------------------------------

void TMainForm::closeEvent(QCloseEvent* event)
{
    heartbeat.Stop();
    place.Store();
    skin.SaveModePosition(true);
    opening.CloseMedia();
    event->accept();
    Post(qApp, [] { QApplication::quit(); }); // also when the window was in the notification area
}
