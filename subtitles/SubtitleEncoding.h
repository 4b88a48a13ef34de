// What the bytes of a subtitle file say. Old files don't tell in which code page they are.
#pragma once

#include <QByteArray>
#include <QString>

// A byte-order mark ("\xFF\xFE"), "UTF-8", or the name of a code page. Without a mark, and where the text isn't UTF-8,
// `codePage` holds; where that is empty, the letters tell.
QByteArray EncodingOfSubtitle(QByteArrayView bytes, const QByteArray& codePage);
QString DecodeSubtitleText(QByteArrayView bytes, const QByteArray& codePage);
QString TextInEncoding(QByteArrayView bytes, const QByteArray& encoding);

// The letters alone decide. `usual` is what such text is in where the player runs.
QByteArray CodePageByLetters(QByteArrayView bytes, const QByteArray& usual);

// In Western text, bytes above 127 stand alone. In Korean they come in pairs, most from the rows of the common
// syllables and signs, and syllables follow each other. Some Chinese has that too.
bool IsKorean(QByteArrayView bytes);
