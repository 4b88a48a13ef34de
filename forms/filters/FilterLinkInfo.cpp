#include "forms/filters/FilterLinkInfo.h"

#include "core/texts/MessageTable.h"
#include "forms/information/ModuleReport.h"
#include "forms/information/ReportParts.h"
#include "platform/text/FileName.h"
#include "widgets/DialogPlaces.h"
#include "widgets/FrontWindow.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QVBoxLayout>

constexpr TMessage graphLinkingFilter { "GraphLinkingFilter", "필터를 연결하는 중" };
constexpr TMessage graphLinkedFilter { "GraphLinkedFilter", "필터를 연결했습니다" };

TFilterLinkInfo::TFilterLinkInfo(
    const TFilterLink& link, std::function<void(TBuilderPrompts::TGoOn)> then, QWidget* owner)
    : TDialog("FilterLinkInfo", {}, owner)
    , then(std::move(then))
{
    QLabel& name = Label("Label1", ReadableNames(link.Name));
    QLabel& classId = Label("Label2", GuidText(link.ClassID));
    for (QLabel* each : { &name, &classId }) {
        each->setProperty("IsData", true);
        each->setTextFormat(Qt::PlainText);
    }
    if (link.IsConnected) {
        QPalette colors = name.palette();
        colors.setColor(QPalette::WindowText, Look::Lamp);
        name.setPalette(colors);
    }
    auto* module = new TReportMemo("Memo1", this);
    module->SetLines(BuildModuleReport(link.ClassID).Text.trimmed().split('\n'));
    Rows().addWidget(module, 1);
    QCheckBox& hides = Check("CheckBox1", "이 파일에서는 더 보지 않음", false);
    QCheckBox& ends = Check("CheckBox2", "프로그램이 끝날 때까지 보지 않음", false);
    Buttons({ { "Button1", "확인", Accept } });
    connect(this, &QDialog::finished, this, [this, &hides, &ends] {
        answer = ends.isChecked() ? TBuilderPrompts::NeverAgain
            : hides.isChecked()   ? TBuilderPrompts::HideInThisGraph
                                  : TBuilderPrompts::ShowNext;
    });
    resize(GrownWithText(*this, { 520, 400 }));
}

TFilterPrompts::TFilterPrompts()
{
    TBuilderPrompts::ShowFilterLinkInfo = [](const TFilterLink& link,
                                              std::function<void(TBuilderPrompts::TGoOn)> then) {
        auto* form = new TFilterLinkInfo(link, std::move(then), FrontWindow());
        form->Show();
        form->setWindowTitle(link.IsConnected ? graphLinkedFilter : graphLinkingFilter);
    };
    TBuilderPrompts::HideFilterLinkInfo = [] {
        for (QWidget* each : QApplication::topLevelWidgets()) {
            if (auto* form = dynamic_cast<TFilterLinkInfo*>(each))
                form->close();
        }
    };
    TBuilderPrompts::KeepOut = [](const QString& question, std::function<void(bool)> then) {
        WideMessageDlg(question, WarningMessage, YesButton | NoButton,
            [then](TMessageButton answer) { then(answer == YesButton); });
    };
}

TFilterPrompts::~TFilterPrompts()
{
    TBuilderPrompts::ShowFilterLinkInfo = {};
    TBuilderPrompts::HideFilterLinkInfo = {};
    TBuilderPrompts::KeepOut = {};
}
