// One input plug-in. It is told to quit, and its library goes, when nobody has it any more.
#pragma once

#include "filterbase/PlugInModule.h"

#include <vantorel/plugins.h>

#include <type_traits>

struct TInputPlugIn {
    // Null: it is none, and the list of problems says why. It may take long.
    static std::shared_ptr<const TInputPlugIn> Load(const QString& path, VTLWindow mainWindow);
    ~TInputPlugIn();
    static bool WaitUntilGone(); // all of them; false: one doesn't end, and the list of problems says so

    bool IsUnicode() const { return Module->version & VTL_IN_UNICODE; }
    QString Name() const;                      // of the file, in capitals and without its ending: "IN_TONE"
    QString Description() const;               // as the plug-in calls itself
    bool Lists(const QString& fileName) const; // by its extension, or the scheme of an address

    // Null: of what it plays. What it doesn't answer stays as it was.
    struct TInfo {
        QString Title;
        int LengthMs = 0;
    };
    TInfo GetFileInfo(const QString& fileName) const;

    // Any entry of the module. One that is missing, or throws, answers 0.
    template <class Answer, class... Types>
    Answer Call(Answer (*In_Module::*entry)(Types...), std::type_identity_t<Types>... arguments) const
    {
        std::conditional_t<std::is_void_v<Answer>, int, Answer> answer {};
        CallPlugIn([&] {
            if (const auto function = Module->*entry) {
                if constexpr (std::is_void_v<Answer>)
                    function(arguments...);
                else
                    answer = function(arguments...);
            }
        });
        return Answer(answer);
    }

    // Its own windows: Config or About, and what it knows of a file. On the interface's thread.
    void ShowWindow(void (*In_Module::*entry)(VTLWindow), VTLWindow parent) const;
    void ShowInfoBox(const QString& fileName, VTLWindow parent) const;

    QString Path;
    TCodecModule Library;
    struct TGroup {
        QStringList Masks; // "*.abc", as the plug-in writes it
        QString Description;
    };
    std::vector<TGroup> Extensions;
    decltype(&winampGetExtendedFileInfo) GetExtendedFileInfo = nullptr;
    decltype(&winampSetExtendedFileInfo) SetExtendedFileInfo = nullptr;
    decltype(&winampGetExtendedFileInfoW) GetExtendedFileInfoW = nullptr;
    decltype(&winampSetExtendedFileInfoW) SetExtendedFileInfoW = nullptr;
    decltype(&winampWriteExtendedFileInfo) WriteExtendedFileInfo = nullptr;
    In_Module* Module = nullptr; // the plug-in's own; null: it hasn't begun
};

// A text as a plug-in reads it. Empty: null, which stands for what plays.
class TPlugInText {
public:
    TPlugInText(const TInputPlugIn& reader, const QString& text);
    operator const void*() const;

private:
    const bool isUnicode;
    const QString wide;
    const QByteArray narrow;
};

// Room for a text that a plug-in writes.
class TPlugInBuffer {
public:
    explicit TPlugInBuffer(const TInputPlugIn& writer)
        : isUnicode(writer.IsUnicode())
    {
    }
    void* Data() { return room.data(); }
    QString Text() const;

private:
    const bool isUnicode;
    std::array<char16_t, VTL_TITLE_SIZE + 1> room {};
};
