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

size_t TakeBytes(char* bytes, size_t size, size_t count, void* to)
{
    return size_t(std::max<qint64>(static_cast<TDownloading*>(to)->Part.write(bytes, qint64(size * count)), 0));
}

int TellProgress(void* of, curl_off_t total, curl_off_t now, curl_off_t, curl_off_t)
{
    auto& download = *static_cast<TDownloading*>(of);
    if (download.Stop.stop_requested())
        return 1;
    const int percent = total > 0 ? int(now * 100 / total) : 0;
    if (percent != std::exchange(download.Percent, percent))
        download.Tell(percent);
    return 0;
}

void Fetch(TDownloading& download)
{
    const QString partName = download.FileName + ".part";
    const TWebRequest handle = MakeWebRequest(download.Url);
    if (!handle || !OpenFile(download.Part, partName, QIODevice::WriteOnly | QIODevice::Truncate))
        return;
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(handle.get(), option, value); };
    set(CURLOPT_FAILONERROR, 1L);
    set(CURLOPT_WRITEFUNCTION, TakeBytes);
    set(CURLOPT_WRITEDATA, &download);
    set(CURLOPT_XFERINFOFUNCTION, TellProgress);
    set(CURLOPT_XFERINFODATA, &download);
    const bool hasCome = curl_easy_perform(handle.get()) == CURLE_OK && download.Part.flush();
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
    download->Tell = [form](int percent) {
        const auto show = [form, percent] {
            if (form)
                form->progress.setValue(percent);
        };
        if (QObject* const interface = QCoreApplication::instance())
            Post(interface, show);
    };
    const auto waiting = std::make_shared<QEventLoop>();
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
