// The desktop's trash: https://specifications.freedesktop.org/trash-spec/1.0/
#pragma once

#include <QString>

// Says whether the disk that a file lies on has a trash, and room for the note that each file needs there; a trash is
// made where there is none yet. It may block.
bool HasRecycleBin(const QString& name);

// False: the file is where it was, and errno says why. ENOTSUP: its file system has no trash, and none can be made.
// It may block.
bool SendToRecycleBin(const QString& name);
