#include "forms/tools/FolderSearchForm.h"

#include "core/texts/MessageTable.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "platform/text/FileName.h"
#include "playlist/Albums.h"
#include "playlist/PlayList.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinPanel.h"
#include "widgets/Look.h"

#include <QApplication>
#include <QDir>
#include <QFontInfo>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QVBoxLayout>

namespace {

constexpr TMessage folderExplorerHint { "FolterExplorerInfoMsg", "↑↓ 선택   Enter 열기   ← 상위 폴더   Esc 닫기" };
constexpr TMessageArray headings { "FolderSearchRootMenu", "미디어 파일 찾기", "자막 파일 찾기", "재생 목록",
    "저장한 목록" };
constexpr int albumsHeading = 3;
constexpr TMessage otherKind { "FolderSearchTabMsg", "Tab 미디어/자막/저장한 목록" };

QString WithSlash(const QString& folder) { return folder.endsWith(u'/') ? folder : folder + '/'; }

QString ParentOf(const QString& folder) { return folder == u"/" ? folder : FolderOfFile(folder.chopped(1)); }

QString LastFile(const TPlayer& player)
{
    const QString& playing = player.Now.FileName;
    return playing.startsWith(u'/') ? playing : player.Settings->OpenIdentity().ReadString("LastFileName");
}

} // namespace

void TFolderSearchForm::ShowFolderBrowser(
    TPlayer& player, TMode mode, const QString& mediaFolder, const QString& subtitleFolder)
{
    if (auto* open = OpenForm<TFolderSearchForm>(*player.Window)) {
        open->close();
        return;
    }
    const QString last = LastFile(player);
    const QString fallback = last.startsWith(u'/') ? FolderOfFile(last) : QDir::homePath();
    QStringList folders;
    for (const QString& folder : { mediaFolder, subtitleFolder })
        folders += WithSlash(folder.startsWith(u'/') ? folder : fallback);
    (new TFolderSearchForm(player, mode, folders))->ShowBeside();
}

TFolderSearchForm::TFolderSearchForm(TPlayer& player, TMode mode, const QStringList& folders)
    : TDialog("FolderSearchForm", "폴더 탐색", player.Window)
    , TPlayerListener(player.Listeners)
    , player(player)
    , mode(mode)
    , folders(folders)
    , heading(new QLabel(this))
    , path(new QLabel(this))
    , list(new QListWidget(this))
{
    setWindowFlag(Qt::FramelessWindowHint);
    auto* keys = new QLabel(folderExplorerHint.Text() + "   " + otherKind.Text(), this);
    QPalette quiet = palette();
    quiet.setColor(QPalette::WindowText, QColor(Look::Quiet));
    for (QLabel* label : { path, keys }) {
        label->setPalette(quiet);
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
    }
    list->setObjectName("List");
    list->setUniformItemSizes(true);
    list->setTextElideMode(Qt::ElideMiddle);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    for (QWidget* row : std::initializer_list<QWidget*> { heading, path, list, keys })
        Rows().addWidget(row);
    connect(list, &QListWidget::itemDoubleClicked, this, [this] { Enter(true); });
    for (QWidget* watched : std::initializer_list<QWidget*> { list, player.Window, &player.Skin->MainPanel() })
        watched->installEventFilter(this);
    Place();
    GoTo(folders[mode], LastFile(player));
}

// Over a picture it leaves a rim of it, and so it does on a whole screen; the letters grow with the window.
void TFolderSearchForm::Place()
{
    constexpr QSize alone(640, 480), least(400, 300);
    constexpr int rim = 30, linesShown = 26, smallestLetters = 16;
    const bool isOver = player.Now.HasPicture || player.Window->isFullScreen();
    const QWidget& stage = player.Skin->MainPanel();
    const QSize over((stage.width() - rim) / 16 * 16, (stage.height() - rim) / 4 * 4);
    QRect place({}, isOver ? over.expandedTo(least) : alone * logicalDpiX() / 96);
    place.moveCenter(stage.mapToGlobal(stage.rect().center()));
    QFont large = font();
    large.setPixelSize(std::max({ place.height() / linesShown, smallestLetters, QFontInfo(font()).pixelSize() }));
    list->setFont(large);
    list->setIconSize(QSize(1, 1) * large.pixelSize());
    large.setBold(true);
    heading->setFont(large);
    setGeometry(place);
}

