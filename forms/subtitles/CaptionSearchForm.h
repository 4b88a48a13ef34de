// Searches a site for subtitles and opens or saves what it lists. A second page opens other searches in the browser.
#pragma once

#include "platform/threads/Inquiry.h"
#include "widgets/Dialog.h"

class QTabWidget;
class QTreeWidget;
class TSubtitleArchive;
class TSubtitleSite;
struct TPlayer;

class TCaptionSearchForm : public TDialog {
public:
    explicit TCaptionSearchForm(TPlayer& player);

    void done(int result) override;

private:
    QWidget* MakeSitePage();
    QWidget* MakeTemplatePage();
    TSubtitleSite Site() const;
    QString SelectedUrl() const;
    void ShowState();

    void Search();
    void Open();
    void OpenArchive(const QString& url, const std::shared_ptr<const TSubtitleArchive>& archive);
    template <class Read> void OpenTrack(const QString& url, bool thenClose, Read read);
    void SaveAs(const QString& url, bool thenClose);
    void Download(const QString& url, std::function<void(const QByteArray&)> then);
    bool Succeeded(const QString& what, const QString& problem); // it says the problem

    TPlayer& player;
    QTabWidget* pages;
    QLineEdit *address = nullptr, *word = nullptr;
    QTreeWidget* results = nullptr;
    QLabel* note = nullptr;
    TRadioGroup* modes = nullptr;
    QCheckBox* autoSave = nullptr;
    std::vector<QLineEdit*> templates;

    QString wantedFor; // the item that was open when a download began
    Inquiry search, transfer;
};
