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
    "이 모듈을 시험하다가 프로그램이 비정상 종료된 적이 있어 사용하지 않습니다." };
constexpr TMessage tryAgain { "FilterModuleAgainMsg", "그래도 다시 시험할까요?" };

std::optional<TPlugInProblem> ProblemOf(const QString& fileName)
{
    const std::vector<TPlugInProblem> problems = PlugInProblems();
    const auto found = std::ranges::find(problems, fileName, &TPlugInProblem::FileName);
    return found == problems.end() ? std::nullopt : std::optional(*found);
}

// A filter is called by its name in a graph.
struct TExhibit {
    explicit TExhibit(const std::shared_ptr<Filter>& filter, const QString& name) { (void)Graph->Add(filter, name); }
    ~TExhibit() { FilterGraph::LetGo(std::move(Graph)); }

    std::shared_ptr<FilterGraph> Graph = std::make_shared<FilterGraph>();
};

} // namespace

QString ModuleProblem(const QString& fileName)
{
    const auto problem = ProblemOf(fileName);
    return !problem ? QString() : problem->HasCrashed ? hasCrashed.Text() : problem->Why;
}

void ShowModuleProblem(const QString& text, const QString& fileName)
{
    const QString why = ModuleProblem(fileName);
    WideShowMessage(why.isEmpty() ? text : text + "\n\n" + ReadableNames(why));
}

void UseModule(const QString& fileName, const QString& failure, std::function<bool()> use)
{
    if (use())
        return;
    const auto problem = ProblemOf(fileName);
    if (!problem || !problem->HasCrashed)
        return ShowModuleProblem(failure, fileName);
    WideMessageDlg(
        hasCrashed.Text() + '\n' + tryAgain, WarningMessage, YesButton | NoButton, [=](TMessageButton answer) {
            if (answer != YesButton)
                return;
            TryPlugInAgain(fileName);
            if (!use())
                ShowModuleProblem(failure, fileName);
        });
}

void ShowSettingsOfNew(const std::shared_ptr<Filter>& filter, const QString& name, QWidget* owner)
{
    const auto exhibit = std::make_shared<TExhibit>(filter, name);
    if (!ShowFilterPropertyPages(*filter, owner)) {
        WideShowMessage(noSettings);
        return;
    }
    const QWidget* form = OpenForm<TPropertyPageForm>(*owner);
    const QWidget* user = form ? form : owner; // a filter's own window may stand as long as its owner
    QObject::connect(user, &QObject::destroyed, user, [exhibit] {});
}
