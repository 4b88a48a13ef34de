/*
 * Gives input plug-ins a table of functions to show their video through. Opening and drawing go
 * straight to the pictures of the current source, on the thread that calls. What concerns the
 * host, such as starting the video, the status text and the title, is posted to the application's
 * thread.
 */
#include "plugins/input/VideoOutput.h"

#include "platform/threads/Post.h"
#include "plugins/input/InputPlugIns.h"
#include "plugins/input/OutModule.h"

#include <QCoreApplication>

namespace {

template <class Work> void TellHost(Work work)
{
    if (QObject* application = QCoreApplication::instance()) {
        // The host is looked up only when the work runs, since it may have gone by then.
        Post(application, [work = std::move(work)] {
            if (TInputPlugIns* host = TInputPlugIns::Current())
                work(*host);
        });
    }
}

int Open(IVideoOutput*, int width, int height, int vflip, double aspectratio, uint32_t format)
{
    const auto source = CurrentPlugInSource();
    // Zero means success here. The host starts the video only after the pictures have accepted the
    // format.
    if (!source || !source->Pictures.Open(width, height, vflip != 0, aspectratio, format))
        return 1;
    TellHost([](TInputPlugIns& host) { host.StartPlugInVideo(); });
    return 0;
}

void Draw(IVideoOutput*, const void* frame)
{
    if (const auto source = CurrentPlugInSource())
        source->Pictures.DeliverFrame(frame);
}

void ShowStatusMessage(IVideoOutput*, const char* text)
{
    // The text is copied before it is posted, as the plug-in's pointer may not outlast the call.
    TellHost([text = QString::fromUtf8(text)](TInputPlugIns& host) { host.ShowStatus(text); });
}

intptr_t Extended(IVideoOutput*, intptr_t what, intptr_t value, intptr_t)
{
    if (what == VTL_VIDEO_INFO && value)
        TellHost([text = QString::fromUtf8(reinterpret_cast<const char*>(value))](
                     TInputPlugIns& host) { host.SetTitle(text); });
    return 0;
}

const IVideoOutputTable table {
    .destroy = [](IVideoOutput*, int) {},
    .open = Open,
    .setcallback = [](IVideoOutput*, void*, void*) {},
    .close = [](IVideoOutput*) {},
    .draw = Draw,
    .drawSubtitle = [](IVideoOutput*, void*) {},
    .showStatusMsg = ShowStatusMessage,
    .get_latency = [](IVideoOutput*) { return 0; },
    .notifyBufferState = [](IVideoOutput*, int) {},
    .extended = Extended,
};

} // namespace

IVideoOutput* WinampVideoOutput()
{
    static IVideoOutput output { &table };
    return &output;
}
