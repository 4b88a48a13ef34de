// What the playlist and the control box share: a frameless window beside the main one. It wears a layout of the skin,
// sticks to its neighbours, and comes back in its place. The last lines of an heir's constructor are
//
//     LoadSkin();
//     RestorePlace({ 360, 453 }); // at 100 %
#pragma once

#include "commands/MenuNode.h"
#include "filterbase/pictures/Pixels.h"
#include "skin/package/SkinScale.h"
#include "skin/window/SidePlace.h"

#include <QWidget>

#include <functional>
#include <memory>
#include <optional>

class TIniFile;
class TSkinButton;
class TSkinHost;
class TSkinLayout;
class TSkinPanel;
struct TSkinPlace;

class TSideWindow : public QWidget {
public:
    struct TKind {
        const char* Name;       // of the window: its section in language files
        const char* AreaName;   // of the panel that fills it, for layouts
        const char* Prefix;     // of the settings of its place: "PL"
        const char* LayoutName; // a skin may have one for each mode: "AudioPlayList.ini"
        const char* Background; // unless the layout names another picture
        bool IsSizable;         // then its size is stored too
    };
    TSideWindow(TPlayer& player, const TKind& kind, TOption<int>& alpha);
    ~TSideWindow() override;

    // Another layout of the same skin; empty: the one that was asked for last. What stands already is only recoloured.
    void LoadSkin(const QString& layoutName = {});
    TSkinLayout& Layout() const { return *layout; }

    void Appear();                                    // with the keys, if the player has them
    TSidePlace* Place() const { return place.get(); } // none while it is docked
    void DockIn(QWidget* panel);                      // which it fills; null: it is a window again

    void PopupSystemMenu(QWidget* control);
    std::function<void()> OnClose; // a person has closed it

    // A skin's own menus name the rows of this window with a "*" in front.
    std::optional<TMenuNode> FindOwnRow(const QString& name);
    static TSideWindow* Around(QWidget* control); // null: it stands in none

protected:
    // The window's own buttons wear the picture that is named after them, and send a command.
    TSkinButton& AddButton(TSkinPanel& panel, const char* name, QStringView command, const TSkinPlace& place);
    void RestorePlace(QSize size);

    virtual void ShowDefaultLayout() { }              // before a layout goes; the own buttons are shown already
    virtual void SkinLoaded() { }                     // a layout was built or recoloured; `Background` is right
    virtual void ActiveChanged() { }                  // see `IsActive`
    virtual TMenuNode::TRows OwnRows() { return {}; } // other than those of the system menu; see `OwnRow`
    bool IsActive() const { return isActive; }

    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override; // the player's keys

    TPlayer& player;
    TSkinPanel& Area; // `OnPaint` is the heir's
    TPixels Background;
    TSkinScale Scale; // of a size that nobody has chosen; the heir knows it when the skin is loaded

private:
    TMenuNode SystemMenu();
    void LoadPictures();
    void UpdateRegion();
    void SetActive(bool active);

    const TKind kind;
    TOption<int>& alpha;
    std::unique_ptr<TSkinLayout> layout;
    std::vector<TSkinButton*> buttons;
    QString asked, built; // names of layouts
    QSize usual;          // at 100 %
    std::unique_ptr<TSidePlace> place;
    bool isActive = true;
    bool isMainClosed = false;
};

// The layout that a side window would wear now, and the name of its file. None: the skin has no such thing.
std::optional<TIniFile> LoadSideLayout(TSkinHost& skin, QString& name, bool hasVariants);

// A row or sub-menu of a side window, with its caption from that window's section of the language file.
TMenuNode OwnRow(const char* form, TMenuNode row);

// From 100 % down to 10 %.
TMenuNode AlphaLevels(const QString& name, const QString& caption, const QString& prefix, TOption<int>& alpha);
