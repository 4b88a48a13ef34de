// The files of found/ once brought a parser down or kept it for ever. ./fuzz puts them there.

#include "demux/Parsers.h"
#include "tests/demux/AgainstFfprobe.h"
#include "tests/demux/Exercise.h"

#include <QDirIterator>

namespace {

// ./fuzz begins with the media that the tests have made.
class TKeepMedia : public testing::Environment {
    void TearDown() override
    {
        const QString to = qEnvironmentVariable("KEEP_MEDIA");
        for (QDirIterator made(Folder(), QDir::Files, QDirIterator::Subdirectories); !to.isEmpty() && made.hasNext();) {
            const QFileInfo file = made.nextFileInfo();
            QFile::copy(file.filePath(), to + "/" + file.fileName());
        }
    }
};
const auto* const keepsMedia = testing::AddGlobalTestEnvironment(new TKeepMedia); // which owns it

} // namespace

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
