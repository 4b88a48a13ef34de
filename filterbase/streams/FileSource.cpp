#include "filterbase/streams/FileSource.h"

bool TFileSource::Open(const QString& name)
{
    file.PassOverSpots();
    return file.Open(name) == S_OK && file.CanSeek();
}

size_t TFileSource::ReadAt(int64_t position, std::span<std::byte> to)
{
    size_t actual = 0;
    if (Failed(file.Read(position, to, actual)))
        throw EReadFailed("reading at byte " + std::to_string(position) + " failed or was called off");
    return actual;
}

TSupply TFileSource::Supply()
{
    return file.GetKind() == PatientFile::Kind::BeingWritten ? TSupply::Growing : TSupply::OnDisk;
}

void TFileSource::Interrupt(bool interrupted)
{
    if (interrupted || !isLeft)
        file.Interrupt(interrupted);
}

void TFileSource::InterruptForGood()
{
    isLeft = true;
    file.Interrupt(true);
}
