/*
 * Shows the value names of a settings key as a list of folders, and adds or removes them directly
 * in that key. Changes end in FoldersChanged(), which reads the key into the list again and calls
 * Delayed if it is set. The derived pages choose the key, and the one for subtitles adds a button
 * for a bare folder name.
 */
#include "prefs/own/ConfigFolderListForm.h"

#include "core/texts/MessageTable.h"
#include "engine/Player.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "widgets/Dialog.h"

#include <QHBoxLayout>
#include <QListWidget>
#include <QPushButton>

TConfigFolderListForm::TConfigFolderListForm(TPlayer& player, TPageRows rows, const TSettingsKey& key)
    : TBaseConfigForm(player, rows)
    , buttons(new QVBoxLayout)
    , key(key)
    , list(new QListWidget(this))
{
    constexpr int linesShown = 6;
    list->setObjectName("Folders");
    list->setFixedHeight(linesShown * fontMetrics().lineSpacing());
    auto* line = new QHBoxLayout;
    auto* side = new QVBoxLayout;
    // This layout sits above the remove button, so a button that a derived page adds later still
    // lands beside "AddButton".
    side->addLayout(buttons);
    AddButton(*buttons, "AddButton", "추가...", [this] {
        AskForFiles(this, { .Kind = TFileQuestion::Folder }, [this](const QStringList& names) { Add(names.value(0)); });
    });
    removeButton = &AddButton(*side, "RemoveButton", "빼기", [this] {
        // The row number serves as index into the key's names, so the list must keep their order.
        // With no row marked, value(-1) is empty and nothing is deleted.
        if (const QString name = this->key.GetValueNames().value(list->currentRow()); !name.isEmpty())
            this->key.DeleteValue(name);
        FoldersChanged();
    });
    side->addStretch();
    line->addWidget(list, 1);
    line->addLayout(side);
    AddField("Folders", "추가 폴더", *line);
}

void TConfigFolderListForm::Add(const QString& folder)
{
    // The folder is the value's name and its data stays empty. An empty folder stores nothing.
    if (!folder.isEmpty())
        key.WriteString(folder, {});
    FoldersChanged();
}

void TConfigFolderListForm::FoldersChanged()
{
    Refresh();
    if (Delayed)
        Delayed();
}

void TConfigFolderListForm::Refresh()
{
    // Read before clear(), which loses the current row.
    const int marked = list->currentRow();
    list->clear();
    for (const QString& folder : key.GetValueNames())
        list->addItem(ReadableNames(folder));
    // Keeps the mark near its place: if the last of three rows goes, marked is 2, count is 2, and
    // row 1 is chosen. An empty list gives -1, which means no row.
    list->setCurrentRow(std::min(std::max(marked, 0), list->count() - 1));
    removeButton->setEnabled(list->count() > 0);
    TBaseConfigForm::Refresh();
}

void TConfigFolderListForm::RestoreDefaults()
{
    // The names are collected before the loop begins to delete them from the key.
    const QStringList folders = key.GetValueNames();
    for (const QString& folder : folders)
        key.DeleteValue(folder);
    // Delayed isn't called when there was nothing to remove.
    if (!folders.isEmpty())
        FoldersChanged();
    TBaseConfigForm::RestoreDefaults();
}

TConfigFindingForm::TConfigFindingForm(TPlayer& player, TPageRows rows)
    : TConfigFolderListForm(player, rows, player.Settings->OpenIdentity().Open("CaptionFolderList"))
{
    AddButton(*buttons, "NameButton", "영상 옆의 폴더...", [this] {
        constexpr TMessage prompt { "CfgFolderNameMsg", "영상 옆에 있는 폴더의 이름:" };
        InputQueryWide(this, window()->windowTitle(), prompt, {}, [this](const QString& name) { Add(name.trimmed()); });
    });
}

TConfigSlideShowForm::TConfigSlideShowForm(TPlayer& player, TPageRows rows)
    : TConfigFolderListForm(player, rows, player.Settings->OpenIdentity().Open("SVAddFolderList"))
{
}
