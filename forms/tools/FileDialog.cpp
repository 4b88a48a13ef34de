#include "forms/tools/FileDialog.h"

#include "core/texts/SharedTexts.h"
#include "forms/tools/FileList.h"
#include "platform/disc/Drives.h"
#include "platform/text/FileName.h"
#include "platform/text/Trash.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "widgets/DialogPlaces.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QCompleter>
#include <QDir>
#include <QEvent>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QGuiApplication>
#include <QInputMethod>
#include <QLineEdit>
#include <QListWidget>
#include <QLocale>
#include <QMenu>
#include <QRegularExpression>
#include <QShortcut>
#include <QStandardPaths>
#include <QStringListModel>
#include <QTimer>
#include <QToolButton>

namespace {

constexpr TMessage lookIn { "OpenDlgLookIn", "찾는 위치:" };
constexpr TMessage fileName { "OpenDlgFileName", "파일 이름:" };
constexpr TMessage folderName { "OpenDlgFolderName", "폴더 이름:" };
constexpr TMessage fileType { "OpenDlgFileType", "파일 형식:" };
constexpr TMessage openText { "OpenDlgOpen", "열기" };
constexpr TMessage saveText { "OpenDlgSave", "저장" };
constexpr TMessage cancel { "OpenDlgCancel", "취소" };
constexpr TMessage deleteQuestion { "OpenDlgDeleteQuestion", "%s\n휴지통으로 보낼까요?" };
constexpr TMessage markedFiles { "OpenDlgMarkedFiles", "파일 %s개" };

QString ActionOf(const TFileQuestion& question)
{
    return question.Kind == TFileQuestion::NewFile ? saveText : openText;
}

// Several names stand in quotation marks each.
QString TextOf(const QStringList& names)
{
    QStringList texts;
    for (const QString& name : names)
        texts += ReadableNames(NameInFolder(name));
    return texts.size() == 1 ? texts.first() : '"' + texts.join(u"\" \"") + '"';
}

QString WholeName(const QString& typed, const QString& folder)
{
    const QString name = typed == u"~" || typed.startsWith(u"~/") ? QDir::homePath() + typed.sliced(1) : typed;
    return QDir::cleanPath(name.startsWith(u'/') ? name : folder + name);
}

// Where letters are put together while one types, a list that opens meanwhile writes parts of them twice.
bool ComposesLetters()
{
    const QLocale::Language language = QGuiApplication::inputMethod()->locale().language();
    return language == QLocale::Korean || language == QLocale::Japanese || language == QLocale::Chinese
        || language == QLocale::Vietnamese;
}

// Where films and songs usually are, as far as this person has such folders.
QStringList MediaFolders()
{
    QStringList found;
    for (const auto kind :
        { QStandardPaths::DownloadLocation, QStandardPaths::MusicLocation, QStandardPaths::MoviesLocation }) {
        const QString folder = QStandardPaths::writableLocation(kind);
        if (folder != QDir::homePath() && LookAt(folder)) // one that was switched off is the home
            found += folder;
    }
    return found;
}

// A name in another encoding is typed as it is read.
std::optional<FileEntry> Find(const QString& typed)
{
    if (const auto found = LookAt(typed))
        return found;
    for (const FolderName& each : NamesIn(FolderOfFile(typed))) {
        if (!each.Name.isValidUtf16() && ReadableNames(NameInFolder(each.Name)) == NameInFolder(typed))
            return LookAt(each.Name);
    }
    return {};
}

} // namespace

