// Makes the controls of a layout, one section after the other.
#pragma once

#include "skin/layout/SkinLayout.h"
#include "skin/package/SkinPackage.h"

class TBaseSkinControl;

class TSkinLayoutBuilder {
public:
    TSkinLayoutBuilder(TSkinLayout& layout, bool isForSound)
        : layout(layout)
        , isForSound(isForSound)
    {
    }

    void Build(const QString& sectionName);

private:
    // Reads the keys of the section that is being built.
    bool Has(const char* key) const;
    QString Text(const char* key, const QString& standard = {}) const;
    int Integer(const char* key, int standard = 0) const; // "$" starts a hexadecimal number, as "0x" does
    int Pixels(const char* key, int standard = 0) const;
    bool Boolean(const char* key, bool standard = false) const { return Integer(key, standard) != 0; }
    QColor Color(const char* key, QColor standard) const; // blue first
    TDrawMode DrawMode(TDrawMode standard) const { return TDrawMode(Integer("Transparent", int(standard))); }
    void Picture(const char* key, TPixels& picture, bool isOptional = false);
    void CountPixels(TPixels& picture);
    bool IsBeyondReason() const { return pixelsLeft < 0 || workLeft < 0; }
    TSkinPlace Place() const;

    void BuildInfo();
    void BuildPanel();
    void BuildSplitter(TSkinPanel& panel);
    void BuildStatic();
    void BuildButton();
    void BuildSlider();
    void BuildTrackBar();
    void BuildLabel();
    void BuildNumLabel();
    void BuildAudioVisual();
    void BuildFlashControl();
    void BuildWebControl();
    void BuildTabControl();
    void BuildLogo();
    void BuildUserMenu();

    TSkinPanel* FindPanel(const QString& name) const;
    TSkinPanel& ParentPanel() const;
    QWidget& ParentOfPanel() const;
    QWidget* OwnControl(const QString& name) const;
    void ReadCommon(TBaseSkinControl& control);
    void ReadHint(TBaseSkinControl& control);
    void ReadCursor(QWidget& control);
    int TimeLabelKind(int kind, QString& tagString, int least) const;

    TSkinLayout& layout;
    const bool isForSound;
    QString section;
    int64_t pixelsLeft = TSkinPackage::MostPixels; // for panels too
    // What controls cost: panels are windows of their own, labels look for fonts, and pages and films have much to do.
    enum { light = 1, heavy = 20, veryHeavy = 1200 };
    int workLeft = 3000; // many times that of the built-in skin's largest layout
};
