#include "forms/filters/FilterProblems.h"

#include "core/texts/MessageTable.h"
#include "filterbase/PlugInModule.h"
#include "forms/information/PropertyPageForm.h"
#include "platform/graph/FilterGraph.h"
#include "platform/text/FileName.h"
#include "widgets/MessageForm.h"

#include <algorithm>

namespace {

constexpr TMessage noSettings { "FilterHasNoSettingsMsg", "이 필터에는 설정이 없습니다." };
constexpr TMessage hasCrashed { "FilterModuleCrashedMsg",
    "이 모듈을 시험하다가 프로그램이 종료된 적이 있어 쓰지 않습니다." };

// A filter is called by its name in a graph.
struct TExhibit {
    explicit TExhibit(const std::shared_ptr<Filter>& filter, const QString& name) { (void)Graph->Add(filter, name); }
    ~TExhibit() { FilterGraph::LetGo(std::move(Graph)); }

    std::shared_ptr<FilterGraph> Graph = std::make_shared<FilterGraph>();
};

} // namespace

void ShowModuleProblem(const QString& text, const QString& fileName)
{
    QString why;
    for (const TPlugInProblem& problem : PlugInProblems()) {
        if (problem.FileName == fileName)
            why = problem.HasCrashed ? hasCrashed.Text() : problem.Why;
    }
    WideShowMessage(why.isEmpty() ? text : text + "\n\n" + ReadableNames(why));
}

void ShowSettingsOfNew(const std::shared_ptr<Filter>& filter, const QString& name, QWidget* owner)
{
    const auto exhibit = std::make_shared<TExhibit>(filter, name);
    if (!ShowFilterPropertyPages(*filter, owner))
        WideShowMessage(noSettings);
    else if (auto* form = OpenForm<TPropertyPageForm>(*owner))
        QObject::connect(form, &QObject::destroyed, form, [exhibit] {});
}
