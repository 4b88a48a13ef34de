// What ./fuzz runs. FUZZ_TARGET names a row of the table of parsers, or the sniffer.

#include "demux/Parsers.h"
#include "filterbase/formats/ContainerFormat.h"
#include "sources/readers/FormatSniffer.h"
#include "tests/demux/Exercise.h"

namespace {

void Sniff(const QByteArray& bytes)
{
    TMemorySource source(bytes);
    SniffFormat(source);
    DetectContainerFormat(bytes);
}

std::function<void(const QByteArray&)> TargetNamed(const QByteArray& name)
{
    if (name == "sniffer")
        return Sniff;
    for (const TParserKind& parser : AllParsers()) {
        if (name == parser.Name && parser.Probe)
            return [probe = parser.Probe](const QByteArray& bytes) { ExerciseParser(probe, bytes); };
    }
    qCritical("FUZZ_TARGET: there is no parser \"%s\"", name.constData());
    std::exit(1);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const auto target = TargetNamed(qgetenv("FUZZ_TARGET"));
    target(QByteArray::fromRawData(reinterpret_cast<const char*>(data), qsizetype(size)));
    return 0;
}
