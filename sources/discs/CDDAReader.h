// Plays a track of an audio CD.
#pragma once

#include "sources/discs/CDDAStream.h"
#include "sources/readers/AsyncReader.h"

class TCDDAReader : public TAsyncReader, public IFileSourceFilter, public IInterruptible {
public:
    Guid ClassId() const override;
    Result Load(const QString& fileName, const MediaType* type = nullptr) override; // once
    QString FileName() const override { return fileName; }
    void Interrupt() override;

private:
    QString fileName;
    std::atomic<TCDDAStream*> stream = nullptr; // once it is open
};
