#include "forms/tools/OpenDialog.h"

#include "core/settings/SettingsStore.h"
#include "core/texts/SharedTexts.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "engine/Player.h"
#include "forms/tools/DirectGoForm.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"
#include "playlist/PlayList.h"
#include "widgets/Captions.h"
#include "widgets/Look.h"
#include "widgets/Translator.h"

#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QStandardPaths>
#include <QTreeView>

constexpr TMessage openDlgCurFileAddMsg { "OpenDlgCurFileAddMsg", "현재 파일 추가" };
constexpr TMessage openDlgCurDirAddMsg { "OpenDlgCurDirAddMsg", "현재 폴더 추가" };
constexpr TMessage openDlgEditDirectGo { "OpenDlgEditDirectGo", "바로 가기 설정..." };
constexpr TMessage openDlgDirectGoMsg { "OpenDlgDirectGoMsg", "바로 가기" };
constexpr TMessage openDlgSeamlessPlayback { "OpenDlgSeamlessPlayback", "끊김 없이 이어 재생" };

static constexpr TMessage foreignNames { "OpenDlgForeignNames", "다른 문자 인코딩의 이름:" };

TWideOpenDialog& ShowOpenDialog(TPlayer& player, const QString& chosen)
{
    if (auto* open = player.Window->findChild<QDialog*>("OpenDialog", Qt::FindDirectChildrenOnly))
        return static_cast<TWideOpenDialog&>(*open);
    WearLook();
    auto* dialog = new TWideOpenDialog(player, *player.Settings, player.Window);
    dialog->OnChosen = [&player, dialog](const QStringList& names) {
        dialog->OnlyAdds ? player.Queue->Add(names) : player.Queue->Open({ names });
    };
    const QString& playing = player.Now.FileName;
    const QString last = playing.isEmpty() ? player.Settings->OpenIdentity().ReadString("LastFileName") : playing;
    ShowWhenFound(*dialog,
        FirstPlaceOf({ chosen, player.Opening->Options.InitFolder, FolderOfFile(last),
            QStandardPaths::writableLocation(QStandardPaths::MoviesLocation) + '/' }));
    return *dialog;
}

TWideOpenDialog::TWideOpenDialog(TPlayer& player, TSettingsStore& settings, QWidget* owner)
    : QFileDialog(owner, {}, QDir::homePath())
    , player(player)
    , settings(settings)
{
    setObjectName("OpenDialog");
    PrepareFileDialog(*this, { .Kind = TFileQuestion::Files, .Filter = player.Opening->FileTypes.OpenDialogFilter() });
    connect(this, &QDialog::finished, this, [this] { setObjectName({}); }); // another may open before it is gone
    AddForeignNames();
    AddButtons();
    TTranslator::ApplyLanguage(*this);
    connect(this, &QFileDialog::filesSelected, this, [this] { OnChosen(ChosenNames()); });

    // To the dialog an empty name is the folder itself. Chosen along with files, it would keep them from being opened.
    auto* list = findChild<QTreeView*>("treeView");
    if (auto* name = findChild<QLineEdit*>("fileNameEdit"); name && list) {
        connect(name, &QLineEdit::textChanged, list, [list](const QString& text) {
            if (text.isEmpty())
                list->selectionModel()->clearSelection();
        });
    }
}

// ---- names in another encoding --------------------------------------------------------------------

// Old archives and discs bring names that aren't UTF-8, and the toolkit's list leaves them out.
void TWideOpenDialog::AddForeignNames()
{
    auto* label = new QLabel(foreignNames, this);
    foreign = new QListWidget(this);
    foreign->setSelectionMode(QAbstractItemView::ExtendedSelection);
    foreign->setMaximumHeight(5 * fontMetrics().height());
    if (auto* grid = qobject_cast<QGridLayout*>(layout())) {
        grid->addWidget(label, grid->rowCount(), 0, 1, -1);
        grid->addWidget(foreign, grid->rowCount(), 0, 1, -1);
    }
    const auto list = [this, label] {
        label->hide();
        foreign->hide();
        foreign->clear();
        const auto names = std::make_shared<QStringList>();
        const QString folder = directory().absolutePath();
        player.PlayList->InBackground(
            [names, folder] {
                for (const FolderName& entry : NamesIn(folder)) {
                    if (!entry.Name.isValidUtf16())
                        *names += entry.Name;
                }
            },
            [this, label, names, folder, dialog = QPointer(this)] {
                if (!dialog || folder != directory().absolutePath())
                    return;
                for (const QString& name : *names) {
                    auto* item = new QListWidgetItem(ReadableNames(NameInFolder(name)), foreign);
                    item->setData(Qt::UserRole, name);
                }
                label->setVisible(!names->isEmpty());
                foreign->setVisible(!names->isEmpty());
            });
    };
    connect(this, &QFileDialog::directoryEntered, this, list);
    connect(foreign, &QListWidget::itemActivated, this, [this] {
        OnChosen(ChosenNames());
        reject();
    });
    label->hide();
    foreign->hide();
}

