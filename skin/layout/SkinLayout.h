// What one layout file has put into one window: panels, and the controls that stand on them. The main window, the
// playlist and the control box each have one.
#pragma once

#include "core/settings/IniFile.h"
#include "filterbase/pictures/Pixels.h"
#include "skin/controls/SkinPanel.h"

#include <QCursor>
#include <QObject>
#include <QPointer>

#include <map>
#include <optional>
#include <vector>

class SizeMove;
class TSkinAudioVisual;
class TSkinButton;
class TSkinHost;
class TSkinLabel;
class TSkinPicLabel;
class TSkinSlider;
class TSkinSplitter;
class TSkinStatic;
class TSkinTabControl;
class TSkinWebControl;
class TFlashMovie;

// The window's own section.
struct TSkinInfo {
    int SkinRoundRect = 0; // diameter of the window's corners
    int SkinSizeFixed = 0; // 0 no; 2 only the width changes, 3 only the height, another number neither
    QSize MinimumSize { 200, 0 };
    QString Title; // while nothing is open
    bool NotUsingAudioVisual = false;
    bool BackStretch = true;
    QColor BackColor = Qt::black;
    int SkinWidth = -1, SkinHeight = -1; // of the stage; -1: as it is
    QString BackBitmap;
    bool UseInactiveMode = false; // buttons may show whether the window is active
};

// A picture over the idle stage; an animated one has frames in columns and rows.
struct TSkinLogo {
    TPixels Picture;
    QRect Place;                                      // negative places and sizes below 1 count from the far edges
    enum TMode { Centred, Stretched } Mode = Centred; // another number: tiled
    QSize Frame;
    int Columns = 1, Rows = 1;
    int Ticks = 0; // of 100 ms for each frame; 0: not animated
};

class TSkinLayout : public QObject {
public:
    // Panels stand on `panelParent`: the main window itself, the area of the others. Controls without a panel of
    // their own stand on `area`.
    TSkinLayout(QWidget& panelParent, TSkinPanel& area, TSkinHost& host);
    ~TSkinLayout() override;

    // `knowsInfo` is called as soon as Info is right, before the controls are made.
    void Build(const TIniFile& file, bool isForSound, const std::function<void()>& knowsInfo = {});
    void Clear();

    void SetWindowActive(bool active);
    void Recolour();   // loads every picture again, in the colours of the theme
    void ShowPanels(); // those that are open
    void HidePopups();

    // Opens a panel and closes the others of its group, or turns a panel on and off.
    void ChangePanel(TSkinPanel* panel);
    void ArrangeAround(const TSkinPanel& panel); // after its size or visibility has changed

    // A key of the section "INFO", for the windows that have keys of their own.
    int InfoInteger(QStringView key, int standard) const;
    QString InfoText(QStringView key, const QString& standard) const;

    bool HasAnimation() const;

    std::function<void()> OnSkinChange; // of a side window: another skin was put on, so it builds again
    std::function<void()> OnMainChange; // of a side window: the main one wears another layout
    std::function<void()> OnClear;      // before the controls go: what only stands on them must leave
    std::function<void()> OnBuilt, OnRecolour;

    TSkinInfo Info;
    std::vector<TSkinPanel*> Panels; // in the order of the layout, like all of these
    std::vector<TSkinButton*> Buttons;
    std::vector<TSkinStatic*> Statics;
    std::vector<TSkinSlider*> Sliders, TrackBars;
    std::vector<TSkinLabel*> Labels;
    std::vector<TSkinPicLabel*> PicLabels;
    std::vector<TSkinAudioVisual*> Visuals;
    std::vector<TSkinTabControl*> TabControls;
    std::vector<TFlashMovie*> FlashControls;
    std::vector<TSkinWebControl*> WebControls;
    std::vector<TSkinLogo> Logos;
    std::map<QString, QStringList> UserMenus; // the names of their items; "-" is a line

    QWidget& Form;
    SizeMove& Mover;

private:
    friend class TSkinLayoutBuilder;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void ShowEdgeCursor(QWidget* under, Qt::Edges edges);

    QWidget& panelParent;
    TSkinPanel& area;
    TSkinHost& host;
    TIniFile file;
    QString infoSection;
    std::vector<std::pair<QString, TPixels*>> pictures; // to be recoloured

    QPointer<QWidget> edgeWidget; // wears a sizing cursor instead of its own
    std::optional<QCursor> ownCursor;
};
