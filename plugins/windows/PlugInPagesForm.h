// The preferences of plug-ins: each may add pages, whose controls are its own.
#pragma once

#include "widgets/Dialog.h"

class QListWidget;
struct VTLPage;

class TPlugInPagesForm : public TDialog {
public:
    explicit TPlugInPagesForm(QWidget* owner);

    // Who adds a page keeps the record until it is removed, and may free it then. Only the showing waits a little, so a
    // plug-in may ask for it while it starts.
    void PostAddPage(VTLPage* page);
    void PostRemovePage(VTLPage* page); // nothing happens for an unknown one, which may be freed
    void PostShowPage(VTLPage* page);   // an unknown one only shows the window

    void RemovePagesOf(const void* library); // as LibraryOf names it

    bool HasPages() const;
    void Open() { PostShowPage(nullptr); }

private:
    struct TPage {
        VTLPage* Record = nullptr;
        std::shared_ptr<void> Library = {}; // stays loaded for its sake
    };
    enum TPageMessage { AddPage, RemovePage, ShowPage };
    void WMPageProc(TPageMessage message, VTLPage* record);
    void Remove(std::vector<TPage>::iterator page);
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