QStringList TWideOpenDialog::ChosenNames() const
{
    QStringList names;
    for (const QString& name : selectedFiles()) {
        if (name != directory().absolutePath()) // it stands for no choice
            names += name;
    }
    for (const QListWidgetItem* item : foreign->selectedItems())
        names += item->data(Qt::UserRole).toString();
    return names;
}

// ---- the strip of buttons -------------------------------------------------------------------------

void TWideOpenDialog::AddButtons()
{
    auto* row = new QHBoxLayout;
    const auto add = [&](const TMessage& text) {
        auto* button = new QPushButton(text, this);
        button->setAutoDefault(false);
        row->addWidget(button);
        return button;
    };
    directGo = new QMenu(this);
    add(openDlgDirectGoMsg)->setMenu(directGo);
    connect(directGo, &QMenu::aboutToShow, this, [this] { FillDirectGo(); });
    connect(add(Texts::OpenDlgAllFileMsg), &QPushButton::clicked, this, [this] { OpenAll(false); });
    connect(add(Texts::OpenDlgAllFileWithFolderMsg), &QPushButton::clicked, this, [this] { OpenAll(true); });
    connect(add(openDlgSeamlessPlayback), &QPushButton::clicked, this, [this] { PlayJoined(); });
    row->addStretch();
    if (auto* grid = qobject_cast<QGridLayout*>(layout()))
        grid->addLayout(row, grid->rowCount(), 0, 1, -1);
}

// ---- stored folders and files ---------------------------------------------------------------------

void TWideOpenDialog::FillDirectGo()
{
    const TSettingsKey stored = settings.OpenIdentity().Open("OpenList");
    directGo->clear();
    const QString chosen = ChosenNames().value(0);
    directGo->addAction(openDlgCurFileAddMsg, this, [stored, chosen] { StoreDirectGo(stored, chosen); })
        ->setEnabled(!chosen.isEmpty());
    directGo->addAction(
        openDlgCurDirAddMsg, this, [this, stored] { StoreDirectGo(stored, directory().absolutePath()); });
    directGo->addAction(openDlgEditDirectGo, this, [this, stored] { (new TDirectGoForm(stored, this))->Show(); });
    directGo->addSeparator();
    const QStringList names = stored.GetValueNames();
    for (int i = 0; i < names.size(); i++) {
        const QString text = Numbered(i, DirectGoCaption(stored, names[i]));
        directGo->addAction(text, this, [this, name = names[i]] { GoTo(name); })->setToolTip(names[i]);
    }
}

void TWideOpenDialog::GoTo(const QString& name) { ShowWhenFound(*this, FirstPlaceOf({ name })); }

// ---- more than the chosen files -------------------------------------------------------------------

void TWideOpenDialog::OpenAll(bool withSubfolders)
{
    OpenFolder(
        player, directory().absolutePath(), withSubfolders, OnlyAdds ? TFolderUse::Enqueue : TFolderUse::PlayByMode);
    reject();
}

void TWideOpenDialog::PlayJoined()
{
    QStringList names = ChosenNames();
    names.removeIf([](const QString& name) { return !FileExists(name); });
    if (names.isEmpty())
        return;
    std::sort(names.begin(), names.end(),
        [](const QString& one, const QString& other) { return CompareNatural(one, other) < 0; });
    TOpenRequest request;
    request.FileName = names.first();
    request.JoinedParts = names;
    ResetToDefaultAlbum(player);
    player.PlayList->AddEntry({ request.FileName });
    player.Opening->Open(std::move(request));
    reject();
}
