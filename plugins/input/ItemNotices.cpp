#include "plugins/input/ItemNotices.h"

#include "core/texts/CopyText.h"
#include "engine/Player.h"
#include "platform/text/FileName.h"
#include "plugins/input/InputPlugIns.h"
#include "plugins/messages/PlugInMessages.h"

#include <array>

void SendItemNotices(TPlayer& player)
{
    TPlugInMessages* messages = TPlugInMessages::Current();
    if (!messages)
        return;
    const auto addressOf = [](const void* record) { return reinterpret_cast<intptr_t>(record); };
    const QByteArray file = NativeName(player.Now.FileName);
    const QByteArray title = player.Now.Title.toUtf8();
    std::array<char, 2 * VTL_TITLE_SIZE> text {};
    CopyText(title, text);

    VTLItemTitle named { file.constData(), text.data(), {} };
    std::array<char, 2 * VTL_TITLE_SIZE> answer {};
    VTLItemField titleField { file.constData(), "%title%", answer.data(), 0 };
    VTLItemField artistField { file.constData(), "%artist%", answer.data(), 0 };

    struct TNotice {
        int Request;
        intptr_t Argument;
    };
    (void)messages->Send(VTL_SETTEXT, 0, addressOf(title.constData()));
    for (const TNotice notice : {
             TNotice { 3002, 0 },
             { 3002, 0 },
             { 850, addressOf(&named) },
             { 296, addressOf(&titleField) },
             { 296, addressOf(&artistField) },
             { 3003, addressOf(file.constData()) },
             { 603, 0 },
             { 603, 4 },
             { 603, 0 },
             { 1007, 0 },
             { 603, 2 },
             { 622, addressOf("0:00/3:35") },
             { 603, 0 },
         })
        (void)messages->Send(VTL_USER, notice.Argument, notice.Request);
    if (TInputPlugIns::Current() && TInputPlugIns::Current()->Playing())
        (void)messages->Send(VTL_USER, 0, 243);
    for (const int number : std::vector(messages->RegisteredIpcIds())) // a watcher may register another
        (void)messages->Send(uint32_t(number), 0, 0);
}