TFileDialog::TFileDialog(const char* dialogName, const TFileQuestion& question, QWidget* owner)
    : TDialog(dialogName, question.Caption.isEmpty() ? ActionOf(question) : question.Caption, owner)
    , question(question)
{
    AddWays();
    AddLists();
    name = &Edit("fileNameEdit", question.Kind == TFileQuestion::Folder ? folderName : fileName, {});
    connect(name, &QLineEdit::textChanged, list, &QTreeWidget::clearSelection);
    connect(name, &QLineEdit::textEdited, list, [this] { list->Select({}); }); // nor what is still to be listed
    AddSuggestions();

    types = &Choice("fileTypeCombo", fileType, {}, 0);
    const QStringList parts = question.Filter.split(u'|');
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2)
        types->addItem(parts[i], parts[i + 1]);
    if (types->count() == 0) {
        types->hide();
        findChild<QWidget*>("fileTypeComboLabel")->hide();
    }
    const auto filter = [this] { list->Filter(Mask(), showsHidden); };
    connect(types, &QComboBox::currentIndexChanged, this, filter);
    filter();

    Buttons({ { "OpenButton", ActionOf(question), Stay, [this] { accept(); } }, { "CancelButton", cancel, Cancel } });
    name->setFocus();
    resize(GrownWithText(*this, { 820, 520 })); // names of films are long
    GoTo(QDir::homePath());
}

void TFileDialog::AddWays()
{
    path = new QComboBox(this);
    connect(path, &QComboBox::activated, this, [this](int row) { GoTo(path->itemData(row).toString()); });
    QBoxLayout& line = AddField("Path", lookIn, *path);
    line.setStretchFactor(path, 1);
    const auto add = [&](QStyle::StandardPixmap icon, const char* hint, QKeySequence keys,
                         std::function<void()> click) {
        auto* button = new QToolButton(this);
        button->setIcon(style()->standardIcon(icon));
        button->setToolTip(QFileDialog::tr(hint));
        button->setShortcut(keys);
        button->setAutoRaise(true);
        connect(button, &QToolButton::clicked, this, std::move(click));
        line.addWidget(button);
    };
    const auto walk = [this](QStringList& from, QStringList& to) {
        if (from.isEmpty())
            return;
        to += Folder();
        list->GoTo(from.takeLast());
    };
    add(QStyle::SP_FileDialogBack, "Back", Qt::ALT | Qt::Key_Left, [=, this] { walk(past, future); });
    add(QStyle::SP_ArrowForward, "Forward", Qt::ALT | Qt::Key_Right, [=, this] { walk(future, past); });
    add(QStyle::SP_FileDialogToParent, "Parent Directory", Qt::ALT | Qt::Key_Up, [this] { GoUp(); });
    add(QStyle::SP_FileDialogNewFolder, "Create New Folder", {}, [this] { MakeFolder(); });
}

void TFileDialog::AddLists()
{
    auto* places = new QListWidget(this);
    places->setObjectName("Places");
    const int iconSize = style()->pixelMetric(QStyle::PM_SmallIconSize, nullptr, places);
    places->setIconSize({ iconSize, iconSize });
    const auto add = [=, this](int row, QStyle::StandardPixmap icon, const QString& caption, const QString& place) {
        auto* item = new QListWidgetItem(style()->standardIcon(icon), ReadableNames(caption));
        item->setData(Qt::UserRole, place);
        places->insertItem(row, item);
    };
    add(0, QStyle::SP_ComputerIcon, QFileSystemModel::tr("Computer"), "/");
    add(1, QStyle::SP_DirHomeIcon, NameInFolder(QDir::homePath()), QDir::homePath());
    for (const MountedDisc& disk : MountedDisks()) { // outer ones; few people know where they are mounted
        static constexpr QStringView outside[] = { u"/media/", u"/run/media/", u"/mnt/" };
        if (std::ranges::any_of(outside, [&](QStringView start) { return disk.Folder.startsWith(start); }))
            add(places->count(), QStyle::SP_DriveHDIcon, NameInFolder(disk.Folder), disk.Folder);
    }
    const auto fit = [places, widest = 12 * iconSize] { // a disk without a name is called by its long number
        places->setFixedWidth(std::min(places->sizeHintForColumn(0), widest) + 2 * Look::Margin);
    };
    fit();
    // One of them may hang.
    RunInBackground(this, MediaFolders, [=, this](const QStringList& folders) {
        int row = 2; // below the home
        for (const QString& folder : folders)
            add(row++, QStyle::SP_DirIcon, NameInFolder(folder), folder);
        fit();
    });
    places->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(places, &QListWidget::itemClicked, this,
        [this](const QListWidgetItem* item) { GoTo(item->data(Qt::UserRole).toString()); });

    list = new TFileList(this);
    list->Entered = [this] { FolderChanged(); };
    if (question.Kind == TFileQuestion::Files)
        list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    connect(list, &QTreeWidget::itemSelectionChanged, this, &TFileDialog::ShowMarked);
    connect(list, &QTreeWidget::itemDoubleClicked, this, [this] {
        const QString chosen = list->Selected().value(0);
        const auto known = list->Known(chosen);
        known && known->IsFolder ? GoTo(chosen) : accept();
    });
    list->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(list, &QWidget::customContextMenuRequested, this, &TFileDialog::ShowMenu);
    new QShortcut(Qt::Key_Backspace, list, this, &TFileDialog::GoUp, Qt::WidgetShortcut);
    new QShortcut(Qt::Key_F2, list, this, &TFileDialog::Rename, Qt::WidgetShortcut);
    new QShortcut(Qt::Key_Delete, list, this, &TFileDialog::Remove, Qt::WidgetShortcut);

    auto* row = new QHBoxLayout;
    row->addWidget(places);
    row->addWidget(list, 1);
    Rows().addLayout(row, 1);
}

