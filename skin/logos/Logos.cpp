/*
 * Puts the person's logo on the stage while no file is open, or else the movie of the skin's
 * background. Show has the file read in the background, Take accepts the result, and Follow
 * decides by the player's state which movie or page belongs on the stage. Follow runs at every
 * heartbeat, so ShowFlashLogo and ShowHtmlLogo do nothing as long as the name stays the same.
 * Answers from the background may come in any order; counters make sure that an older one doesn't
 * replace a newer one.
 */
#include "skin/logos/Logos.h"

#include "core/AppPaths.h"
#include "core/UserData.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/controls/FlashMovie.h"
#include "skin/controls/SkinPanel.h"
#include "skin/controls/SkinWebControl.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinPackage.h"
#include "skin/window/IdleScreen.h"

#include <QImageReader>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QTemporaryFile>

namespace {

// Any line but the last, unless there is only one.
QString PickFromList(const QString& listName)
{
    QStringList lines = TextFromFile(ReadFile(listName, 1 << 20).value_or(QByteArray()))
                            .split(QRegularExpression("[\\r\\n]"), Qt::SkipEmptyParts);
    if (lines.isEmpty())
        return {};
    // bounded() leaves out its upper limit: five lines give an index from 0 to 3, and a single
    // line gives 0.
    const QString line = lines[QRandomGenerator::global()->bounded(std::max<qsizetype>(lines.size() - 1, 1))].trimmed();
    return IsWebAddress(line) ? line : ExpandAppRelativePath(line);
}

} // namespace

QImage ReadPictureFile(const QString& fileName)
{
    QFile file;
    if (!OpenFile(file, fileName, QIODevice::ReadOnly))
        return {};
    QImageReader reader(&file);
    // Turns the picture the way its metadata asks for, as photos are often stored lying on their
    // side.
    reader.setAutoTransform(true);
    return reader.read();
}

// What a worker found in a file. At most one of the three is filled; if none is, the skin's
// background shows.
struct TLogos::TLoaded {
    TPixels Picture;
    QString Movie, Page;

    static TLoaded Read(const QString& fileName)
    {
        const auto is = [name = NameInFolder(fileName)](QStringView mask) { return MatchesMask(name, mask); };
        TLoaded loaded;
        if (!FileExists(fileName))
            return loaded;
        // The extension of the list decides what its lines are taken for: movies in *.lsf, pages
        // in *.lhf. A line is drawn at each reading, so the same list can bring something else
        // next time.
        const QString meant = is(u"*.lsf;*.lhf") ? PickFromList(fileName) : fileName;
        if (is(u"*.swf;*.lsf"))
            loaded.Movie = meant;
        else if (is(u"*.htm;*.html;*.lhf"))
            loaded.Page = IsWebAddress(meant) || FileExists(meant) ? meant : QString();
        else
            loaded.Picture.LoadFromImage(ReadPictureFile(fileName));
        return loaded;
    }
};

TLogos::TLogos(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TSkinOptions>())
{
}

// Stands here because the header only declares the classes behind the unique_ptrs, and deleting
// them needs their definitions.
TLogos::~TLogos() = default;

void TLogos::Start()
{
    // The movie and the page have to follow the size of the panel, see eventFilter.
    player.Skin->MainPanel().installEventFilter(this);
    options.OnChange(this, [this](const TOptionRow& row) {
        if (row.Name.startsWith(u"Logo"))
            player.Skin->MainPanel().update();
    });
    // A fixed logo needn't wait for the folders. A random one can only be drawn when the list is
    // there, and LoadLogo then remembers it like a chosen one.
    if (!options.LogoRandomSelect)
        Show(Current());
    RefreshLogoList([this] {
        if (options.LogoRandomSelect)
            LoadLogo(list.isEmpty() ? Current() : list[QRandomGenerator::global()->bounded(list.size())]);
    });
}

QString TLogos::OwnFolder() { return GetUserDataFolder() + "Logo/"; }

QString TLogos::Current() const { return options.LogoImageName; }

void TLogos::RefreshLogoList(std::function<void()> then)
{
    // Runs in the background and therefore gets a copy of the folder's name instead of access to
    // the members. The person's files come first, and a name found twice is entered once.
    const auto look = [own = OwnFolder()] {
        QStringList found;
        for (const auto& listing : { ListFolder(own), ListShipped("Logo") }) {
            for (const FileEntry& entry : listing) {
                if (!entry.IsFolder && MatchesMask(NameInFolder(entry.Name), Mask) && !found.contains(entry.Name))
                    found += entry.Name;
            }
        }
        return found;
    };
    // The number is taken when the look begins. If look 2 answers before look 1, newest is 2 and
    // the late list is dropped, but the caller of look 1 still gets its callback.
    RunInBackground(this, look, [this, number = ++looks, then = std::move(then)](const QStringList& found) {
        if (number > newest) {
            newest = number;
            list = found;
        }
        if (then)
            then();
    });
}

