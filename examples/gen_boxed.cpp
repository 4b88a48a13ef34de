// Opens ".boxed" files with a filter of its own: "BOX1", a title of 60 bytes, and a film of any kind behind them.
#include "vantorel/filters.h"

#include <QFile>

#include <algorithm>
#include <cstdlib>
#include <cstring>

VTL_FILTER_MODULE

namespace {

constexpr int64_t headerBytes = 64;

// A splitter pulls the film's bytes from it.
class TBoxPin : public OutputPin, public IAsyncReader {
public:
    TBoxPin(Filter& filter, QFile& file)
        : OutputPin(filter, QStringLiteral("Output"))
        , file(file)
    {
    }
    std::vector<MediaType> Types() const override
    {
        return { { MEDIATYPE_Stream, GUID_NULL, GUID_NULL, true, 1, false, {} } };
    }
    bool Accepts(const MediaType& type) const override { return type.major == MEDIATYPE_Stream; }

    Result SyncRead(int64_t position, std::span<std::byte> to, size_t& actual) override
    {
        std::lock_guard hold(lock);
        const bool isThere = !flushes && file.seek(headerBytes + position);
        const qint64 read = isThere ? file.read(reinterpret_cast<char*>(to.data()), qint64(to.size())) : -1;
        actual = size_t(std::max<qint64>(read, 0));
        return read < 0 ? E_FAIL : actual < to.size() ? S_FALSE : S_OK;
    }
    Result Length(int64_t& total, int64_t& available) override
    {
        total = available = file.size() - headerBytes;
        return S_OK;
    }
    void BeginFlush() override { flushes = true; }
    void EndFlush() override { flushes = false; }

private:
    std::mutex lock;
    QFile& file; // guarded by lock
    std::atomic<bool> flushes { false };
};

class TBox : public Filter {
public:
    explicit TBox(const QString& fileName)
        : file(fileName)
        , output(*this, file)
    {
    }
    std::vector<Pin*> Pins() override { return { &output }; }

    // Its title; empty: it is no box.
    QString Open()
    {
        const bool isBox = file.open(QIODevice::ReadOnly) && file.read(4) == "BOX1";
        return isBox ? QString::fromUtf8(file.read(headerBytes - 4).constData()) : QString();
    }

private:
    QFile file;
    TBoxPin output;
};

winampGeneralPurposePlugin module { 1, "Boxes", nullptr, nullptr, nullptr, 0, nullptr };

} // namespace

winampGeneralPurposePlugin* winampGetGeneralPurposePlugin() { return &module; }

int32_t GetIBaseFilter(const char16_t* file, FilterGraph*, std::shared_ptr<Filter>* filter, char16_t** name)
{
    const QString fileName = QString::fromUtf16(file);
    if (!fileName.endsWith(u".boxed", Qt::CaseInsensitive))
        return 1;
    const auto box = std::make_shared<TBox>(fileName);
    const QString title = box->Open();
    if (title.isEmpty())
        return 1;
    const size_t bytes = size_t(title.size() + 1) * sizeof(char16_t);
    *name = static_cast<char16_t*>(malloc(bytes));
    std::memcpy(*name, title.utf16(), bytes);
    *filter = box;
    return 0;
}
