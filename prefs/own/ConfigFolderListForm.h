// Pages that end in a list of folders. The store has them as the names of a key's values.
#pragma once

#include "core/settings/SettingsStore.h"
#include "prefs/BaseConfigForm.h"

class QListWidget;

class TConfigFolderListForm : public TBaseConfigForm {
public:
    void Refresh() override;
    void RestoreDefaults() override;

protected:
    TConfigFolderListForm(TPlayer& player, TPageRows rows, const TSettingsKey& key);
    void Add(const QString& folder);

    QBoxLayout* buttons;

private:
    void FoldersChanged();

    const TSettingsKey key;
    QListWidget* list;
    QPushButton* removeButton;
};

// Where subtitles are looked for. A name without a path is a folder beside the film.
class TConfigFindingForm : public TConfigFolderListForm {
public:
    TConfigFindingForm(TPlayer& player, TPageRows rows);
};

// Where the slide show finds further pictures.
class TConfigSlideShowForm : public TConfigFolderListForm {
public:
    TConfigSlideShowForm(TPlayer& player, TPageRows rows);
};
