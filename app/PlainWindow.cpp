#include "app/PlainWindow.h"

#include "core/MessageTable.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/text/FileName.h"
#include "platform/threads/Post.h"

#include <QApplication>
#include <QDragEnterEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QMimeData>
#include <QPointer>
#include <QWindow>

#include <thread>

namespace {

constexpr Time seekStep = 5 * second;
constexpr int volumeStep = 200; // hundredths of a decibel
constexpr int quietest = -6000;

QString SentenceFor(Result result, const QString& fileName)
{
    const QString name = NameInFolder(fileName) + "\n";
    switch (result) {
    case VFW_E_NOT_FOUND:
        return name + Texts::ErrorMessage2;
    case VFW_E_INVALID_FILE_FORMAT:
        return name + Texts::ErrorMessage1;
    case VFW_E_CANNOT_RENDER:
        return name + Texts::ErrorMessage3;
    default:
        return name + Texts::DontOpenFile;
    }
}

template <class Role> std::shared_ptr<Role> FindRole(const std::shared_ptr<FilterGraph>& graph)
{
    if (graph) {
        for (const auto& filter : graph->Filters()) {
            if (auto found = Query<Role>(filter))
                return found;
        }
    }
    return nullptr;
}

} // namespace

PlainWindow::PlainWindow()
    : sentence(new QLabel(this))
{
    setAcceptDrops(true);
    setAttribute(Qt::WA_NativeWindow);
    setStyleSheet("PlainWindow { background: black } QLabel { background: black; color: white; font-size: 14pt }");
    setAttribute(Qt::WA_StyledBackground);
    sentence->setAlignment(Qt::AlignCenter);
    sentence->setWordWrap(true);
    sentence->setAttribute(Qt::WA_NativeWindow); // above the picture
    sentence->hide();
    resize(960, 540);
    winId();
    screen = std::make_shared<Screen>(windowHandle());
}

PlainWindow::~PlainWindow() { Close(); }

// ---- opening --------------------------------------------------------------------------------------

void PlainWindow::Open(const QString& fileName)
{
    FilterGraph::LetGo(std::move(opening));
    opening = std::make_shared<FilterGraph>();
    // Files may take as long as they like: the job has its own graph, and nobody waits for it.
    std::thread([window = QPointer(this), job = opening, fileName]() mutable {
        const Result result = RenderFile(*job, fileName);
        Post(qApp, [window, job = std::move(job), fileName, result] {
            if (window && window->opening == job)
                window->Adopt(job, fileName, result);
        });
    }).detach();
}

void PlainWindow::Adopt(std::shared_ptr<FilterGraph> opened, const QString& fileName, Result result)
{
    opening.reset();
    Close();
    setWindowTitle(NameInFolder(fileName));
    if (Failed(result)) {
        FilterGraph::LetGo(std::move(opened));
        Say(SentenceFor(result, fileName));
        return;
    }
    Say({});
    graph = std::move(opened);
    if (const auto target = FindRole<IPictureTarget>(graph))
        target->SetScreen(screen);
    ChangeVolume(0);
    PlacePicture();
    graph->OnEvent([this] { PostOnce(this, EC_COMPLETE, [this] { HandleEvents(); }); });
    (void)graph->Run();
}

void PlainWindow::Close()
{
    FilterGraph::LetGo(std::move(opening));
    FilterGraph::LetGo(std::move(graph));
    screen->Clear();
}

void PlainWindow::HandleEvents()
{
    while (const auto event = graph ? graph->NextEvent() : std::nullopt) {
        if (event->code == EC_VIDEO_SIZE_CHANGED)
            PlacePicture();
    }
}

void PlainWindow::Say(const QString& text)
{
    sentence->setText(text);
    sentence->setVisible(!text.isEmpty());
    if (!text.isEmpty())
        qWarning("%s", qPrintable(text));
}

// ---- the picture ----------------------------------------------------------------------------------

void PlainWindow::PlacePicture()
{
    const auto picture = FindRole<IBasicVideo>(graph);
    const QSize aspect = picture ? picture->PreferredAspectRatio() : QSize();
    QRect place(QPoint(), aspect.isEmpty() ? size() : aspect.scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(rect().center());
    screen->SetPlace(place);
}

void PlainWindow::resizeEvent(QResizeEvent*)
{
    sentence->setGeometry(rect());
    PlacePicture();
}

void PlainWindow::ToggleFullScreen() { setWindowState(windowState() ^ Qt::WindowFullScreen); }

void PlainWindow::mouseDoubleClickEvent(QMouseEvent*) { ToggleFullScreen(); }

// ---- keys -----------------------------------------------------------------------------------------

void PlainWindow::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Space:
        if (graph)
            (void)(graph->GetState() == State::Running ? graph->Pause() : graph->Run());
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        ToggleFullScreen();
        break;
    case Qt::Key_Escape:
        isFullScreen() ? ToggleFullScreen() : (void)close();
        break;
    case Qt::Key_Left:
        Seek(-seekStep, event->isAutoRepeat());
        break;
    case Qt::Key_Right:
        Seek(seekStep, event->isAutoRepeat());
        break;
    case Qt::Key_Up:
        ChangeVolume(volumeStep);
        break;
    case Qt::Key_Down:
        ChangeVolume(-volumeStep);
        break;
    default:
        QWidget::keyPressEvent(event);
    }
}

void PlainWindow::keyReleaseEvent(QKeyEvent* event)
{
    if (!event->isAutoRepeat() && std::exchange(isSeeking, false) && graph)
        (void)graph->Seek(graph->Position()); // the exact picture, after the key frames
}

void PlainWindow::Seek(Time by, bool isHeld)
{
    if (!graph || !graph->Duration())
        return;
    isSeeking |= isHeld;
    const Time target = std::clamp<Time>(graph->Position() + by, 0, graph->Duration());
    (void)graph->Seek(target, isHeld ? FilterGraph::SeekTo::KeyFrame : FilterGraph::SeekTo::Exactly);
}

void PlainWindow::ChangeVolume(int by)
{
    volume = std::clamp(volume + by, quietest, 0);
    if (const auto sound = FindRole<IBasicAudio>(graph))
        (void)sound->SetVolume(volume == quietest ? -10000 : volume);
}

// ---- dropped files --------------------------------------------------------------------------------

void PlainWindow::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->mimeData()->hasUrls())
        event->acceptProposedAction();
}

void PlainWindow::dropEvent(QDropEvent* event)
{
    const auto urls = event->mimeData()->urls();
    if (urls.isEmpty())
        return;
    event->acceptProposedAction();
    Open(NameFromElsewhere(QString::fromUtf8(urls.first().toEncoded()), "/"));
}

void PlainWindow::closeEvent(QCloseEvent* event)
{
    Close();
    QWidget::closeEvent(event);
}
