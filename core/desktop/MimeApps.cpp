#include "core/desktop/MimeApps.h"

#include <algorithm>

TMimeApps::TMimeApps(const QByteArray& text)
    : lines(text.split('\n'))
{
    if (lines.back().isEmpty())
        lines.removeLast();
}

QByteArray TMimeApps::Text() const { return lines.isEmpty() ? QByteArray() : lines.join('\n') + '\n'; }

qsizetype TMimeApps::Find(const char* group, const QByteArray& type) const
{
    bool isInGroup = false;
    for (qsizetype i = 0; i < lines.size(); i++) {
        if (lines[i].startsWith('['))
            isInGroup = lines[i].trimmed() == group;
        else if (const qsizetype equals = lines[i].indexOf('='); isInGroup && equals > 0)
            if (lines[i].first(equals).trimmed() == type)
                return i;
    }
    return -1;
}

QByteArrayList TMimeApps::Programs(const char* group, const QByteArray& type) const
{
    const QByteArray line = lines.value(Find(group, type));
    QByteArrayList programs = line.mid(line.indexOf('=') + 1).trimmed().split(';');
    programs.removeAll(QByteArray());
    return programs;
}

void TMimeApps::PutFirst(const char* group, const QByteArray& type, const QByteArray& program)
{
    QByteArrayList programs = Programs(group, type);
    programs.removeAll(program);
    programs.prepend(program);
    Write(group, type, programs);
}

void TMimeApps::Remove(const char* group, const QByteArray& type, const QByteArray& program)
{
    if (QByteArrayList programs = Programs(group, type); programs.removeAll(program) > 0)
        Write(group, type, programs);
}

void TMimeApps::Write(const char* group, const QByteArray& type, const QByteArrayList& programs)
{
    const QByteArray line = type + '=' + programs.join(';') + ';';
    const auto head = std::ranges::find_if(lines, [&](const QByteArray& each) { return each.trimmed() == group; });
    if (const qsizetype old = Find(group, type); old >= 0) {
        if (programs.isEmpty())
            lines.removeAt(old);
        else
            lines[old] = line;
    } else if (head != lines.end()) {
        lines.insert(head + 1, line);
    } else {
        if (!lines.isEmpty() && !lines.back().isEmpty())
            lines += QByteArray();
        lines << group << line;
    }
}
