// Outside libraries that are bound while the program runs. When one is missing, only what it would do is.
//
//     decltype(&a52_init) init = nullptr; // the type is that of the library's own header
//     const TCodecModule module = LoadLibraryFromAppFolder(CodecModuleName(TCodecLibrary::A52));
//     const bool isThere = module.Bind(init, "a52_init");
#pragma once

#include <QString>

#include <memory>

enum class TCodecLibrary { Mpeg2, Xvid, Theora, Vorbis, Mad, Faad, A52, Dts, Lame };
constexpr int codecLibraryCount = int(TCodecLibrary::Lame) + 1;

QString CodecModuleName(TCodecLibrary library);

// Copies share the library. It stays loaded until the last of them is gone, so they outlive what comes out of it.
class TCodecModule {
public:
    TCodecModule() = default;
    explicit operator bool() const { return handle != nullptr; }
    void* Handle() const { return handle.get(); } // as dlopen gave it

    // Null, and false, when the library or the function isn't there.
    template <class Function> bool Bind(Function*& entry, const char* name) const
    {
        entry = reinterpret_cast<Function*>(Find(name));
        return entry != nullptr;
    }

private:
    friend class TCodecEntries;
    friend TCodecModule LoadLibraryFromAppFolder(const QString& fileName);
    void* Find(const char* name) const;

    std::shared_ptr<void> handle;
};

// One that lies among the player's files goes before the machine's. A whole path is that file and no other.
TCodecModule LoadLibraryFromAppFolder(const QString& fileName);

// All that a wrapper needs of a library, by the library's own types.
//
//     struct TMad : TCodecEntries {
//         TMad()
//             : TCodecEntries(TCodecLibrary::Mad)
//         {
//         }
//         decltype(&mad_stream_init) StreamInit = Entry("mad_stream_init");
//     };
class TCodecEntries {
public:
    bool IsComplete() const { return isComplete; } // else none may be called

protected:
    explicit TCodecEntries(TCodecLibrary library)
        : module(LoadLibraryFromAppFolder(CodecModuleName(library)))
    {
    }

    struct TEntry {
        void* Address;
        template <class Function> operator Function*() const { return reinterpret_cast<Function*>(Address); }
    };
    TEntry Entry(const char* name)
    {
        const TEntry entry { module.Find(name) };
        isComplete &= entry.Address != nullptr;
        return entry;
    }

private:
    TCodecModule module;
    bool isComplete = true;
};
