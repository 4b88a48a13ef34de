// Fetches an address into a file, and shows how far it is.
#pragma once

#include "widgets/Dialog.h"

#include <stop_token>

class QProgressBar;

class TUrlDownloadForm : public TDialog {
public:
    // Any thread. It returns when the file is there, whole, or won't come: the server fails, or a person has had
    // enough. Then what was there stays.
    static bool DownloadUrlToFile(const QString& url, const QString& caption, const QString& fileName);

private:
    TUrlDownloadForm(const QString& url, const QString& caption);

    QProgressBar& progress;
    std::stop_source ends;
};