// The marks count, not what the field says of them: it can't hold the names of very many.
void TFileDialog::ShowMarked()
{
    constexpr qsizetype mostNames = 100;
    const QStringList names = list->Selected();
    const bool areFolders = !names.isEmpty() && list->Known(names.first())->IsFolder;
    const bool areMany = !areFolders && names.size() > mostNames;
    name->setPlaceholderText(areMany ? markedFiles.With(QLocale::system().toString(names.size())) : QString());
    if (names.isEmpty() || areFolders != (question.Kind == TFileQuestion::Folder))
        return;
    const QSignalBlocker quiet(name); // or the marks would go
    if (const QString text = areMany ? QString() : TextOf(names);
        name->text() != text) // who types at once replaces the proposed one
        name->setText(text);
}

// Names that begin with what is typed, in whichever folder that leads to.
void TFileDialog::AddSuggestions()
{
    auto* names = new QStringListModel(this);
    auto* completer = new QCompleter(names, this);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    name->setCompleter(completer);
    connect(name, &QLineEdit::returnPressed, this, [this, completer] {
        if (completer->popup()->isVisible())  // else the default button hears of it
            Post(this, [this] { accept(); }); // with the suggestion that is written next
    });
    connect(name, &QLineEdit::textEdited, this, [=, this, last = QString("?")](const QString& typed) mutable {
        if (ComposesLetters()) {
            last.clear();
            return names->setStringList({});
        }
        const QString inside = typed.first(typed.lastIndexOf(u'/') + 1), read = WholeName(inside, Folder());
        if (const QString now = inside + u'\n' + read; std::exchange(last, now) == now)
            return;
        const auto find = [=, mask = Mask()] {
            QStringList found;
            for (const FolderName& entry : NamesIn(read)) {
                const QString each = NameInFolder(entry.Name);
                if (entry.Kind != FolderName::File || MatchesMask(each, mask))
                    found += inside + ReadableNames(each);
            }
            return found;
        };
        RunInBackground(this, find, [=, this](const QStringList& found) {
            names->setStringList(found);
            if (name->hasFocus() && name->text().startsWith(inside) && !name->text().isEmpty())
                completer->complete();
        });
    });
}

QString TFileDialog::Mask() const
{
    const QString mask = types->count() > 0 ? types->currentData().toString() : QString("*");
    return question.Kind == TFileQuestion::Folder ? QString() : mask;
}

void TFileDialog::GoTo(const QString& folder)
{
    const QString left = Folder();
    list->GoTo(QDir::cleanPath(folder));
    if (!isVisible() || left == Folder())
        return;
    past += left;
    future.clear();
}

