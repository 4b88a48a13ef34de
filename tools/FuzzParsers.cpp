// What ./fuzz runs. FUZZ_TARGET names a row of the table of parsers, or of the exercises.

#include "demux/Parsers.h"
#include "tests/Exercise.h"
#include "tests/demux/Exercise.h"

namespace {

std::function<void(const QByteArray&)> TargetNamed(const QByteArray& name)
{
    // Exercises are searched first, so one of them would hide a parser of the same name.
    for (const auto exercises : { SourceExercises(), SubtitleExercises(), SkinExercises() }) {
        for (const TExercise& exercise : exercises) {
            if (name == exercise.Name)
                return exercise.Feed;
        }
    }
    for (const TParserKind& parser : AllParsers()) {
        // A parser without a Probe can't be run here and counts as unknown.
        if (name == parser.Name && parser.Probe)
            return [probe = parser.Probe](const QByteArray& bytes) { ExerciseParser(probe, bytes); };
    }
    qCritical("FUZZ_TARGET: there is no target \"%s\"", name.constData());
    std::exit(1);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // Looked up once, at the first input, so an unknown name ends the run there.
    static const auto target = TargetNamed(qgetenv("FUZZ_TARGET"));
    // The bytes aren't copied: they belong to the fuzzer and are good for this call only.
    target(QByteArray::fromRawData(reinterpret_cast<const char*>(data), qsizetype(size)));
    return 0;
}
