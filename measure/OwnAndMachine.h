// For what measures the player's own filters beside the machine's. The program starts itself for each turn, so that
// memory and the first calls count for both alike.
#pragma once

#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>

// Takes decoded samples: one while it is paused, and then as fast as they come.
class TSink : public RendererFilter {
public:
    explicit TSink(const Guid& major)
        : major(major)
    {
    }

private:
    bool AcceptsInput(const MediaType& type) const override
    {
        const bool isPlain = type.subtype == MEDIASUBTYPE_IYUV || type.subtype == MEDIASUBTYPE_IEEE_FLOAT
            || type.subtype == MEDIASUBTYPE_PCM;
        return type.major == major && isPlain;
    }
    Result Receive(SampleRef) override
    {
        SetReady();
        return WaitForStreamTime(0) ? S_OK : S_FALSE;
    }

    const Guid major;
};

inline double Since(const QElapsedTimer& clock) { return double(clock.nsecsElapsed()) / 1e6; } // ms

// The program answers "FILM own" and "FILM machine" with a row of numbers. Here are their medians; none: it has failed.
struct TOwnAndMachine {
    double Own = 0, Machine = 0;
};
inline std::vector<TOwnAndMachine> MeasureBoth(const QString& film, int rounds)
{
    std::vector<std::vector<double>> own, machine; // by the place in the row
    for (int round = 0; round < 2 * rounds; round++) {
        const bool isOwn = round % 2 == 0;
        QProcess child;
        child.start(QCoreApplication::applicationFilePath(), { film, isOwn ? "own" : "machine" });
        if (!child.waitForFinished(120'000) || child.exitStatus() != QProcess::NormalExit || child.exitCode() != 0)
            return {};
        const QByteArrayList numbers = child.readAllStandardOutput().split(' ');
        auto& figures = isOwn ? own : machine;
        figures.resize(size_t(numbers.size()));
        for (size_t i = 0; i < figures.size(); i++)
            figures[i].push_back(numbers[qsizetype(i)].toDouble());
    }
    const auto median = [](std::vector<double>& figures) {
        std::ranges::sort(figures);
        return figures[figures.size() / 2];
    };
    std::vector<TOwnAndMachine> medians;
    for (size_t i = 0; i < own.size(); i++)
        medians.push_back({ median(own[i]), median(machine[i]) });
    return medians;
}
