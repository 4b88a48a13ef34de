// The player's entry.
#include "app/PlainWindow.h"
#include "platform/text/FileName.h"

#include <QApplication>
#include <QDir>

#include <cstdlib>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    RegisterMachineFilters();
    int result = 0;
    {
        PlainWindow window;
        window.setWindowTitle(QStringLiteral("The Vantorel"));
        window.show();
        if (argc > 1) // the bytes as they are: a name needn't be UTF-8
            window.Open(NameFromElsewhere(NameFromNative(argv[1]), QDir::currentPath()));
        result = application.exec();
    }
    // A file system that hangs holds up a thread, but not the end.
    if (!FilterGraph::AllGone(second))
        std::_Exit(result);
    return result;
}
