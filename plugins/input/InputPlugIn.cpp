#include "plugins/input/InputPlugIn.h"

#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "plugins/input/OutModule.h"
#include "plugins/messages/InterfaceCalls.h"
#include "plugins/messages/PlugInMessages.h"

#include <algorithm>

namespace {

constexpr TMessage plugInHangs { "PlugInHangsMsg", "끝내라는 요청에 응답하지 않습니다." };

void TakeSamples(const void*, int) { }

void SetCallbacks(In_Module& module)
{
    module.SAVSAInit = module.SAVSADeInit = [] {};
    module.SAAddPCMData = module.SAAdd = module.VSAAddPCMData = module.VSAAdd = TakeSamples;
    module.VSASetInfo = [](int, int) {};
    module.SetInfo = [](int, int, int) {};
    module.SAGetMode = [] { return 1; };
    module.VSAGetMode = module.dsp_isactive = [] { return 0; };
    module.dsp_dosamples = [](void*, int frames, int, int, int) { return frames; };
}

// "abc;abd", a description, and so on, each with a zero behind it.
std::vector<TInputPlugIn::TGroup> ReadExtensions(const char* list)
{
    std::vector<TInputPlugIn::TGroup> groups;
    while (list && *list) {
        TInputPlugIn::TGroup group;
        for (const QString& extension : QString::fromUtf8(list).split(u';', Qt::SkipEmptyParts))
            group.Masks += "*." + extension.trimmed();
        list += std::strlen(list) + 1;
        group.Description = QString::fromUtf8(list);
        list += std::strlen(list) + 1;
        groups.push_back(std::move(group));
    }
    return groups;
}

struct TAlive {
    std::mutex Lock;
    std::condition_variable Changed;
    QStringList Paths; // guarded by Lock
};
TAlive& Alive()
{
    static auto& alive = *new TAlive; // the last may end with the program
    return alive;
}

} // namespace

std::shared_ptr<const TInputPlugIn> TInputPlugIn::Load(const QString& path, VTLWindow mainWindow)
{
    const TCodecModule library = LoadPlugIn(path);
    if (!library)
        return nullptr;
    decltype(&winampGetInModule2) getModule = nullptr;
    if (!library.Bind(getModule, "winampGetInModule2")) {
        NoteMissingExport(path, "winampGetInModule2");
        return nullptr;
    }
    const TPlugInTrial trial(path);
    In_Module* module = nullptr;
    if (!CallPlugIn(path, [&] { module = getModule(); }))
        return nullptr;
    if (!module || !module->Play || !module->Stop) {
        NoteMissingExport(path, module ? "Play, Stop" : "winampGetInModule2");
        return nullptr;
    }
    const auto made = std::make_shared<TInputPlugIn>();
    made->Path = path;
    made->Library = library;
    (void)library.Bind(made->GetExtendedFileInfo, "winampGetExtendedFileInfo");
    (void)library.Bind(made->SetExtendedFileInfo, "winampSetExtendedFileInfo");
    (void)library.Bind(made->GetExtendedFileInfoW, "winampGetExtendedFileInfoW");
    (void)library.Bind(made->SetExtendedFileInfoW, "winampSetExtendedFileInfoW");
    (void)library.Bind(made->WriteExtendedFileInfo, "winampWriteExtendedFileInfo");
    module->hDllInstance = library.Handle();
    module->hMainWindow = mainWindow;
    module->outMod = &PlugInOutModule;
    SetCallbacks(*module); // some call them while they begin
    if (module->Init && !CallPlugIn(path, module->Init))
        return nullptr;
    made->Module = module;
    {
        std::lock_guard hold(Alive().Lock);
        Alive().Paths += path;
    }
    made->Extensions = ReadExtensions(module->FileExtensions);
    return made;
}

TInputPlugIn::~TInputPlugIn()
{
    if (!Module)
        return;
    Call(&In_Module::Quit);
    DoOnInterface([handle = Library.Handle()] { TPlugInMessages::Forget(handle); });
    Module->hMainWindow = 0;
    Library = {}; // whoever waits for it loads the file anew
    std::lock_guard hold(Alive().Lock);
    Alive().Paths.removeOne(Path);
    Alive().Changed.notify_all();
}

bool TInputPlugIn::WaitUntilGone()
{
    constexpr std::chrono::seconds patience(10);
    std::unique_lock hold(Alive().Lock);
    if (Alive().Changed.wait_for(hold, patience, [] { return Alive().Paths.isEmpty(); }))
        return true;
    for (const QString& path : Alive().Paths)
        NotePlugInProblem(path, plugInHangs);
    return false;
}

QString TInputPlugIn::Name() const { return WithExtension(NameInFolder(Path), u"").toUpper(); }

QString TInputPlugIn::Description() const
{
    return Module->description ? QString::fromUtf8(Module->description) : NameInFolder(Path);
}

bool TInputPlugIn::Lists(const QString& fileName) const
{
    const bool isAddress = IsWebAddress(fileName);
    QString key = ExtensionOfFile(isAddress ? fileName.section(u'?', 0, 0) : fileName).mid(1);
    if (key.isEmpty() && isAddress)
        key = fileName.section("://", 0, 0);
    return !key.isEmpty() && std::ranges::any_of(Extensions, [&](const TGroup& group) {
        return group.Masks.contains("*." + key, Qt::CaseInsensitive);
    });
}

TInputPlugIn::TInfo TInputPlugIn::GetFileInfo(const QString& fileName) const
{
    TInfo info;
    if (!Module->GetFileInfo)
        return info;
    TPlugInBuffer title(*this);
    Call(&In_Module::GetFileInfo, TPlugInText(*this, fileName), title.Data(), &info.LengthMs);
    info.Title = title.Text();
    return info;
}

void TInputPlugIn::ShowWindow(void (*In_Module::*entry)(VTLWindow), VTLWindow parent) const
{
    if (!(Module->*entry))
        return;
    KeepLoaded(Library);
    Call(entry, parent);
}

void TInputPlugIn::ShowInfoBox(const QString& fileName, VTLWindow parent) const
{
    if (!Module->InfoBox)
        return;
    KeepLoaded(Library);
    Call(&In_Module::InfoBox, TPlugInText(*this, fileName), parent);
}

// ---- texts ----------------------------------------------------------------------------------------

TPlugInText::TPlugInText(const TInputPlugIn& reader, const QString& text)
    : isUnicode(reader.IsUnicode())
    , wide(text)
    , narrow(NativeName(text))
{
}

TPlugInText::operator const void*() const
{
    if (wide.isEmpty())
        return nullptr;
    return isUnicode ? static_cast<const void*>(wide.utf16()) : narrow.constData();
}

QString TPlugInBuffer::Text() const
{
    const auto* narrow = reinterpret_cast<const char*>(room.data());
    return isUnicode ? QString::fromUtf16(room.data()) : NameFromNative(QByteArray(narrow));
}
