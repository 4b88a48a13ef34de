// Why an item doesn't play, in two sentences. Behind a button stands a report to pass on.
#pragma once

#include "engine/GraphReport.h"
#include "forms/information/ReportParts.h"

class TErrorInfoForm : public QWidget {
public:
    TErrorInfoForm(const TGraphReport& why, QWidget* parent);
};

class TGraphResultForm : public TDialog {
public:
    TGraphResultForm(const TGraphReport& why, QStringList playbackLines, QWidget* owner);

    QString CodecSearchAddress() const;

private:
    struct TFindings {
        bool IsMissing = false;
        std::optional<QByteArray> FirstBytes; // none: nothing can be read
        QStringList FileLines, ProgramLines;
    };
    void Examine(bool isForReport);
    void AddDetails();
    void ShowDetails();
    QStringList ReportLines() const;

    const TGraphReport why;
    const QStringList playbackLines;
    std::optional<TFindings> findings;
    QWidget* details;
    QComboBox* pins = nullptr; // none: every stream found its filters
    TReportMemo* memo;
    Inquiry inquiry;
};
