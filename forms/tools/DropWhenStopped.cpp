#include "forms/tools/DropWhenStopped.h"

#include "platform/threads/Post.h"

#include <QApplication>
#include <QPointer>
#include <QWidget>

void DropWhenStopped(QWidget& question, std::stop_token job)
{
    const auto drop = [question = QPointer(&question)] { Post(qApp, [question] { delete question; }); };
    const auto whenStopped = std::make_shared<std::stop_callback<decltype(drop)>>(job, drop);
    QObject::connect(&question, &QObject::destroyed, [whenStopped] {}); // which it keeps until then
}
