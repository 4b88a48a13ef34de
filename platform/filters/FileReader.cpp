#include "platform/filters/FileReader.h"

#include "platform/graph/Formats.h"

FileReader::FileReader()
    : output(*this)
{
    type.major = MEDIATYPE_Stream;
}

Result FileReader::Load(const QString& name, const MediaType* asType)
{
    if (name.isEmpty())
        return E_INVALIDARG;
    if (asType)
        type = *asType;
    if (std::exchange(fileName, name) != name)
        opened = file.Open(name);
    return opened;
}

void FileReader::Interrupt()
{
    isLeft = true;
    file.Interrupt(true);
}

FileReader::ReaderPin::ReaderPin(FileReader& reader)
    : OutputPin(reader, "Output")
    , reader(reader)
{
}

std::vector<MediaType> FileReader::ReaderPin::Types() const { return { reader.type }; }

bool FileReader::ReaderPin::Accepts(const MediaType& wanted) const { return wanted.major == MEDIATYPE_Stream; }

Result FileReader::ReaderPin::SyncRead(int64_t position, std::span<std::byte> to, size_t& actual)
{
    const Result result = reader.file.Read(position, to, actual);
    return result == S_OK && actual < to.size() ? S_FALSE : result;
}

Result FileReader::ReaderPin::Length(int64_t& total, int64_t& available)
{
    total = available = reader.file.Size();
    return S_OK;
}

void FileReader::ReaderPin::BeginFlush() { reader.file.Interrupt(true); }

void FileReader::ReaderPin::EndFlush()
{
    if (!reader.isLeft)
        reader.file.Interrupt(false);
}
