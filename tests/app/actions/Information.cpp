// The windows that tell about a file, its playing and the program.
#include "tests/app/actions/Steps.h"

#include <QPlainTextEdit>
#include <QTabWidget>
#include <QTreeWidget>

namespace {

TDemand Tells(const char* window, const char* memo, const QStringList& parts)
{
    return Becomes([=](TTrial& t) {
        const QWidget* form = t.Shown(window);
        const QString text = form ? form->findChild<QPlainTextEdit*>(memo)->toPlainText() : QString();
        return std::ranges::all_of(parts, [&](const QString& part) { return text.contains(part); });
    });
}

bool KnowsWidth(TTrial& t)
{
    return t.Shown("FileInfoForm")
        && !ControlOf<QTreeWidget>(t, "TntTreeView1").findItems("Width : 320 pixels", Qt::MatchRecursive).isEmpty();
}

} // namespace

static const TActions actions("Information", [] {
    const auto asksDecoder = [](TTrial& t) { Press(t, "Button3"); };
    const auto hasTabs = [](TTrial& t) {
        return t.Shown("AboutForm") && ControlOf<QTabWidget>(t, "PageControl1").count() == 4;
    };
    const auto areClosed = [](TTrial& t) { return !t.Shown("MediaInfoForm") && !t.Shown("AdvFilterInfoForm"); };
    return TActions::TTable {
        { "FileInfoMenu", Film, Becomes(KnowsWidth) },
        { "AdvPlayInfoMenu", Film,
            Tells("MediaInfoForm", "Memo1", { "VTL Video Codec", " 320x240, ", "[System Info]" }) },
        { "AdvPlayInfoMenu", Film, Then(asksDecoder, Tells("AdvFilterInfoForm", "Memo1", { "VTL Built-In Filter" })) },
        { "N193", Film, Tells("MediaInfoForm", "Memo1", { "+MotionBlur" }), After("AdvPlayInfoMenu") },
        { "N321", Film, Tells("AdvFilterInfoForm", "TntMemo1", { "Connected Pin/Filter" }) },
        { "CloseMenu", Film, Becomes(areClosed), After("AdvPlayInfoMenu N321") },
        { "SimplePlayInfoMenu", Film, Says("00:00:20/00:02:00") },
        { "AboutMenu", Idle, Becomes(hasTabs) },
    };
});
