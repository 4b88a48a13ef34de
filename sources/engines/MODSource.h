// Plays tracker modules, also the first one of an archive.
#pragma once

#include "filterbase/graph/ThreadedSource.h"
#include "platform/graph/Roles.h"

class TMODSource : public TThreadedSource, public IFileSourceFilter {
public:
    TMODSource();
    Result Load(const QString& name, const MediaType* type = nullptr) override; // once
    QString FileName() const override { return fileName; }

private:
    QString fileName;
};
