#include "platform/graph/Guid.h"

#include <QUuid>

QString GuidText(const Guid& guid)
{
    const auto& d = guid.d;
    return QUuid(guid.a, guid.b, guid.c, d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7]).toString().toUpper();
}

std::optional<Guid> GuidFromText(QStringView text)
{
    const QUuid uuid = QUuid::fromString(text);
    // QUuid takes any text that it can't read for the empty identifier.
    if (uuid.isNull() && text != u"{00000000-0000-0000-0000-000000000000}")
        return {};
    Guid guid { uuid.data1, uuid.data2, uuid.data3, {} };
    std::copy(std::begin(uuid.data4), std::end(uuid.data4), guid.d.begin());
    return guid;
}

Guid NewGuid() { return *GuidFromText(QUuid::createUuid().toString()); }