void TFileDialog::GoUp() { GoTo(FolderOfFile(Folder().chopped(1))); }

void TFileDialog::FolderChanged()
{
    name->completer()->popup()->hide();
    if (question.Kind != TFileQuestion::NewFile) // it was one of the folder that is left
        name->clear();
    ShowMarked();
    path->clear();
    for (QString each = Folder();; each = FolderOfFile(each.chopped(1))) {
        path->addItem(style()->standardIcon(QStyle::SP_DirIcon), ReadableNames(each), each);
        if (each.size() <= 1)
            break;
    }
}

void TFileDialog::Propose(const QString& file)
{
    GoTo(FolderOfFile(file));
    name->setText(proposed = NameInFolder(file));
    name->selectAll();
    list->Select(file);
}

QString TFileDialog::Folder() const { return list->Folder(); }

QStringList TFileDialog::Chosen() const
{
    static const QRegularExpression between("\"\\s*\"");
    const QString typed = name->text().trimmed();
    QStringList names = list->Selected();
    // Those of some albums stand in quotation marks themselves.
    const bool isQuoted = typed.size() > 2 && typed.startsWith(u'"') && typed.endsWith(u'"');
    if (names.isEmpty() && isQuoted && !list->Known(WholeName(typed, Folder()))) {
        for (const QString& part : typed.sliced(1).chopped(1).split(between, Qt::SkipEmptyParts))
            names += WholeName(part, Folder());
    } else if (names.isEmpty() && !typed.isEmpty()) {
        names += WholeName(typed, Folder());
    } else if (names.isEmpty() && question.Kind == TFileQuestion::Folder) {
        names += QDir::cleanPath(Folder());
    }
    return names;
}

// What the list knows isn't looked at again, and what doesn't answer is taken at its word.
void TFileDialog::accept()
{
    constexpr int patience = 500; // ms
    const QStringList names = Chosen();
    if (names.isEmpty())
        return;
    using TFound = std::vector<std::optional<FileEntry>>;
    TFound known, assumed;
    for (const QString& each : names) {
        known.push_back(list->Known(each));
        assumed.push_back(FileEntry { each, question.Kind == TFileQuestion::Folder });
    }
    const auto judge = [this, names, now = ++attempt](const TFound& found) {
        if (now != attempt || !isVisible())
            return;
        attempt++;
        Judge(names, found);
    };
    if (std::ranges::all_of(known, [](const auto& each) { return each.has_value(); }))
        return judge(known);
    const auto look = [names] {
        TFound found;
        for (const QString& each : names)
            found.push_back(Find(each));
        return found;
    };
    RunInBackground(this, look, judge);
    QTimer::singleShot(patience, this, [judge, assumed] { judge(assumed); });
}

void TFileDialog::Judge(QStringList names, const std::vector<std::optional<FileEntry>>& found)
{
    for (qsizetype i = 0; i < names.size(); i++)
        names[i] = found[i] ? found[i]->Name : names[i];
    const bool wantsFolder = question.Kind == TFileQuestion::Folder;
    if (!wantsFolder && found.front() && found.front()->IsFolder) {
        if (list->Selected().isEmpty())
            name->setText(question.Kind == TFileQuestion::NewFile ? proposed : QString());
        return GoTo(names.front());
    }
    if (question.Kind == TFileQuestion::NewFile && found.front() && question.AsksToReplace)
        return AskToReplace(
            this, names.front(), [this, names] { Finish(names); }, [this, names] { Keep(names.front()); });
    for (qsizetype i = 0; question.Kind != TFileQuestion::NewFile && i < names.size(); i++) {
        if (!found[i] || found[i]->IsFolder != wantsFolder)
            return SayMissing(names[i]);
    }
    Finish(names);
}

