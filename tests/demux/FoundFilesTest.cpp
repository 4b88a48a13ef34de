// The files of found/ once brought a parser down or kept it for ever. ./fuzz puts them there.

#include "demux/Parsers.h"
#include "tests/KeepMedia.h"
#include "tests/demux/AgainstFfprobe.h"
#include "tests/demux/Exercise.h"

TEST(FoundFiles, HarmNoParser)
{
    for (const QFileInfo& file : QDir(TEST_FILES "/found").entryInfoList(QDir::Files)) {
        for (const TParserKind& parser : AllParsers()) {
            if (parser.Probe) {
                EXPECT_NO_THROW(ExerciseParser(parser.Probe, BytesOfFile(file.filePath())))
                    << parser.Name << ", " << file.fileName().toStdString();
            }
        }
    }
}
