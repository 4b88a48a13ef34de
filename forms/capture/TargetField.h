// The row in which a capture window names its file or folder, and how much was written there.
#pragma once

#include "capture/CaptureFiles.h"
#include "core/texts/MessageTable.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "widgets/Dialog.h"
#include "widgets/URLDragDrop.h"

#include <QBoxLayout>
#include <QLineEdit>
#include <QPushButton>

// The button beside a field "Target" is "TargetButton".
inline QLineEdit& AddTargetField(TDialog& dialog, const char* name, const QString& label, std::function<void()> browse)
{
    auto* edit = new QLineEdit(&dialog);
    edit->setMinimumWidth(48 * edit->fontMetrics().horizontalAdvance(u'0'));
    TakeDroppedFile(*edit, true);
    auto* button = new QPushButton("찾아보기...", &dialog);
    button->setObjectName(QString(name) + "Button");
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, &dialog, std::move(browse));
    dialog.AddField(name, label, *edit).addWidget(button);
    return *edit;
}

// A relative name starts at the capture folder. Empty: it is no name of a file.
inline QString TypedTarget(const QLineEdit& edit, const TPlayer& player)
{
    const QString typed = edit.text().trimmed();
    if (typed.isEmpty() || IsWebAddress(typed))
        return {};
    return typed.startsWith(u'/') ? typed : CaptureFolderOf(player) + typed;
}

inline QString MegabytesText(int64_t bytes) { return FillPlaceholders(u"%.1n MB", { double(bytes) / (1 << 20) }); }
