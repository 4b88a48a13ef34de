// The player's entry.
#include "platform/text/FileName.h"

#include <QApplication>
#include <QWidget>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QWidget window;
    window.resize(960, 540);
    window.setWindowTitle(argc > 1 ? QString::fromLocal8Bit(argv[1]) : QStringLiteral("The Vantorel"));
    window.show();
    return application.exec();
}
