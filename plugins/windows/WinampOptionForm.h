// plugins/windows/WinampOptionForm.h
// The preferences of plug-ins: each may add pages, whose controls are its own.
#pragma once

#include "widgets/Dialog.h"

class QListWidget;
struct VTLPage;

class TWinampOptionForm : public TDialog {
public:
    explicit TWinampOptionForm(QWidget* owner);

    // These take effect a little later, so a plug-in may call them while it starts. Who adds a page keeps the record
    // until it is removed.
    void PostAddPage(VTLPage* page);
    void PostRemovePage(VTLPage* page);
    void PostShowPage(VTLPage* page); // an unknown one only shows the window

    bool HasPages() const;
    void Open() { PostShowPage(nullptr); }

private:
    struct TPage {
        VTLPage* Record = nullptr;
        std::shared_ptr<void> Library = {}; // stays loaded for its sake
    };
    enum TPageMessage { AddPage, RemovePage, ShowPage };
    void PostPage(TPageMessage message, VTLPage* record);
    void WMPageProc(TPageMessage message, const TPage& page);
    void TreeView1Change();
    void ClosePage();

    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    std::vector<TPage> pages; // a row of the list each
    QListWidget* TreeView1;
    QWidget* Panel1;
    VTLPage* shownPage = nullptr;
    unsigned long pageWindow = 0; // its own; 0: it has made none
};
