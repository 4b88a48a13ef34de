// Sets up how visualisations follow each other by themselves, and the list of those that take turns. What is marked is
// shown. Meanwhile nothing changes by itself.
#pragma once

#include "audio/AutoVisList.h"
#include "audio/VisualOptions.h"
#include "widgets/Dialog.h"

class QButtonGroup;
class QTreeWidget;
struct TPlayer;

class TAutoVisForm : public TDialog {
public:
    explicit TAutoVisForm(TPlayer& player);

    void done(int result) override; // stores it, however the form is left

private:
    struct TRadio {
        const char* Name;
        const char* Text;
    };
    QButtonGroup& AddRadios(
        QBoxLayout& line, const char* name, const QString& caption, std::vector<TRadio> radios, int chosen);
    void AddList();
    void AddEntry(TVisualChoice choice);
    void PopupVisuals();
    void Move(int by);
    void EnableButtons();

    TPlayer& player;
    TVisualOptions& options;
    QButtonGroup* mode;
    QButtonGroup* order;
    QButtonGroup* timeMode;
    QSpinBox* SpinEdit1;
    QTreeWidget* XPListView1;
};
