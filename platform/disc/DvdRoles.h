// What the source of a DVD can tell and can be asked to do, and what it asks of the decoder that draws sub-pictures.
#pragma once

#include "platform/disc/DvdContents.h"

#include <QPoint>
#include <QRect>

#include <array>

// What is on the screen.
struct DvdPlace {
    enum Kind { Menu, Title, End };

    Kind Domain = Menu;
    int TitleNumber = 0; // from 1, like the next
    int Chapter = 0;
    Time Position = 0; // in the title
    int Angle = 1;
    int Button = 0;        // the chosen one; 0: there are none
    bool HasBegun = false; // false: nothing of the disc has been seen yet
};

// Where a disc was left.
struct DvdState {
    int TitleNumber = 0;
    Time Position = 0;
    int Angle = 1;
    int Sound = -1, Subpicture = -1; // among those of the title; -1: as the disc says
    bool ShowsSubpictures = false;
};

// All answer at once, from any thread.
class IDvdInfo {
public:
    virtual ~IDvdInfo() = default;
    virtual DvdPlace Place() const = 0;
    virtual const DvdContents& Contents() const = 0;
    virtual int CurrentSound() const = 0;      // among those of the title; -1: none of them
    virtual int CurrentSubpicture() const = 0; // the same
    virtual bool ShowsSubpictures() const = 0;
    virtual int ScanSpeed() const = 0; // as IDvdControl::Scan has it
};

// Each call returns at once and is carried out later; what the disc doesn't have or doesn't allow changes nothing.
class IDvdControl {
public:
    virtual ~IDvdControl() = default;

    enum Menu { TitleMenu = 2, RootMenu, SubpictureMenu, AudioMenu, AngleMenu, ChapterMenu }; // the disc's numbers
    virtual void ShowMenu(Menu menu) = 0;
    virtual void Resume() = 0; // back from a menu to the film

    virtual void PlayTitle(int title, int chapter) = 0;
    virtual void StepChapter(int by) = 0;
    virtual void SeekTo(Time position) = 0; // in the title
    virtual void GoOnAt(const DvdState& state) = 0;

    // Pictures at this many times the usual speed, without sound; below 0 backwards. 1: it plays.
    virtual void Scan(int speed) = 0;

    virtual void ChooseSound(int index) = 0;
    virtual void ChooseSubpicture(int index) = 0;
    virtual void ShowSubpictures(bool show) = 0;
    virtual void ChooseAngle(int angle) = 0;
    // Two letters each, for discs that ask; empty: as it is.
    virtual void PreferLanguages(const QString& menus, const QString& sound, const QString& subpictures) = 0;

    // A menu's buttons. Points are in the stored picture.
    enum Direction { Up = 1, Down, Left, Right };
    virtual void MoveButton(Direction direction) = 0;
    virtual void PressButton() = 0;
    virtual void PointAt(QPoint point) = 0;
    virtual void PressAt(QPoint point) = 0;
    virtual bool HasButtonAt(QPoint point) const = 0; // at once
};

// The chosen button of a menu: inside its rectangle a sub-picture has other colours.
struct DvdHighlight {
    Time Start = 0;       // stream time, from which it holds
    QRect Area = {};      // empty: none is chosen
    uint32_t Colours = 0; // four places in the palette and four opacities, of 4 bits each, from colour 3 down to 0
    bool operator==(const DvdHighlight&) const = default;
};

// The input for sub-pictures. Any thread.
class ISubpictureInput {
public:
    virtual ~ISubpictureInput() = default;
    virtual void SetPalette(const std::array<uint32_t, 16>& palette) = 0; // 0, Y, Cr, Cb; for what comes from now on
    virtual void SetHighlight(const DvdHighlight& highlight) = 0;         // a picture at rest is shown again
    virtual void ShowAll(bool all) = 0;                                   // else only those that the disc insists on
};