bool TFolderSearchForm::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == list)
        return event->type() == QEvent::KeyPress && FormKeyDown(static_cast<QKeyEvent&>(*event));
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize)
        Place();
    return false;
}

bool TFolderSearchForm::FormKeyDown(QKeyEvent& event)
{
    if (event.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) {
        QApplication::sendEvent(player.Window, &event);
        return true;
    }
    switch (event.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Right:
        Enter(event.key() != Qt::Key_Right);
        return true;
    case Qt::Key_Left:
    case Qt::Key_Backspace:
        if (mode == Albums)
            GoToAlbum({}, QString(album));
        else
            GoTo(ParentOf(folders[mode]), folders[mode].chopped(1));
        return true;
    case Qt::Key_Tab:
        mode = mode == Media ? Subtitles : mode == Subtitles && player.Albums ? Albums : Media;
        if (mode == Albums)
            GoToAlbum({}, player.Albums->AlbumName());
        else
            GoTo(folders[mode], {});
        return true;
    default:
        return false;
    }
}

void TFolderSearchForm::Enter(bool opensFile)
{
    if (list->currentRow() < 0)
        return;
    const FileEntry entry = entries[size_t(list->currentRow())];
    if (entry.IsFolder) {
        mode == Albums ? GoToAlbum(entry.Name, player.Now.FileName) : GoTo(WithSlash(entry.Name), {});
    } else if (opensFile) {
        mode == Albums ? PlayOfAlbum(list->currentRow()) : player.Queue->Open({ { entry.Name } });
        close();
    }
}

// The album that plays stays in the playlist until an entry of another one is chosen.
void TFolderSearchForm::GoToAlbum(const QString& name, const QString& chosen)
{
    album = name;
    heading->setText(headings[albumsHeading]);
    path->setText(TAlbums::Caption(name));
    list->clear();
    entries.clear();
    const int number = ++listings;
    if (name.isEmpty()) {
        QStringList captions;
        for (const QString& each : player.Albums->BoxNames()) {
            entries.push_back({ each, true });
            captions += TAlbums::Caption(each);
        }
        Fill(chosen, captions);
        return;
    }
    player.Albums->LookInto(name, [form = QPointer(this), chosen, number](const std::vector<TPlayListEntry>& held) {
        if (!form || form->listings != number)
            return;
        QStringList captions;
        for (const TPlayListEntry& entry : held) {
            form->entries.push_back({ entry.FileName });
            captions += entry.ShownTitle();
        }
        form->Fill(chosen, captions);
    });
}

void TFolderSearchForm::PlayOfAlbum(int row)
{
    player.Albums->LoadAlbum(album);
    player.Albums->WhenLoaded([&playList = *player.PlayList, row, name = entries[size_t(row)].Name] {
        if (const int found = playList.Entries().Find(name, row); found >= 0) {
            playList.SelectRow(found);
            playList.PlaySelected();
        }
    });
}

// A folder that hangs can be left again: the way up needs no listing.
void TFolderSearchForm::GoTo(const QString& folder, const QString& chosen)
{
    const TFileTypeOptions& types = player.Opening->FileTypes;
    const QString mask =
        mode == Media ? types.GetMediaFileMask() : "*." + SplitNames(types.Subtitle.Extensions).join(";*.");
    folders[mode] = folder;
    heading->setText(headings[mode]);
    path->setText(ReadableNames(folder));
    list->clear();
    const auto found = std::make_shared<std::vector<FileEntry>>();
    player.PlayList->InBackground([found, folder, mask] { *found = ListForBrowsing(folder, mask); },
        [form = QPointer(this), found, chosen, number = ++listings] {
            if (!form || form->listings != number)
                return;
            form->entries = std::move(*found);
            form->Fill(chosen);
        });
}

void TFolderSearchForm::Fill(const QString& chosen, const QStringList& captions)
{
    const QIcon icons[] = { style()->standardIcon(QStyle::SP_FileIcon), style()->standardIcon(QStyle::SP_DirIcon) };
    for (int i = 0; const FileEntry& entry : entries)
        new QListWidgetItem(icons[entry.IsFolder], ReadableNames(captions.value(i++, NameInFolder(entry.Name))), list);
    const auto row = std::ranges::find(entries, chosen, &FileEntry::Name);
    list->setCurrentRow(row == entries.end() ? 0 : int(row - entries.begin()));
}
