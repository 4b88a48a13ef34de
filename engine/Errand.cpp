#include "engine/Errand.h"

#include "core/texts/MessageTable.h"
#include "platform/threads/Post.h"

#include <QCoreApplication>

static std::shared_ptr<TErrand> current;

void TErrand::Run(const std::function<void()>& begin, TOver over)
{
    const auto errand = std::make_shared<TErrand>();
    {
        const TStep step(errand);
        begin();
    }
    if (errand.use_count() == 1 || errand->isCancelled)
        over(errand->problem);
    else
        errand->over = std::move(over);
}

TErrand::~TErrand() { End(); }

// Perhaps in the middle of somebody else's step.
void TErrand::End()
{
    if (QObject* interface = over ? QCoreApplication::instance() : nullptr)
        Post(interface, [over = std::exchange(over, {}), problem = problem] { over(problem); });
}

std::shared_ptr<TErrand> TErrand::Current() { return current; }

void TErrand::Fail(const QString& problem)
{
    if (current && current->problem.isEmpty())
        current->problem = problem;
}

void TErrand::Cancel()
{
    constexpr TMessage cancelled { "ErrandCancelledMsg", "취소되었습니다." };
    problem = cancelled;
    isCancelled = true;
    End(); // a worker that hangs may keep it for ever
}

TErrand::TStep::TStep(std::shared_ptr<TErrand> errand)
    : before(std::exchange(current, std::move(errand)))
{
}

TErrand::TStep::~TStep() { current = std::move(before); }
