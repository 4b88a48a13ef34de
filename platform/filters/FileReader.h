// A file of the machine as the first filter of a graph: whoever is connected pulls its bytes.
#pragma once

#include "platform/filters/PatientFile.h"
#include "platform/graph/Filter.h"
#include "platform/graph/Roles.h"

inline constexpr Guid CLSID_AsyncReader = "{E436EBB5-524F-11CE-9F53-0020AF0BA770}"_guid;

class FileReader : public Filter, public IFileSourceFilter, public IInterruptible, public IReadsFile {
public:
    FileReader();
    Guid ClassId() const override { return CLSID_AsyncReader; }
    std::vector<Pin*> Pins() override { return { &output }; }
    OutputPin& Output() { return output; }

    Result Load(const QString& fileName, const MediaType* type = nullptr) override;
    QString FileName() const override { return fileName; }
    void Interrupt() override;
    PatientFile::Kind FileKind() const override { return file.GetKind(); }
    void PassOverSpots() override { file.PassOverSpots(); }

private:
    class ReaderPin : public OutputPin, public IAsyncReader {
    public:
        explicit ReaderPin(FileReader& reader);
        std::vector<MediaType> Types() const override;
        bool Accepts(const MediaType& type) const override;
        Result SyncRead(int64_t position, std::span<std::byte> to, size_t& actual) override;
        Result Length(int64_t& total, int64_t& available) override;
        bool CanSeek() override { return reader.file.CanSeek(); }
        void BeginFlush() override;
        void EndFlush() override;

    private:
        FileReader& reader;
    };

    QString fileName;
    Result opened = E_FAIL; // loading the same name again only answers this
    PatientFile file;
    MediaType type;
    std::atomic<bool> isLeft { false }; // interrupted for good
    ReaderPin output;
};
