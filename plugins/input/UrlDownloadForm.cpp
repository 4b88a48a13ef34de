/*
 * Downloads an address into a file behind a dialog with a progress bar, while the caller waits as
 * for a plain function. The transfer runs in the background on a shared TDownloading; the
 * interface's thread meanwhile sits in an event loop of its own and so goes on drawing and taking
 * clicks. When the dialog is destroyed it requests a stop, which the transfer looks at with each
 * progress call. The bytes go into a ".part" file that takes the real name only after all of them
 * have come.
 */
#include "plugins/input/UrlDownloadForm.h"

#include "engine/WebRequest.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "plugins/messages/InterfaceCalls.h"
#include "widgets/FrontWindow.h"

#include <QBoxLayout>
#include <QCoreApplication>
#include <QEventLoop>
#include <QLabel>
#include <QPointer>
#include <QProgressBar>

namespace {

struct TDownloading {
    QString Url, FileName;
    std::stop_token Stop;
    std::function<void(int percent)> Tell;

    QFile Part;
    int Percent = 0;
    bool IsDone = false;
};

void Fetch(TDownloading& download)
{
    const QString partName = download.FileName + ".part";
    TWebRequest request(download.Url);
    if (!OpenFile(download.Part, partName, QIODevice::WriteOnly | QIODevice::Truncate))
        return;
    // Without this a server's error page, as for a 404, would be kept as the file.
    request.Set(CURLOPT_FAILONERROR, 1L);
    request.OnBytes = [&](QByteArrayView bytes) {
        return download.Part.write(bytes.data(), bytes.size()) == bytes.size();
    };
    request.OnProgress = [&](int64_t total, int64_t now) {
        // 300 of 1200 bytes give 25, and an unknown total gives 0. Only a change is told, so that
        // the interface doesn't get an event for each call.
        const int percent = total > 0 ? int(now * 100 / total) : 0;
        if (percent != std::exchange(download.Percent, percent))
            download.Tell(percent);
        return !download.Stop.stop_requested();
    };
    // Bytes may still wait in the buffer, and a full disk may show only here, before the old file
    // is replaced.
    const bool hasCome = request.Perform() == CURLE_OK && download.Part.flush();
    download.Part.close();
    download.IsDone =
        hasCome && std::rename(NativeName(partName).constData(), NativeName(download.FileName).constData()) == 0;
    if (!download.IsDone)
        RemoveFile(partName);
}

} // namespace

TUrlDownloadForm::TUrlDownloadForm(const QString& url, const QString& caption)
    : TDialog("UrlDownloadForm", caption.isEmpty() ? "내려받기" : caption, FrontWindow())
    , progress(*new QProgressBar(this))
{
    Label("UrlLabel", url).setWordWrap(true);
    Rows().addWidget(&progress);
    Buttons({ { "CancelButton", "취소", Cancel } });
    connect(this, &QObject::destroyed, [ends = ends]() mutable { ends.request_stop(); }); // closed, or with its owner
}

bool TUrlDownloadForm::DownloadUrlToFile(const QString& url, const QString& caption, const QString& fileName)
{
    QObject* const application = QCoreApplication::instance();
    if (!application)
        return false;
    if (QThread::currentThread() != application->thread()) {
        bool isDone = false;
        DoOnInterface([&] { isDone = DownloadUrlToFile(url, caption, fileName); }); // it may wait for this very thread
        return isDone;
    }

    const QPointer form = new TUrlDownloadForm(url, caption);
    const auto download = std::make_shared<TDownloading>();
    download->Url = url;
    download->FileName = fileName;
    download->Stop = form->ends.get_token();
    // Called on the background thread. The form is looked at only in the posted work, on the
    // thread that also deletes it.
    download->Tell = [form](int percent) {
        const auto show = [form, percent] {
            if (form)
                form->progress.setValue(percent);
        };
        if (QObject* const interface = QCoreApplication::instance())
            Post(interface, show);
    };
    const auto waiting = std::make_shared<QEventLoop>();
    // Shared, as the loop may return before the download has ended, and the closing work still
    // writes here then.
    const auto isDone = std::make_shared<bool>(false);
    form->Show();
    RunInBackground([download] { Fetch(*download); },
        [waiting, download, isDone] {
            *isDone = download->IsDone;
            waiting->quit();
        });
    waiting->exec(); // it also returns when the program ends
    if (form)
        form->close();
    return *isDone;
}
