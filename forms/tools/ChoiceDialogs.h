// Asking for a folder, an icon or a colour. All return at once; `then` hears nothing of a question that was cancelled.
#pragma once

#include <QIcon>

class QWidget;

struct TBrowseFolderDialog {
    QString Title;
    QString FolderName = {}; // where it begins

    void Execute(QWidget* owner, std::function<void(const QString& folder)> then) const;
};

// Nobody asks for an icon yet: it is for entries and links whose icon a person may choose.
struct TIconDialog {
    QString FileName; // of the picture that is proposed

    void Execute(QWidget* owner, std::function<void(const QString& fileName, const QIcon& icon)> then) const;
};

// `then` gets it as settings store it: see core/Colors.h.
void AskForColor(QWidget& owner, QColor shown, std::function<void(int color)> then, const QString& caption = {});
