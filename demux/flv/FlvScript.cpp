// "Video File Format Specification", version 10.1, annex E.4.4.
#include "demux/flv/FlvScript.h"

#include "core/streams/ByteReader.h"

#include <bit>

namespace {

enum TValueType {
    Number = 0,
    Boolean = 1,
    String = 2,
    Object = 3,
    Null = 5,
    Undefined = 6,
    EcmaArray = 8,
    ObjectEnd = 9,
    StrictArray = 10,
    Date = 11,
    Unsupported = 13,
};

constexpr int deepest = 16;

QByteArrayView ReadString(TByteReader& data) { return data.View(data.ReadBE16()); }

bool SkipValue(TByteReader& data, int type, int depth);

bool ReadMembers(TByteReader& data, int depth, QHash<QByteArray, double>* numbers = nullptr)
{
    for (QByteArrayView name; !(name = ReadString(data)).isEmpty();) {
        const int type = data.ReadByte();
        if (type == Number && numbers)
            numbers->insert(name.toByteArray(), std::bit_cast<double>(data.ReadBE64()));
        else if (!SkipValue(data, type, depth + 1))
            return false;
    }
    return data.ReadByte() == ObjectEnd;
}

bool SkipValue(TByteReader& data, int type, int depth)
{
    if (depth > deepest || data.HasRunOut())
        return false;
    switch (type) {
    case Number:
        return data.Skip(8);
    case Boolean:
        return data.Skip(1);
    case String:
        return data.Skip(data.ReadBE16());
    case Date:
        return data.Skip(10);
    case Null:
    case Undefined:
    case Unsupported:
        return true;
    case Object:
        return ReadMembers(data, depth);
    case EcmaArray:
        return data.Skip(4) && ReadMembers(data, depth);
    case StrictArray:
        for (uint32_t count = data.ReadBE32(); count > 0; count--) {
            if (!SkipValue(data, data.ReadByte(), depth + 1))
                return false;
        }
        return true;
    default:
        return false;
    }
}

} // namespace

TFlvScript ReadFlvScript(QByteArrayView bytes)
{
    TByteReader data(bytes);
    TFlvScript script;
    if (data.ReadByte() != String)
        return script;
    script.Name = ReadString(data).toByteArray();
    if (data.ReadByte() == EcmaArray && data.Skip(4)) // its count is only a hint
        ReadMembers(data, 0, &script.Numbers);
    return script;
}
