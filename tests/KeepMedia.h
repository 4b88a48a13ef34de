// ./fuzz begins with the media that the tests have made. One file of each program includes this.
#pragma once

#include "tests/Media.h"

#include <QDirIterator>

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
static const auto* const keepsMedia = testing::AddGlobalTestEnvironment(new TKeepMedia); // which owns it