void TLogos::LoadLogo(const QString& fileName)
{
    options.LogoImageName.Set(fileName);
    Show(fileName);
}

// Loads only if the new settings name another file than the last one asked for, so an unchanged
// logo isn't started again.
void TLogos::SettingsReplaced()
{
    if (Current() != shown)
        Show(Current());
}

void TLogos::Show(const QString& fileName)
{
    shown = fileName;
    // Counted even for an empty name, or a file still being read could replace the skin's
    // background afterwards.
    const int number = ++asked;
    if (fileName.isEmpty()) {
        Take({});
        return;
    }
    RunInBackground(
        this, [fileName] { return TLoaded::Read(fileName); },
        [this, number](const TLoaded& loaded) {
            if (asked == number)
                Take(loaded);
        });
}

void TLogos::Take(const TLoaded& loaded)
{
    movie = loaded.Movie;
    page = loaded.Page;
    hasOwn = !loaded.Picture.IsEmpty() || !movie.isEmpty() || !page.isEmpty();
    player.Skin->IdleScreen().SetLogo(loaded.Picture);
    player.Skin->MainPanel().update();
    ShowFlashLogo({}); // the same name may hold something else now
    ShowHtmlLogo({});
    Follow();
}

void TLogos::Follow()
{
    const bool isIdle = player.Now.FileName.isEmpty();
    // With a file open, no movie stands here. Otherwise the person's logo comes first: if it is a
    // picture or a page, movie is empty and the skin's own movie stays away too.
    ShowFlashLogo(!isIdle ? QString() : hasOwn ? movie : SkinsMovie());
    ShowHtmlLogo(isIdle ? page : QString());
    if (flash && flash->GetState() != State::Stopped) { // nobody sees it meanwhile
        const bool rests = player.Window->isMinimized() || player.Window->isHidden();
        // Acts only when the wish and the state differ, so a heartbeat doesn't pause or start the
        // movie again and again.
        if (rests != (flash->GetState() == State::Paused))
            rests ? flash->Pause() : flash->Run();
    }
}

// The graph reads files, so one in the skin's archive is unpacked.
QString TLogos::SkinsMovie()
{
    const QString name = player.Skin->Layout().Info.BackBitmap;
    if (!name.endsWith(u".swf", Qt::CaseInsensitive))
        return {};
    // Unpacks once for each change of skin or name. A failure is remembered as well, so it isn't
    // tried again at every heartbeat; the bare name is returned then.
    if (const QString wanted = player.Skin->SkinName() + '/' + name; std::exchange(background, wanted) != wanted) {
        const auto bytes = player.Skin->Package().Find(name);
        unpacked = std::make_unique<QTemporaryFile>();
        // Flushed because the movie is opened by its name, and bytes still in the buffer would be
        // missing there. The object is kept as a member, since QTemporaryFile deletes the file
        // along with itself.
        if (!bytes || !unpacked->open() || unpacked->write(*bytes) != bytes->size() || !unpacked->flush())
            unpacked.reset();
    }
    return unpacked ? unpacked->fileName() : name;
}

void TLogos::ShowFlashLogo(const QString& name)
{
    // exchange returns the former name, so this both remembers the new one and leaves a movie
    // alone that is already there.
    if (std::exchange(flashName, name) == name)
        return;
    flash.reset();
    if (name.isEmpty())
        return;
    QWidget& stage = player.Skin->MainPanel();
    flash = std::make_unique<TFlashMovie>(stage);
    flash->OnFailure = [this] { flash->hide(); };
    flash->setGeometry(stage.rect());
    flash->LoadMovie(name);
    flash->show();
}

void TLogos::ShowHtmlLogo(const QString& name)
{
    if (std::exchange(htmlName, name) == name)
        return;
    html.reset();
    if (name.isEmpty())
        return;
    QWidget& stage = player.Skin->MainPanel();
    // A local page gets its files by names resolved against its own folder; a page from the web
    // gets none from the disk this way.
    html = std::make_unique<TSkinWebControl>(stage, [folder = FolderOfFile(name)](const QString& file) {
        return IsWebAddress(folder) ? std::nullopt : ReadFile(NameFromElsewhere(file, folder));
    });
    html->OnMediaLink = [this](const QString& target) { player.Skin->Player().LinkClicked(target); };
    html->setGeometry(stage.rect());
    html->Open(name);
    html->show();
}

bool TLogos::eventFilter(QObject* watched, QEvent* event)
{
    // Both are placed by hand and in no Qt layout, so they are fitted to the panel at each change
    // of its size. Either may be missing. The event itself goes on to the panel.
    for (QWidget* control : std::initializer_list<QWidget*> { flash.get(), html.get() }) {
        if (control && event->type() == QEvent::Resize)
            control->setGeometry(player.Skin->MainPanel().rect());
    }
    return QObject::eventFilter(watched, event);
}
