// Opens an item by itself and takes it apart as the machine's filters do. Sources that would need somebody else's
// player start from it: each has pins of its own and its own idea of what it takes.
#pragma once

#include "platform/filters/Splitter.h"

class TEngineSource : public Splitter, public IFileSourceFilter, public IInterruptible {
public:
    ~TEngineSource() override;
    Guid ClassId() const override { return classId; }
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;

    Result Load(const QString& name, const MediaType* type = nullptr) override; // a file or an address
    QString FileName() const override { return fileName; }
    void Interrupt() override;

protected:
    struct TPinNames {
        const char* Picture;
        const char* Sound;
        const char* Subtitles = "Subtitle";
    };
    TEngineSource(const Guid& classId, TPinNames names);

    Result LoadFrom(const QString& place);          // what stands for the file's name, and may hold a password
    virtual Result CheckContents() { return S_OK; } // a failure: another source had better take the item

    bool AcceptsInput(const MediaType& type) const override;
    Result Open(std::shared_ptr<IAsyncReader> reader) override;
    QString PinName(int group) const override;

private:
    Result Checked(Result opened);

    const Guid classId;
    const TPinNames pinNames;
    QString fileName;

    std::mutex sourceLock;
    std::shared_ptr<IInterruptible> source; // of the bytes, where it opened them; guarded by sourceLock, as the next
    bool isInterrupted = false;
};
