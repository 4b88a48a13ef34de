// What somebody has asked for, with all that it leads to: workers look names up, and an item opens in several steps.
// What is begun during a step belongs to its errand; who lets it go on later keeps the errand until then. On the
// interface thread.
#pragma once

#include <QString>

#include <functional>
#include <memory>

class TErrand {
public:
    // `over` comes once, when nothing that `begin` has led to is under way any more; perhaps at once. The problem is
    // empty, or why it failed.
    using TOver = std::function<void(const QString& problem)>;
    static void Run(const std::function<void()>& begin, TOver over);
    ~TErrand();

    static std::shared_ptr<TErrand> Current(); // null: nobody waits for what is done now
    static void Fail(const QString& problem);  // of the current one
    void Cancel();                             // something else has taken its place

    class TStep {
    public:
        explicit TStep(std::shared_ptr<TErrand> errand); // null: nobody waits for what follows
        ~TStep();
        TStep(const TStep&) = delete;
        TStep& operator=(const TStep&) = delete;

    private:
        std::shared_ptr<TErrand> before;
    };

private:
    void End();

    QString problem;
    bool isCancelled = false;
    TOver over; // unset: it has only begun
};
