// plugins/input/PlugInReader.h
// Reads a file whose bytes come from a plug-in.
#pragma once

#include "engine/builder/PlugInSources.h"
#include "plugins/input/GeneralPlugIns.h"
#include "sources/readers/AsyncFileReader.h"

class TPlugInReader : public TAsyncFileReader, public ISourceStreamAccess, public IPlugInReader {
public:
    explicit TPlugInReader(std::vector<TWinampGenPlugin> plugIns); // all of them have GetIStream
    Guid ClassId() const override { return CLSID_PlugInReader; }

    Result Load(const QString& fileName, const MediaType* type = nullptr) override; // the first that serves it
    QString FileName() const override { return fileName; }
    QIODevice* SourceStream() override { return source; }
    QString Title() const override { return title; }

private:
    const std::vector<TWinampGenPlugin> plugIns;
    QString fileName, title;
    QIODevice* source = nullptr;
};
