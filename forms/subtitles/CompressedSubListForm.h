// Asks which file of an archive is meant.
#pragma once

#include "forms/subtitles/ToolParts.h"

#include <QBoxLayout>
#include <QListWidget>

class TCompressedSubListForm : public TDialog {
public:
    TCompressedSubListForm(const QStringList& names, QWidget* owner, std::function<void(const QString&)> then)
        : TDialog("CompressedSubListForm", "자막 선택", owner)
    {
        auto* list = Named(new QListWidget(this), "TntListBox1");
        list->addItems(names);
        list->setCurrentRow(0);
        list->setMinimumWidth(400);
        Rows().addWidget(list);
        Buttons({ { "OkButton", "확인(&O)", Accept }, { "CancelButton", "취소(&C)", Cancel } });
        connect(list, &QListWidget::doubleClicked, this, &QDialog::accept);
        connect(this, &QDialog::accepted, [list, then] { then(list->currentItem()->text()); });
    }
};
