// Asks for files or a folder. Unlike the toolkit's it waits for no file system, neither when it lists or closes nor
// while a name is typed.
#pragma once

#include "forms/tools/FileQuestion.h"
#include "widgets/Dialog.h"

class TFileList;

class TFileDialog : public TDialog {
public:
    TFileDialog(const char* name, const TFileQuestion& question, QWidget* owner);

    void GoTo(const QString& folder);
    void Propose(const QString& file); // one of a folder, or a new one
    QString Folder() const;            // with its "/" at the end
    QStringList Chosen() const;        // the selected ones, else what is typed

    QComboBox& Types() const { return *types; } // the parts of the filter; their data are masks

    std::function<void(const QStringList&)> OnChosen; // when the dialog has closed

    void accept() override;

protected:
    void changeEvent(QEvent* event) override;

private:
    void AddWays();
    void AddLists();
    void ShowMarked();
    void AddSuggestions();
    QString Mask() const;
    void GoUp();
    void FolderChanged();
    void ShowMenu(const QPoint& place);
    void Rename();
    void Remove();
    void MakeFolder();
    void Change(std::function<bool()> change, const QString& result);
    void Judge(QStringList names, const std::vector<std::optional<FileEntry>>& found);
    void Keep(const QString& file);
    void SayMissing(const QString& missing);
    void Finish(const QStringList& names);

    const TFileQuestion question;
    QComboBox* path = nullptr;
    TFileList* list = nullptr;
    QLineEdit* name = nullptr;
    QComboBox* types = nullptr;
    QStringList past, future; // folders, the latest last
    bool showsHidden = false;
    int attempt = 0;  // to accept; an answer to an earlier one is dropped
    QStringList kept; // files that were not to be replaced
    QString proposed; // for a new file; who types the name of a folder goes there with it
};
