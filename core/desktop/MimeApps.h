// A "mimeapps.list": which programs open which type, the first being preferred. Other programs write it too, so every
// line that isn't changed stays as it is.
// https://specifications.freedesktop.org/mime-apps-spec/latest/
#pragma once

#include <QByteArrayList>

class TMimeApps {
public:
    static constexpr const char* Defaults = "[Default Applications]";
    static constexpr const char* Added = "[Added Associations]";
    static constexpr const char* Removed = "[Removed Associations]";

    explicit TMimeApps(const QByteArray& text);
    QByteArray Text() const;

    QByteArrayList Programs(const char* group, const QByteArray& type) const;
    void PutFirst(const char* group, const QByteArray& type, const QByteArray& program);
    void Remove(const char* group, const QByteArray& type, const QByteArray& program);

private:
    qsizetype Find(const char* group, const QByteArray& type) const;
    void Write(const char* group, const QByteArray& type, const QByteArrayList& programs);

    QByteArrayList lines;
};
