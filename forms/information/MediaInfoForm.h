// What is playing now: its decoders, their formats, and the whole report.
#pragma once

#include "forms/information/PlayInfoText.h"
#include "forms/information/ReportParts.h"

class TMediaInfoForm : public TDialog {
public:
    explicit TMediaInfoForm(TPlayer& player);

    void FillMediaInfoForm(); // again; the file is analysed only once

private:
    struct TChainBox {
        QPushButton* Decoder;
        QLabel* Format;
    };
    TChainBox AddChainBox(
        const char* name, const QString& caption, const std::array<const char*, 4>& controls, const TChainInfo& chain);

    TPlayer& player;
    TPlayInfo info;
    QStringList slowLines; // about the program, the file and the machine
    TChainBox video, audio;
    TReportMemo* memo;
    Inquiry inquiry;
};
