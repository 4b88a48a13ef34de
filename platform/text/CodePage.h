// Bytes to text and back. Bytes that are valid UTF-8 are UTF-8, whatever a code page says.
#pragma once

#include <QByteArray>
#include <QString>

// The code page of text that doesn't say what it is: "CP949" unless the language file names another.
QByteArray ProcessCodePage();
void SetProcessCodePage(const QByteArray& iconvName);

// The iconv name of a numbered code page, as language files give it: 949 is "CP949", 65001 is "UTF-8".
// Empty when this machine can't convert it.
QByteArray CodePageByNumber(int number);

// Simplified and traditional Chinese have a code page each, and each reads the other's as rare letters. On a Chinese
// desktop this is the page in which most letters are frequent. Empty: neither is, or the desktop isn't Chinese.
QByteArray ChinesePage(QByteArrayView bytes);

// Text of unknown origin: UTF-8 where the bytes are valid UTF-8, else the process's code page or its Chinese twin.
QString TextFromBytes(QByteArrayView bytes);

// Titles and names from outside stand in one line, which is drawn again and again. Nobody reads more of it than this.
QString Shortened(const QString& text, qsizetype most = 2000);

// A whole file's text: a byte-order mark decides (UTF-8, UTF-16 both ways), else TextFromBytes.
QString TextFromFile(QByteArrayView bytes);

bool IsUtf8(QByteArrayView bytes);
bool IsMostlyUtf8(QByteArrayView bytes); // but for a few bytes; in another code page hardly a character reads as UTF-8

// In a code page by its iconv name. What can't be converted becomes U+FFFD, or "?" in bytes.
QString TextFromCodePage(QByteArrayView bytes, const QByteArray& iconvName);
QByteArray BytesInCodePage(QStringView text, const QByteArray& iconvName = ProcessCodePage());
