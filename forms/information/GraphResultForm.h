// forms/information/GraphResultForm.h
// Why an item doesn't play: a plain sentence first, then a report to pass on.
#pragma once

#include "engine/GraphReport.h"
#include "forms/information/ReportParts.h"

// The head of the report: what is wrong, with which file, and what that file seems to be.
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
    static TFindings Examine(const QString& fileName);
    QStringList ReportLines() const;

    const TGraphReport why;
    const QStringList playbackLines;
    std::optional<TFindings> findings;
    QComboBox* pins;
    TReportMemo* memo;
    TInquiry inquiry;
};
