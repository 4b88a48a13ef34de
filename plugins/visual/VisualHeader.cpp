#include "plugins/visual/VisualHeader.h"

#include "filterbase/PlugInModule.h"

const winampVisHeader* VisualHeaderOf(const TCodecModule& library, const QString& fileName)
{
    constexpr int version = 0x101;
    constexpr auto entryName = "winampVisGetHeader";

    decltype(&winampVisGetHeader) getHeader = nullptr;
    if (!library)
        return nullptr;
    if (!library.Bind(getHeader, entryName)) {
        NoteMissingExport(fileName, entryName);
        return nullptr;
    }
    const winampVisHeader* header = getHeader();
    if (header && header->version == version && header->getModule)
        return header;
    NoteOtherVersion(fileName, header ? header->version : 0);
    return nullptr;
}

std::vector<TVisualModule> ModulesOf(const winampVisHeader& header)
{
    constexpr int most = 256; // for one that never says that there are no more
    std::vector<TVisualModule> modules;
    for (int i = 0; i < most; i++) {
        const winampVisModule* module = header.getModule(i);
        if (!module)
            break;
        modules.push_back({ QString::fromUtf8(module->description), module->Config != nullptr });
    }
    return modules;
}
