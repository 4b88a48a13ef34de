// Post-processing by libpostproc and libavfilter. Each is loaded when it is first used; where it is missing, or can't
// work on a picture, the answer is false and the picture stays as it was. An object is for one thread at a time.
#pragma once

#include <QSize>
#include <QString>

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct AVFilterContext;
struct AVFilterGraph;
struct TPlanarImage;

// How coarsely each block of 16 x 16 pixels was coded, up to 31.
struct TQuantiserTable {
    int Columns = 0, Rows = 0;
    std::vector<int8_t> Values;

    int At(int column, int row) const { return Values[size_t(row * Columns + column)]; }
};

// One context of libpostproc. It follows the size of the pictures.
class TPostProcessor {
public:
    static QString LibraryName();
    static bool IsThere(); // false: libpostproc is missing, here or where the player was built

    // `mode` is a list of its filters, such as "hb/vb/dr". Rows must be a multiple of 16 long in memory.
    bool Process(
        const std::string& mode, TPlanarImage& source, TPlanarImage& target, const TQuantiserTable* quantisers);

private:
    QSize size;
    std::shared_ptr<void> context;
    std::string modeText;
    std::shared_ptr<void> parsedMode;
};

// One of libavfilter's filters that answer each picture at once.
class TLibraryFilter {
public:
    explicit TLibraryFilter(const char* name)
        : name(name)
    {
    }

    bool Process(const std::string& options, TPlanarImage& picture, const TQuantiserTable* quantisers = nullptr);

private:
    bool Open();

    const char* name;
    QSize size;
    std::string optionText;
    std::shared_ptr<AVFilterGraph> graph; // null: it can't be had for this size and these options
    AVFilterContext* input = nullptr;
    AVFilterContext* output = nullptr;
};
