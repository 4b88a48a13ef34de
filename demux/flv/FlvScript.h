// What a script tag says: a name and a value, in Action Message Format 0.
#pragma once

#include <QByteArray>
#include <QHash>

struct TFlvScript {
    QByteArray Name;                   // "onMetaData"
    QHash<QByteArray, double> Numbers; // the members of its array, as far as they could be read
};

TFlvScript ReadFlvScript(QByteArrayView data);
