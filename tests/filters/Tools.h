// Renderers that note what reaches them.
#pragma once

#include "platform/filters/MachineFilters.h"
#include "platform/graph/Formats.h"
#include "platform/graph/RendererFilter.h"
#include "tests/GraphEvents.h"
#include "tests/Media.h"

#include <gtest/gtest.h>

#include <deque>

// Notes each sample. It either takes them as they come, or waits for the time of each.
class Recorder : public RendererFilter {
public:
    struct Note {
        std::optional<Time> start;
        std::optional<Time> stop;
        QSize size;
        size_t length = 0;
        int brightness = 0; // of the middle of a picture
    };

    explicit Recorder(Guid major, bool waits = false)
        : major(major)
        , waits(waits)
    {
    }

    std::vector<Note> Notes() const
    {
        std::lock_guard hold(noteLock);
        return notes;
    }
    size_t Count() const { return Notes().size(); }
    void Forget()
    {
        std::lock_guard hold(noteLock);
        notes.clear();
    }

protected:
    bool AcceptsInput(const MediaType& type) const override
    {
        const bool isSound = type.subtype == MEDIASUBTYPE_PCM || type.subtype == MEDIASUBTYPE_IEEE_FLOAT;
        return type.major == major && (major == MEDIATYPE_Video ? type.subtype == MEDIASUBTYPE_IYUV : isSound);
    }
    Result Receive(SampleRef sample) override
    {
        Note note { sample->start, sample->stop, PictureSizeOf(*sample->type), sample->Length(), 0 };
        if (const auto* bitmap = BitmapOf(*sample->type)) {
            const auto bytes = sample->Data();
            const size_t middle = size_t(bitmap->biWidth) * size_t(bitmap->biHeight / 2) + size_t(bitmap->biWidth / 2);
            note.brightness = middle < bytes.size() ? int(bytes[middle]) : -1;
        }
        {
            std::lock_guard hold(noteLock);
            notes.push_back(note);
        }
        SetReady();
        return !waits || WaitForStreamTime(note.start.value_or(0)) ? S_OK : S_FALSE;
    }

private:
    const Guid major;
    const bool waits;
    mutable std::mutex noteLock;
    std::vector<Note> notes;
};

// A graph of the machine's filters with recorders at its ends.
struct Recording {
    explicit Recording(const QString& file, bool waits = false)
        : pictures(std::make_shared<Recorder>(MEDIATYPE_Video, waits))
        , sound(std::make_shared<Recorder>(MEDIATYPE_Audio, waits))
    {
        RegisterMachineFilters();
        (void)graph.Add(pictures, "Pictures");
        (void)graph.Add(sound, "Sound");
        result = RenderFile(graph, file);
    }

    bool PlayToEnd() { return ::PlayToEnd(graph); }

    FilterGraph graph;
    std::shared_ptr<Recorder> pictures;
    std::shared_ptr<Recorder> sound;
    Result result = E_FAIL;
};
