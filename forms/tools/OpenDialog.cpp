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
#include "platform/threads/Background.h"
#include "playlist/PlayList.h"
#include "widgets/Captions.h"

#include <QBoxLayout>
#include <QMenu>
#include <QPushButton>
#include <QStandardPaths>

constexpr TMessage openDlgCurFileAddMsg { "OpenDlgCurFileAddMsg", "현재 파일 추가" };
constexpr TMessage openDlgCurDirAddMsg { "OpenDlgCurDirAddMsg", "현재 폴더 추가" };
constexpr TMessage openDlgEditDirectGo { "OpenDlgEditDirectGo", "바로 가기 설정..." };
constexpr TMessage openDlgDirectGoMsg { "OpenDlgDirectGoMsg", "바로 가기" };
constexpr TMessage openDlgSeamlessPlayback { "OpenDlgSeamlessPlayback", "끊김 없이 이어 재생" };

TWideOpenDialog& ShowOpenDialog(TPlayer& player, const QString& chosen, QWidget* owner)
{
    if (!owner)
        owner = player.Window;
    if (auto* open = owner->findChild<QDialog*>("OpenDialog", Qt::FindDirectChildrenOnly))
        return static_cast<TWideOpenDialog&>(*open);
    auto* dialog = new TWideOpenDialog(player, *player.Settings, owner);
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
    : TFileDialog(
        "OpenDialog", { .Kind = TFileQuestion::Files, .Filter = player.Opening->FileTypes.OpenDialogFilter() }, owner)
    , player(player)
    , settings(settings)
{
    connect(this, &QDialog::finished, this, [this] { setObjectName({}); }); // another may open before it is gone
    AddButtons();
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
    Rows().addLayout(row);
}

// ---- stored folders and files ---------------------------------------------------------------------

void TWideOpenDialog::FillDirectGo()
{
    const TSettingsKey stored = settings.OpenIdentity().Open("OpenList");
    directGo->clear();
    const QString chosen = Chosen().value(0);
    directGo->addAction(openDlgCurFileAddMsg, this, [stored, chosen] { StoreDirectGo(stored, chosen); })
        ->setEnabled(!chosen.isEmpty());
    directGo->addAction(openDlgCurDirAddMsg, this, [this, stored] { StoreDirectGo(stored, Folder()); });
    directGo->addAction(openDlgEditDirectGo, this, [this, stored] { (new TDirectGoForm(stored, this))->Show(); });
    directGo->addSeparator();
    const QStringList names = stored.GetValueNames();
    for (int i = 0; i < names.size(); i++) {
        const QString text = Numbered(i, DirectGoCaption(stored, names[i]));
        directGo->addAction(text, this, [this, name = names[i]] { ShowWhenFound(*this, FirstPlaceOf({ name })); })
            ->setToolTip(names[i]);
    }
}

// ---- more than the chosen files -------------------------------------------------------------------

void TWideOpenDialog::OpenAll(bool withSubfolders)
{
    OpenFolder(player, Folder(), withSubfolders, OnlyAdds ? TFolderUse::Enqueue : TFolderUse::PlayByMode);
    reject();
}

void TWideOpenDialog::PlayJoined()
{
    const auto find = [names = Chosen()]() mutable {
        names.removeIf([](const QString& name) { return !FileExists(name); });
        std::ranges::sort(
            names, [](const QString& one, const QString& other) { return CompareNatural(one, other) < 0; });
        return names;
    };
    RunInBackground(this, find, [this](const QStringList& names) {
        if (names.isEmpty())
            return;
        TOpenRequest request;
        request.FileName = names.first();
        request.JoinedParts = names;
        ResetToDefaultAlbum(player);
        player.PlayList->AddEntry({ request.FileName });
        player.Opening->Open(std::move(request));
        reject();
    });
}
