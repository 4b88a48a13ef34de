#include "plugins/conversion/WinampConversions.h"

#include "platform/disc/DiscTrack.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/window/ForeignWindow.h"
#include "plugins/messages/PlugInMessages.h"
#include "widgets/MessageForm.h"

namespace {

// Null: it names a track.
const char* Objection(const QString& source)
{
    if (!source.contains(u"CDA://", Qt::CaseInsensitive))
        return IsDiscTrack(source) ? nullptr : "Convert function only support cd rip!!";
    return source.contains(u',') ? nullptr : "Cannot determine track number!!";
}

void TellFormats(const converterEnumFmtStruct& request)
{
    if (!request.enumProc)
        return;
    request.enumProc(request.userData, ".Wav Output", FourCC("WAV "));
    for (const TEncoderData& encoder : LoadAudioEncoderPlugins(AudioEncoderFolder())) {
        const uint32_t type = encoder.Type == FourCC("MP3l") ? FourCC("MP3z") : encoder.Type;
        request.enumProc(request.userData, encoder.Description.toUtf8().constData(), type);
    }
}

} // namespace

int TWinampConversions::StartWinampConversion(convertFileStruct& request)
{
    StopWinampConversion(request);
    request.error = nullptr;
    request.bytes_done = request.bytes_total = request.bytes_out = 0;
    const QString source = NameFromNative(request.sourcefile);
    if (const char* objection = Objection(source)) {
        request.error = objection;
        return 0;
    }
    const TAudioEncoderArray encoders = LoadAudioEncoderPlugins(AudioEncoderFolder());
    const TEncoderData* encoder = FindAudioEncoder(encoders, request.destformat[0]);
    auto thread =
        std::make_unique<TWinampConvertThread>(request, source, encoder ? std::optional(*encoder) : std::nullopt);
    if (!thread->IsAccepted(std::chrono::milliseconds(500)))
        return 0;
    request.extra_data[0] = thread.get();
    running.push_back({ &request, std::move(thread) });
    return 1;
}

void TWinampConversions::StopWinampConversion(convertFileStruct& request)
{
    const auto found = std::ranges::find(running, &request, &TRunning::Request);
    if (found == running.end())
        return;
    request.killswitch = 1;
    const TRunning ended = std::move(*found);
    running.erase(found);
    request.extra_data[0] = nullptr;
}

void TWinampConversions::SetPriority(const convertSetPriority& request)
{
    if (const auto found = std::ranges::find(running, request.conversion, &TRunning::Request); found != running.end())
        found->Thread->SetPriority(request.priority);
}

// ---- the encoders ---------------------------------------------------------------------------------

void TWinampConversions::OpenEncoderSettings(convertConfigStruct& request)
{
    CloseEncoderSettings(request);
    const TAudioEncoderArray encoders = LoadAudioEncoderPlugins(AudioEncoderFolder());
    const TEncoderData* encoder = FindAudioEncoder(encoders, request.format);
    if (!encoder || !encoder->ConfigAudio3)
        return;
    request.hwndConfig = encoder->ConfigAudio3(request.hwndParent, encoder->Library.Handle(), encoder->Type,
        NativeName(AudioEncoderSettingsFile()).constData());
    constexpr QPoint place(5, 85); // below what asks for the format
    ShowForeignWindow(request.hwndConfig, place);
    settings.push_back({ &request, *encoder });
}

void TWinampConversions::CloseEncoderSettings(convertConfigStruct& request)
{
    const auto found = std::ranges::find(settings, &request, &TShownSettings::Request);
    if (found == settings.end())
        return;
    DestroyForeignWindow(std::exchange(request.hwndConfig, 0));
    settings.erase(found);
}

void AddConversionRequests(TPlugInMessages& messages)
{
    const auto conversions = std::make_shared<TWinampConversions>();
    messages.AddRecord<convertFileStruct>(
        506, [=](convertFileStruct* request) { return conversions->StartWinampConversion(*request); });
    messages.AddRecord<convertFileStruct>(507, [=](convertFileStruct* request) {
        conversions->StopWinampConversion(*request);
        return 0;
    });
    messages.AddRecord<convertConfigStruct>(508, [=](convertConfigStruct* request) {
        conversions->OpenEncoderSettings(*request);
        return 0;
    });
    messages.AddRecord<convertConfigStruct>(509, [=](convertConfigStruct* request) {
        conversions->CloseEncoderSettings(*request);
        return 0;
    });
    messages.AddRecord<converterEnumFmtStruct>(510, [](converterEnumFmtStruct* request) {
        TellFormats(*request);
        return 0;
    });
    messages.Add(511, [](intptr_t) {
        WideMessageDlg("Sorry... Could not able CD Burn....", ErrorMessage);
        return 0;
    });
    messages.AddRecord<convertSetPriority>(512, [=](convertSetPriority* request) {
        conversions->SetPriority(*request);
        return 0;
    });
}
