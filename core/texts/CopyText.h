// Into the record of another program or a plug-in, where a text has a fixed place.
#pragma once

#include <QByteArrayView>

#include <span>

// With a zero behind it. A longer text ends with a whole character.
void CopyText(QByteArrayView utf8, std::span<char> place);
