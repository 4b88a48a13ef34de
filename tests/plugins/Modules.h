// Modules as others would make them.
#pragma once

#include "filterbase/PlugInModule.h"
#include "tests/Media.h"

#include <QCoreApplication>
#include <QDir>

inline QString Example(const QString& name)
{
    return QDir::cleanPath(QCoreApplication::applicationDirPath() + "/../examples/" + name + ".so");
}

// Compiled from this text, with the public header alone.
inline QString Compiled(const QString& name, const QByteArray& source, const QString& language = "c")
{
    const QString file = Folder() + "/" + name + ".so";
    Shell("c++ -shared -fPIC -fvisibility=hidden -I'" TEST_FILES "/../../plugins/include' -x " + language + " - -o '"
            + file + "'",
        source);
    return file;
}

// What is held against a module.
inline QString WhyNot(const QString& fileName)
{
    const auto problems = PlugInProblems();
    const auto found = std::ranges::find(problems, fileName, &TPlugInProblem::FileName);
    return found == problems.end() ? QString() : found->Why;
}