// Whoever goes on with Enter would be led from one question to the other for ever.
void TFileDialog::Keep(const QString& file)
{
    const QStringList asked = Chosen();
    if (std::exchange(kept, asked) != asked) // the name may only want a letter more
        return;
    RunInBackground(
        this, [file] { return FreeName(file); },
        [this, asked](const QString& free) {
            if (isVisible() && Chosen() == asked)
                Propose(free);
        });
}

void TFileDialog::SayMissing(const QString& missing)
{
    RunInBackground(
        this, [missing] { return !LookAt(missing) && IsClosed(missing); },
        [this, missing](bool isClosed) {
            if (isClosed)
                return WideShowMessage(ReadableNames(missing) + '\n' + Texts::ClosedFolderMsg);
            WideShowMessage(QFileDialog::tr(question.Kind == TFileQuestion::Folder
                    ? "%1\nDirectory not found.\nPlease verify the correct directory name was given."
                    : "%1\nFile not found.\nPlease verify the correct file name was given.")
                                .arg(ReadableNames(missing)));
        });
}

// A message that came while the dialog is open would belong to it, and vanish with it.
void TFileDialog::Finish(const QStringList& names)
{
    TDialog::accept();
    OnChosen(names);
}

void TFileDialog::changeEvent(QEvent* event)
{
    TDialog::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        list->ReadAgain();
}

// ---- changes of the folder ------------------------------------------------------------------------

void TFileDialog::ShowMenu(const QPoint& place)
{
    const QStringList chosen = list->Selected();
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(QFileDialog::tr("&Rename"), this, &TFileDialog::Rename)->setEnabled(chosen.size() == 1);
    menu->addAction(QFileDialog::tr("&Delete"), this, &TFileDialog::Remove)->setEnabled(!chosen.isEmpty());
    menu->addSeparator();
    QAction* hidden = menu->addAction(QFileDialog::tr("Show &hidden files"), this, [this] {
        showsHidden = !showsHidden;
        list->Filter(Mask(), showsHidden);
    });
    hidden->setCheckable(true);
    hidden->setChecked(showsHidden);
    menu->addAction(QFileDialog::tr("&New Folder"), this, [this] { MakeFolder(); });
    menu->popup(list->viewport()->mapToGlobal(place));
}

void TFileDialog::Rename()
{
    const QStringList chosen = list->Selected();
    if (chosen.size() != 1)
        return;
    const QString old = chosen.first(), shown = ReadableNames(NameInFolder(old));
    const auto then = [this, old](const QString& typed) {
        const QString renamed = FolderOfFile(old) + typed;
        Change([old, renamed] { return RenameFile(old, renamed); }, renamed);
    };
    InputQueryWide(this, QFileDialog::tr("&Rename").remove(u'&'), fileName, shown, then,
        shown.size() - ExtensionOfFile(shown).size());
}

void TFileDialog::Remove()
{
    const QStringList chosen = list->Selected();
    if (chosen.isEmpty())
        return;
    QStringList names;
    for (const QString& name : chosen)
        names += NameInFolder(name);
    WideAsk(this, deleteQuestion.With(ReadableNames(FirstOf(names))),
        [this, chosen] { Change([chosen] { return std::ranges::all_of(chosen, SendToRecycleBin); }, {}); });
}

void TFileDialog::MakeFolder()
{
    InputQueryWide(this, QFileDialog::tr("Create New Folder"), folderName, QFileDialog::tr("New Folder"),
        [this, inside = Folder()](
            const QString& typed) { Change([made = inside + typed] { return MakeFolders(made); }, inside + typed); });
}

void TFileDialog::Change(std::function<bool()> change, const QString& result)
{
    const auto work = [change = std::move(change)] { return change() ? QString() : qt_error_string(errno); };
    RunInBackground(this, work, [this, result](const QString& error) {
        if (!error.isEmpty())
            return WideShowMessage(error);
        if (result.isEmpty() && question.Kind != TFileQuestion::NewFile) // it named what is gone
            name->clear();
        list->Select(result);
        list->ReadAgain();
    });
}
