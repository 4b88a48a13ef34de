// Modules that others have written. A fault of theirs can't be caught, so the player notes which one it is just trying.
// When the program dies there, later starts leave that file out until it is another one, or a person wants it again.
#pragma once

#include "filterbase/CodecModule.h"

#include <QFile>
#include <QStringList>

#include <memory>
#include <vector>

// The files "dsp_*.so" of a folder, for the beginning "dsp_", in the order of their names. Case is ignored.
QStringList FindPlugIns(const QString& folder, QStringView beginning);

// Null when it is none, or is left out; the list below then says why.
TCodecModule LoadPlugIn(const QString& fileName);

// Keeps the library loaded to which a function belongs. Null for none.
std::shared_ptr<void> LibraryOf(const void* function);
QString FileOf(const void* function);

// For one that has shown a window of its own: it may have threads that nobody can wait for.
void KeepLoaded(const TCodecModule& module);

// False: it has thrown, as a module in C++ may.
template <class Call> bool CallPlugIn(Call call)
{
    try {
        call();
        return true;
    } catch (...) {
        return false;
    }
}

// The same, and the list below says so.
void NotePlugInFault(const QString& fileName);
template <class Call> bool CallPlugIn(const QString& fileName, Call call)
{
    const bool isDone = CallPlugIn(std::move(call));
    if (!isDone)
        NotePlugInFault(fileName);
    return isDone;
}

// Held while a plug-in starts, beyond its loading, or while a skin is put on.
class TPlugInTrial {
public:
    explicit TPlugInTrial(const QString& fileName);
    ~TPlugInTrial();
    TPlugInTrial(const TPlugInTrial&) = delete;
    TPlugInTrial& operator=(const TPlugInTrial&) = delete;

private:
    QString name;
    QFile note;
};

// The first work after each start is a trial too, for some seconds of sound or pictures. Null: that is over.
class TFirstWork {
public:
    std::unique_ptr<TPlugInTrial> Try(const QString& fileName); // held for a call

private:
    int callsLeft = 100;
};

bool IsLeftOut(const QString& fileName); // the program has died of it, and it is the same file still

// Before the program ends by itself: what is still being tried then hasn't brought it down.
void ForgetTrials();
void ForgetTrialsOfOtherThreads(); // somebody ends it on this one: its screen has gone, or a plug-in that is tried here

// What failed since the program started, for the preferences. Any thread.
struct TPlugInProblem {
    QString FileName;
    QString Why;
    bool HasCrashed = false; // the program died of it, and it is left out
};
std::vector<TPlugInProblem> PlugInProblems();
QStringList TakeNewCrashes(); // of which the program has died since somebody asked; mostly at its last end
void NotePlugInProblem(const QString& fileName, const QString& why);
void NoteMissingExport(const QString& fileName, const char* name);
void NoteNoModules(const QString& fileName);
void NoteOtherVersion(const QString& fileName, int version); // as its header says

std::vector<TPlugInProblem> FindMisplacedFiles(const QString& folder); // that look like plug-ins, but aren't loaded
void TryPlugInAgain(const QString& fileName);                          // forgets what is held against it
